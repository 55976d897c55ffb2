/*
 * Answers the bridge's request for fonts with the catalogue under the field fonts, leaving both
 * caching and loading to listGoogleFonts.
 */
import { fontsMembers } from '#bridge/fonts.ts'
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { listGoogleFonts } from './font-catalogue.ts'

export function registerFontsIpc(handle: Handle): void {
  registerHandlers(handle, fontsMembers, {
    listGoogleFonts: () =>
      tryAnswer('Failed to load the Google Fonts catalogue.', async () => ({
        fonts: await listGoogleFonts(),
      })),
  })
}
