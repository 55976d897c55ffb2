import { appVersion } from '#desktop/app.ts'
import type { RendererSecurity } from './renderer-security.ts'

/** Every request channel, family by family. Only those of the updater follow later. */
export function registerChannels(handle: RendererSecurity['handle']): void {
  handle('app:get-version', appVersion)
}
