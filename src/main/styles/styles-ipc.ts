/*
 * Connects the style requests of the windows to the functions that build and store styles.
 * Handlers narrow what was sent, then let the called function throw inside tryAnswer, which is
 * given a fallback sentence. Creating, retrying and regenerating answer with the style as it
 * stands when the work has just been started; later states arrive through the broadcasts of
 * patchStyle.
 */
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { stylesMembers } from '#bridge/styles.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { readId } from '#main/core/read-id.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { listImageFileNamesReferencing } from '#main/generation/generation-board.ts'
import { isRecord, textOrEmpty } from '#shared/records.ts'
import { createStyle, dropStyleAttempt, regenerateStyle, retryStyle, styleCostCents } from './style-builds.ts'
import { deleteStyle, listStyles, requireStyle, STYLE_NOT_FOUND } from './style-store.ts'

export function registerStylesIpc(handle: Handle): void {
  // These two get no handler here, so they are taken out of the members to register.
  const { exportStyle: _export, importStyle: _import, ...members } = stylesMembers
  registerHandlers(handle, members, {
    // Without an id no style is found, and the price includes reading the images. The cents are
    // null when no price is known.
    styleCost: (failedId) => ({ ok: true, cents: styleCostCents(textOrEmpty(failedId)) }),
    listStyles: () => tryAnswer('Failed to list styles.', () => ({ styles: listStyles() })),
    getStyle: (id) => tryAnswer('Failed to load style.', () => ({ style: requireStyle(readId(id)) })),
    styleRecentImages: (id) =>
      tryAnswer('Failed to list images.', () => {
        const { sheetFileName } = requireStyle(readId(id))
        // A style whose first sheet isn't drawn yet has nothing to look up.
        return { fileNames: sheetFileName ? listImageFileNamesReferencing([sheetFileName]) : [] }
      }),
    createStyle: (payload) =>
      tryAnswer('Failed to create style.', () => {
        const style = createStyle(payload)
        // Comes after the call, so a refused request isn't counted.
        trackTelemetry('create', { kind: 'style' })
        return { style }
      }),
    retryStyle: (sent) =>
      tryAnswer('Failed to retry style.', () => {
        const { id, locale } = isRecord(sent) ? sent : {}
        return { style: retryStyle(readId(id), textOrEmpty(locale)) }
      }),
    regenerateStyle: (payload) =>
      tryAnswer('Failed to regenerate style.', () => {
        const style = regenerateStyle(payload)
        // The same strict comparison as in regenerateStyle, so the event matches what was really
        // done.
        const asNew = isRecord(payload) && payload['asNew'] === true
        trackTelemetry(asNew ? 'create' : 'regen', { kind: 'style' })
        return { style }
      }),
    dropStyleAttempt: (id) =>
      tryAnswer('Failed to load style.', () => ({ style: dropStyleAttempt(readId(id)) })),
    deleteStyle: (id) =>
      tryAnswer('Failed to delete style.', () => {
        // Deleting reports an unknown id as false, which becomes an error only here.
        if (!deleteStyle(readId(id))) throw new Error(STYLE_NOT_FOUND)
      }),
  })
}
