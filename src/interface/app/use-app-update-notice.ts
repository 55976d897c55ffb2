import { useToast } from '@nuxt/ui/composables'
import { ref, watch } from 'vue'
import { optionalBridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import { useActiveGenerationCount } from '#interface/generation/active-generations.ts'
import type { NoticeOptions } from '#interface/base/use-notify.ts'

const NOTICE_ID = 'app-update'

let installed = false

/** Offers the restart into a downloaded update, once no image is being made any more. */
export function useAppUpdateNotice(): () => void {
  if (installed) return () => {}
  installed = true

  const toast = useToast()
  const waitingVersion = ref<string | null>(null)
  const { count } = useActiveGenerationCount(() => waitingVersion.value !== null)

  const isShown = () => toast.toasts.value.some(({ id }) => id === NOTICE_ID)
  // Escape and a crowd of other notices take it away. Only an answer ends it.
  watch([count, isShown], ([, shown]) => {
    if (waitingVersion.value === null) return
    if (shown) toast.update(NOTICE_ID, content(waitingVersion.value))
    else show(waitingVersion.value)
  })
  const unsubscribe = optionalBridge.onAppUpdateReady?.(announce)
  void announceDownloadedBefore()

  async function announceDownloadedBefore(): Promise<void> {
    const version = await optionalBridge.getReadyAppUpdate?.().catch(() => null)
    if (version) announce(version)
  }

  function announce(version: string): void {
    waitingVersion.value = version
    show(version)
  }

  function show(version: string): void {
    toast.add({
      id: NOTICE_ID,
      color: 'primary',
      icon: 'i-ph-arrow-circle-up',
      progress: false,
      close: false,
      ...content(version),
    })
  }

  function content(version: string): NoticeOptions {
    const busy = count.value > 0
    return {
      // No end by itself. The toasts forget this with every change, so each one says it anew.
      duration: 0,
      title: translate('appUpdate.title', { version }),
      description: busy ? translate('appUpdate.busy', { count: count.value }) : undefined,
      actions: [
        { label: translate('appUpdate.restart'), color: 'primary', disabled: busy, onClick: install },
        { label: translate('appUpdate.later'), color: 'neutral', variant: 'outline', onClick: postpone },
      ],
    }
  }

  async function install(): Promise<void> {
    const version = waitingVersion.value
    postpone()
    await optionalBridge.installAppUpdate?.().catch(() => {})
    // An image that began since the last count has held the restart back.
    const active = await optionalBridge.countActiveGenerations?.().catch(() => 0)
    if (version && active) announce(version)
  }

  function postpone(): void {
    waitingVersion.value = null
  }

  return () => {
    unsubscribe?.()
    postpone()
    installed = false
  }
}
