/*
 * Registers the two inspiration calls of the bridge, both wrapped in `paidAction`: the analysis
 * starts with the locale it is given, and the acceptance passes on the text that came with it.
 */
import { brandInspirationMembers } from '#bridge/brand-inspiration.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { paidAction } from './brand-actions.ts'
import { acceptInspiration } from './inspiration/inspiration-mashup.ts'
import { startInspirationAnalysis } from './inspiration/inspiration-reading.ts'

export function registerBrandInspirationIpc(handle: Handle): void {
  registerHandlers(handle, brandInspirationMembers, {
    analyseBrandInspiration: paidAction(({ id, text }) => startInspirationAnalysis(id, text('locale'))),
    acceptBrandInspiration: paidAction(({ id, text }) => acceptInspiration(id, text('text'))),
  })
}
