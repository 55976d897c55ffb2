/*
 * Runs one round of pattern proposals for a brand, from the check that it can be paid for to the
 * stored patterns. `suggestBrandPatterns` lets callers share a running round, and `writeRound`
 * does the work: it checks palette and room, asks the model, sanitizes the answer, sorts out
 * repeats and stores the result. The checks come before the model call because that is the part
 * that costs money and time.
 */
import { randomInt } from 'node:crypto'
import { patientTransaction } from '#main/core/database/database.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { namingLanguage } from '#shared/brands/brand-text.ts'
import type { Brand } from '#shared/brands/brands.ts'
import {
  PATTERN_PROPOSAL_COUNT,
  type PatternProposal,
  patternRecipeKey,
  sanitizePatternRound,
} from '#shared/brands/patterns/pattern-proposals.ts'
import { type BrandPattern, patternHex } from '#shared/brands/patterns/pattern-recipes.ts'
import { failure } from '#shared/failures.ts'
import { parseJsonOrNull } from '#shared/records.ts'
import { listBrandPatterns, setBrandPatternAssessment } from '../brand-patterns.ts'
import { requireBrand } from '../brand-store.ts'
import { askConceptModel } from './concept-call.ts'
import { brandPatternMark } from './pattern-mark.ts'
import { patternRequest, SYSTEM_PROMPT } from './pattern-prompt.ts'
import { assertRoomForPatterns, savePatterns, SEED_LIMIT } from './pattern-versions.ts'

const ROUND_MAX_TOKENS = 4_000
const ROUND_TIMEOUT_MS = 90_000

/**
 * By brand id, held in the memory of this process. An entry lives until its round has settled.
 */
const running = new Map<string, Promise<BrandPattern[]>>()

/**
 * A language model judges whether patterns suit the brand and proposes some, which are stored. Who asks while a
 * round of the brand runs gets that round's patterns, however many were asked for.
 */
export function suggestBrandPatterns(
  brandId: string,
  count = PATTERN_PROPOSAL_COUNT,
): Promise<BrandPattern[]> {
  // Nothing is awaited between this lookup and the `set` below, so two calls can't both start a
  // round.
  const current = running.get(brandId)
  if (current) return current
  // The entry goes after a failure as well, so the next call can try again. `writeRound` is async:
  // even an immediate failure arrives as a rejection, and the entry is deleted only after it was
  // set.
  const round = writeRound(brandId, count).finally(() => running.delete(brandId))
  running.set(brandId, round)
  return round
}

async function writeRound(brandId: string, count: number): Promise<BrandPattern[]> {
  const brand = requireBrand(brandId)
  const palette = (brand.colors ?? []).filter(({ hex }) => patternHex(hex))
  if (palette.length === 0) throw failure('errors.brand.noPalette')
  // A round is always full: what could not be stored need not be paid for.
  assertRoomForPatterns(brand, count)
  const mark = await brandPatternMark(brandId)
  const answer = parseJsonOrNull(await askForProposals(brand, mark !== null))
  const language = namingLanguage(brand.language)
  const round = sanitizePatternRound(answer, palette, mark !== null, randomInt(SEED_LIMIT), language)
  // Sorted before the cut: if one pattern is wanted and the first of three proposals is known
  // already, the second is stored.
  const proposals = newIdeasFirst(round.proposals, listBrandPatterns(brandId)).slice(0, count)
  const drafts = proposals.map(({ name, why, use, recipe }) => ({
    parentId: null,
    source: 'ai' as const,
    name,
    why,
    use,
    recipe: { ...recipe, logo: recipe.motif === 'logo' ? mark : null },
  }))
  const { verdict, reason } = round
  // Verdict and patterns are stored together. `savePatterns` checks the room again, since patterns
  // may have been added while the model was answering.
  const saved = await patientTransaction(() => {
    setBrandPatternAssessment(brandId, { verdict, reason, createdAt: Date.now() })
    return savePatterns(brandId, drafts)
  })
  trackTelemetry('create', { kind: 'pattern_ai' }, saved.length)
  return saved
}

function askForProposals(brand: Brand, hasMark: boolean): Promise<string> {
  return askConceptModel(brand, {
    system: SYSTEM_PROMPT,
    user: patternRequest(brand, hasMark),
    maxTokens: ROUND_MAX_TOKENS,
    timeoutMs: ROUND_TIMEOUT_MS,
    taskLabel: 'Brand patterns',
    untitled: 'Brand patterns',
    // The studio draws them itself.
    forImage: false,
  })
}

/** What the brand has already comes last. */
function newIdeasFirst(
  proposals: readonly PatternProposal[],
  stored: readonly BrandPattern[],
): PatternProposal[] {
  // Compared by recipe key, so a new name alone makes no new idea. Both filters keep the model's
  // order, strongest first.
  const known = new Set(stored.map(({ recipe }) => patternRecipeKey(recipe)))
  const isKnown = ({ recipe }: PatternProposal) => known.has(patternRecipeKey(recipe))
  return [...proposals.filter((proposal) => !isKnown(proposal)), ...proposals.filter(isKnown)]
}
