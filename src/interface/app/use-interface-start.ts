import { useEventListener } from '@vueuse/core'
import { onBeforeUnmount, onMounted } from 'vue'
import { useRouter } from 'vue-router'
import { optionalBridge } from '../bridge.ts'
import { preloadScreens } from '../routes.ts'
import { useAdminModels } from '#interface/account/admin-models.ts'
import { useCredits } from '#interface/account/credits.ts'
import { lookAfterDrive } from '#interface/drive/drive-sync.ts'
import { useAppUpdateNotice } from './use-app-update-notice.ts'
import { followAssistant } from './follow-assistant.ts'
import { useBrandSettledToasts } from './use-brand-settled-toasts.ts'
import { startGradeRenderService } from '#interface/photo-edit/effects/grade-render-service.ts'
import { useLaunchChecks } from './use-launch-checks.ts'
import { watchDriveFailures } from './watch-drive-failures.ts'

/** What the interface does once it stands. The hidden windows that draw posts do nothing of it. */
export function useInterfaceStart(): void {
  const router = useRouter()
  const models = useAdminModels()
  const credits = useCredits()
  const launchChecks = useLaunchChecks()
  const stops: ((() => void) | undefined)[] = []

  onMounted(() => {
    if (router.currentRoute.value.path.startsWith('/render/')) return
    tellWhenPainted()
    void launchChecks.run()
    stops.push(
      followAssistant(),
      useBrandSettledToasts(),
      watchDriveFailures(),
      useAppUpdateNotice(),
      startGradeRenderService(),
      optionalBridge.onRuntimeRefreshed?.((event) => {
        if (event.models) models.applySnapshot(event.models)
        if (event.credits) credits.applySnapshot(event.credits)
      }),
    )
  })
  // Whoever comes back may have topped up on the service's site, and a canvas runs nothing beyond the known balance.
  useEventListener(window, 'focus', () => {
    if (credits.balance.value !== null) void credits.refresh({ silent: true })
    lookAfterDrive()
  })
  onBeforeUnmount(() => {
    for (const stop of stops) stop?.()
  })
}

/** The main process shows the window then. Two frames: the first one only begins the painting. */
function tellWhenPainted(): void {
  const painted = () => {
    optionalBridge.notifyAppReady?.()
    preloadScreens()
  }
  requestAnimationFrame(() => requestAnimationFrame(painted))
}
