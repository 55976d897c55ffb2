/*
 * Connects the pattern requests of the bridge to the code that proposes, copies, creates, keeps
 * and exports patterns. Every handler takes an unchecked value, reads it through readRequest and
 * hands the single fields on. Proposals and selections answer with the brand as it is stored
 * afterwards, a saved pattern comes back together with its brand, and an export answers with the
 * exporter's result.
 */
import { brandPatternsMembers, type SavedPatternAnswer } from '#bridge/brand-patterns.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { passAnswer, tryAnswer } from '#main/core/channel-errors.ts'
import type { BrandPattern } from '#shared/brands/patterns/pattern-recipes.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { isRecord } from '#shared/records.ts'
import { answerBrand, brandActionString } from './brand-requests.ts'
import { getBrand, requireBrand } from './brand-store.ts'
import { assertBrandBalance } from './generation/brand-balance.ts'
import { isBrandGenerationActive } from './generation/brand-tasks.ts'
import { exportBrandPattern, isPatternFormat } from './generation/pattern-export.ts'
import { suggestBrandPatterns } from './generation/pattern-rounds.ts'
import { cloneBrandPattern, createBrandPattern, selectBrandPatterns } from './generation/pattern-versions.ts'

export function registerBrandPatternsIpc(handle: Handle): void {
  registerHandlers(handle, brandPatternsMembers, {
    suggestBrandPatterns: (sent) =>
      answerBrand('Could not propose patterns.', async () => {
        const { id, count } = readRequest(sent)
        await assertBrandBalance()
        // Asked after the awaited balance check, so a generation that began during that wait still
        // counts. Nothing is awaited between this line and the next call.
        if (isBrandGenerationActive(id)) throw failure('errors.brand.wait')
        // Only the number 1 is passed on. A count of 3, the text '1' or no count at all becomes
        // undefined, which leaves the amount to suggestBrandPatterns.
        await suggestBrandPatterns(id, count === 1 ? 1 : undefined)
        return getBrand(id)
      }),
    cloneBrandPattern: (sent) =>
      savePattern(sent, ({ id, parentId, recipe, name, replaceKept }) =>
        cloneBrandPattern(id, parentId, recipe, name, replaceKept === true),
      ),
    createBrandPattern: (sent) =>
      savePattern(sent, ({ id, recipe, name }) => createBrandPattern(id, recipe, name)),
    selectBrandPatterns: (sent) =>
      answerBrand('Could not keep the patterns.', () => {
        const { id, selection } = readRequest(sent)
        selectBrandPatterns(id, selection)
        return getBrand(id)
      }),
    exportBrandPattern: (sent) =>
      passAnswer(failureSentence('errors.pattern.export'), () => {
        const { id, patternId, format, recipe, name } = readRequest(sent)
        if (!isPatternFormat(format)) throw new Error('Invalid export request.')
        // A name counts only together with a recipe: a request with a name alone is exported
        // without an edit.
        const edit = recipe === undefined ? undefined : { recipe, name }
        return exportBrandPattern(requireBrand(id), patternId, format, edit)
      }),
  })
}

type PatternRequest = Record<string, unknown> & Record<'id' | 'patternId' | 'parentId', string>

/**
 * The sent fields are spread first, so the three trimmed ids replace whatever came under their
 * names, and a missing id becomes an empty text. The other fields stay unknown and unchecked.
 */
function readRequest(sent: unknown): PatternRequest {
  const text = (key: string) => brandActionString(sent, key)
  return {
    ...(isRecord(sent) && sent),
    id: text('id'),
    patternId: text('patternId'),
    parentId: text('parentId'),
  }
}

function savePattern(
  sent: unknown,
  save: (request: PatternRequest) => BrandPattern,
): Promise<SavedPatternAnswer> {
  return tryAnswer(failureSentence('errors.pattern.save'), () => {
    const request = readRequest(sent)
    const pattern = save(request)
    // Read after the save, so the answer shows the brand with what was just written.
    return { brand: requireBrand(request.id), pattern }
  })
}
