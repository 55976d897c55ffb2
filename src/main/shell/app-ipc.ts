/*
 * Answers the interface's requests about the application itself, by handing four families of
 * handlers to the one `handle` it is given. Work that may fail goes through `tryAnswer` or
 * `passAnswer`, together with the text for that failure. Values from the interface arrive untyped,
 * so the handlers check them before anything acts on them.
 */
import { appSettingsMembers } from '#bridge/app-settings.ts'
import { appMembers } from '#bridge/app.ts'
import { clipboardMembers } from '#bridge/clipboard.ts'
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import { shellMembers } from '#bridge/shell.ts'
import { appVersion } from '#desktop/app.ts'
import { writeClipboardText } from '#desktop/clipboard.ts'
import { openExternal, openOwnAddress } from '#desktop/shell.ts'
import { passAnswer, tryAnswer } from '#main/core/channel-errors.ts'
import { refreshAfterError } from '#main/core/error-recovery.ts'
import { getDeviceIdentity } from '#main/core/maker/device-identity.ts'
import { adminApiOrigin, serviceOrigin } from '#main/core/origins.ts'
import { packageSetting } from '#main/core/package-settings.ts'
import { failure } from '#shared/failures.ts'
import { isRecord } from '#shared/records.ts'
import { readRendererSetting, writeRendererSetting } from './interface-settings.ts'

/** What serves the application as a whole: version, settings, links, clipboard. */
export function registerAppIpc(handle: Handle): void {
  registerHandlers(handle, appMembers, {
    getAppVersion: () => {
      const hasMakerService = adminApiOrigin() !== null
      // Either source is enough: a build with the maker's service reports updates even when no
      // feed is set.
      const hasUpdates = hasMakerService || packageSetting('LUNET_UPDATE_FEED') !== null
      return { ok: true, version: appVersion(), hasMakerService, hasUpdates }
    },
    getDeviceId: () =>
      tryAnswer('Failed to read device id.', async () => {
        const { deviceId, source } = await getDeviceIdentity()
        return { deviceId, source }
      }),
    refreshAfterError,
  })
  registerHandlers(handle, appSettingsMembers, {
    getAppSetting: readRendererSetting,
    setAppSetting: (request) =>
      passAnswer('Failed to save the setting.', () => {
        // A request that isn't a record yields an undefined key, which `writeRendererSetting`
        // answers as a setting that isn't available instead of throwing here.
        const { key, value } = isRecord(request) ? request : {}
        return writeRendererSetting(key, value)
      }),
  })
  registerHandlers(handle, shellMembers, {
    openExternalUrl: (url) =>
      tryAnswer('Failed to open link.', async () => {
        // `new URL` below throws on text it can't parse, so such text is turned away first with a
        // plain message.
        if (typeof url !== 'string' || !URL.canParse(url)) throw new Error('Invalid URL.')
        // Its folders are ours to open, also on a stand-in without a certificate.
        if (new URL(url).origin === serviceOrigin('googleDrive')) return openOwnAddress(url)
        if (new URL(url).protocol !== 'https:') throw failure('errors.system.onlyHttps')
        await openExternal(url)
      }),
  })
  registerHandlers(handle, clipboardMembers, {
    writeClipboardText: (text) => {
      if (typeof text !== 'string') throw new Error('Clipboard text must be a string.')
      return writeClipboardText(text)
    },
  })
}
