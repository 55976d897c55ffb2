/*
 * Answers the two requests around refining a brand: carrying out an instruction, and undoing a
 * change. Both read the id from the unchecked request first and turn thrown errors into an answer
 * with a fallback sentence.
 */
import { brandRefinementMembers } from '#bridge/brand-refinement.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { readId } from '#main/core/read-id.ts'
import { failure } from '#shared/failures.ts'
import { isRecord } from '#shared/records.ts'
import { answerBrand, brandActionString } from './brand-requests.ts'
import { undoRefinement } from './refinement/undo-refinement.ts'

export function registerBrandRefinementIpc(handle: Handle): void {
  registerHandlers(handle, brandRefinementMembers, {
    refineBrand: (sent) =>
      tryAnswer('Failed to refine the brand.', async () => {
        const id = readId(brandActionString(sent, 'id'))
        const instruction = brandActionString(sent, 'instruction')
        // The instruction arrives trimmed, so one made of blanks alone also ends here, before the
        // refinement code is loaded.
        if (!instruction) throw failure('errors.brand.instruction')
        // Few starts of the studio ever need it.
        const { refineBrand } = await import('./refinement/refine-brand.ts')
        return refineBrand(id, instruction)
      }),
    undoBrandRefinement: (sent) =>
      answerBrand('Failed to update brand.', () =>
        undoRefinement(readId(brandActionString(sent, 'id')), isRecord(sent) && sent['change']),
      ),
  })
}
