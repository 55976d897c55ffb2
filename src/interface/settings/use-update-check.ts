/*
 * Runs the update check and turns its result into toasts and a version that is ready to install.
 * `check` asks both sources at once and hands the feed's answer to `tellOutcome`, which turns to
 * the version list only when the feed is unavailable. `readyVersion` is filled from three places:
 * the bridge's event, the question asked on mounting, and a check that answers `ready`.
 */
import { useToast } from '@nuxt/ui/composables'
import { onBeforeUnmount, onMounted, ref } from 'vue'
import type { AppUpdateCheckResult } from '#bridge/app-update.ts'
import { optionalBridge } from '#interface/bridge.ts'
import { useNotify } from '#interface/base/use-notify.ts'
import { translate } from '#interface/messages.ts'
import { useAdminMessage } from '#interface/maker/admin-messages.ts'
import { useAppVersion } from '#interface/maker/app-versions.ts'

/** Looks for a new version, in the update feed and in the maker's list, and tells what came of it. */
export function useUpdateCheck() {
  const toast = useToast()
  const { notifySuccess } = useNotify()
  const { hasUpdate, latestVersion, check: checkVersions } = useAppVersion()
  const { refresh: refreshMessage } = useAdminMessage()
  /** Downloaded: a restart installs it. */
  const readyVersion = ref<string | null>(null)
  const checking = ref(false)
  let unsubscribe: (() => void) | undefined

  onMounted(async () => {
    // Subscribed before the question below is asked, so an update that gets ready while the answer
    // is on its way isn't missed.
    unsubscribe = optionalBridge.onAppUpdateReady?.((version) => (readyVersion.value = version))
    const version = await optionalBridge.getReadyAppUpdate?.().catch(() => null)
    // An empty answer must not wipe a version that the event has set in the meantime.
    if (version) readyVersion.value = version
  })
  onBeforeUnmount(() => unsubscribe?.())

  async function check(): Promise<void> {
    // The flag is set before the first `await`, so a second call during a check returns at once
    // and no toast shows twice.
    if (checking.value) return
    checking.value = true
    try {
      // Both must finish before the outcome is told, because `tellByVersionList` reads the version
      // list's state. If either rejects, no toast appears.
      const [update] = await Promise.all([
        optionalBridge.checkAppUpdate?.() ?? { status: 'unavailable' as const },
        checkVersions(),
      ])
      // Not awaited: neither the toast nor the end of `checking` waits for the message.
      void refreshMessage()
      tellOutcome(update)
    } catch {
      // The check ends without an outcome to tell.
    } finally {
      checking.value = false
    }
  }

  function tellOutcome(update: AppUpdateCheckResult): void {
    switch (update.status) {
      case 'ready':
        // No toast here: the caller sees the outcome through `readyVersion`.
        readyVersion.value = update.version
        break
      case 'downloading':
        toast.add({
          title: translate('settings.general.version.downloadingTitle', { version: update.version }),
          description: translate('settings.general.version.downloadingDesc'),
          icon: 'i-ph-download-simple',
          color: 'primary',
        })
        break
      case 'up-to-date':
        tellUpToDate()
        break
      case 'error':
        tellFailure()
        break
      case 'unavailable':
        tellByVersionList()
        break
    }
  }

  /** Without an update feed the maker's list decides. */
  function tellByVersionList(): void {
    // Three ways out: a newer version is announced, a known latest version without an update means
    // up to date, and no known version at all counts as a failed check.
    if (hasUpdate.value) {
      const version = latestVersion.value?.version ?? ''
      notifySuccess(
        translate('settings.general.version.updateAvailableTitle'),
        translate('settings.general.version.updateAvailableDesc', { version }),
      )
    } else if (latestVersion.value) tellUpToDate()
    else tellFailure()
  }

  function tellUpToDate(): void {
    notifySuccess(translate('settings.general.version.upToDateTitle'))
  }

  function tellFailure(): void {
    toast.add({
      title: translate('settings.general.version.checkFailedTitle'),
      icon: 'i-ph-warning-circle',
      color: 'error',
    })
  }

  return { readyVersion, checking, check }
}
