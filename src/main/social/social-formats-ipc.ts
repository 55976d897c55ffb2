/*
 * Answers the channels that show and change which post formats are on. What is sent arrives
 * untyped, so it is narrowed here before the store sees it, and each successful answer carries the
 * whole config as it stands after the change.
 */
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { socialFormatsMembers } from '#bridge/social.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { isRecord } from '#shared/records.ts'
import { isActiveSocialFormatId } from '#shared/social/social-formats.ts'
import {
  addSocialCustomFormat,
  deleteSocialCustomFormat,
  getSocialFormatConfig,
  setSocialFormatEnabled,
} from './social-formats.ts'

export function registerSocialFormatsIpc(handle: Handle): void {
  registerHandlers(handle, socialFormatsMembers, {
    socialFormats: () =>
      tryAnswer('Failed to load the formats.', () => ({ config: getSocialFormatConfig() })),
    socialSetFormatEnabled: (sent) =>
      tryAnswer('Failed to save the formats.', () => {
        const { id, enabled } = isRecord(sent) ? sent : {}
        if (!isActiveSocialFormatId(id)) throw new Error('Invalid request.')
        // Only a literal true switches the format on; a missing flag switches it off.
        return { config: setSocialFormatEnabled(id, enabled === true) }
      }),
    socialAddCustomFormat: (sent) =>
      tryAnswer('Failed to add the format.', () => ({
        config: addSocialCustomFormat(isRecord(sent) ? sent : {}),
      })),
    socialDeleteCustomFormat: (id) =>
      tryAnswer('Failed to delete the format.', () => {
        // insertCustomFormat gives its ids this prefix, so an id without it is refused before the
        // database is asked.
        if (typeof id !== 'string' || !id.startsWith('custom-')) throw new Error('Invalid id.')
        return { config: deleteSocialCustomFormat(id) }
      }),
  })
}
