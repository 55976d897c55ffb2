import type { BrandRefinementAnswer } from '#bridge/brand-refinement.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { failureOf } from '#main/media/failure.ts'
import { mediaFileExists } from '#main/media/media-folder.ts'
import { requireApiKey } from '#main/spending/account/openrouter-keys.ts'
import type { ChatAttachment } from '#main/spending/openrouter/chat-completion.ts'
import { scoreArchetypes } from '#shared/brands/brand-archetypes.ts'
import type { BrandColor } from '#shared/brands/brand-colors.ts'
import { changeBetween } from '#shared/brands/brand-undo.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { parseJsonOrNull } from '#shared/records.ts'
import { brandEssenceProseHash, resolveBrandEssence } from '../brand-essence.ts'
import { BRAND_NOT_FOUND, getBrand, requireBrand, updateBrand } from '../brand-store.ts'
import { isBrandGenerationActive } from '../generation/brand-tasks.ts'
import { runConceptCall } from '../generation/concept-call.ts'
import { redrawBrandLogo } from '../generation/logo-redraw.ts'
import { type BrandRefinement, sanitizeRefinement } from './refinement-answer.ts'
import {
  buildRefineUserPrompt,
  REFINE_SYSTEM_PROMPT,
  type RefinementReferences,
} from './refinement-prompt.ts'

const BOARD_REFERENCES_MAX = 8
const REFERENCE_SIDE = 768

type RefinedBrand = Omit<Extract<BrandRefinementAnswer, { ok: true }>, 'ok'>

/** Changes a finished brand by one sentence of its owner. Fails with what the owner will read. */
export async function refineBrand(id: string, instruction: string): Promise<RefinedBrand> {
  const before = requireBrand(id)
  if (isBusy(before)) throw failure('errors.brand.waitToRefine')
  requireApiKey()
  const refinement = await computeBrandRefinement({ brand: before, instruction })
  const { current, refined } = await patientTransaction(() => applyChanges(before, refinement))
  const { brand, logoError } = await withNewLogo(refined, refinement.logoRequest)
  if (brandEssenceProseHash(brand) !== brandEssenceProseHash(before)) void resolveBrandEssence(brand)
  const { reply, regenerateImages, restartSuggested, imageRequest } = refinement
  const changedFields = refinement.changedFields.filter((field) => field !== 'logo' || logoError === null)
  const isUnchanged = logoError !== null && changedFields.length === 0
  return {
    brand,
    reply,
    changedFields,
    // Pictures with the logo that has stayed would be paid for in vain.
    regenerateSuggested: regenerateImages.suggested && !isUnchanged,
    regenerateReason: regenerateImages.reason,
    restartSuggested,
    imageRequest,
    logoError,
    change: changeBetween(current, logoError === null ? withLogoOf(refined, brand) : refined),
  }
}

/** While the logo was drawn, the owner may have changed anything else. */
function withLogoOf(refined: Brand, { logoFileName, logoSvgFileName }: Brand): Brand {
  return { ...refined, logoFileName, logoSvgFileName }
}

/** A brand whose owner only went on sorting its pictures, or gave its colours other names, is still the same. */
function isAnother(now: Brand, before: Brand): boolean {
  return (
    now.logoFileName !== before.logoFileName ||
    // New fonts would take the place of those that the owner has just chosen.
    JSON.stringify(now.preferredFonts) !== JSON.stringify(before.preferredFonts) ||
    brandEssenceProseHash(withNamesOf(now, before)) !== brandEssenceProseHash(before)
  )
}

function withNamesOf(brand: Brand, { colors: named }: Brand): Brand {
  const colors = brand.colors?.map((color, index) => ({ ...color, name: named?.[index]?.name ?? color.name }))
  return { ...brand, colors: colors ?? null }
}

/** The names that the owner gave meanwhile stay wherever their colours do. */
function keepNewNames(palette: readonly BrandColor[], now: Brand, before: Brand): BrandColor[] {
  const renamed = now.colors?.filter(({ name }, index) => name !== before.colors?.[index]?.name) ?? []
  return palette.map((color) => {
    const same = renamed.find(({ hex }) => hex.toLowerCase() === color.hex.toLowerCase())
    return same ? { ...color, name: same.name } : color
  })
}

function isBusy({ id, moodImages }: Brand): boolean {
  return isBrandGenerationActive(id) || (moodImages ?? []).some(({ status }) => status === 'processing')
}

/** Decides nothing yet: what becomes of the answer is up to the caller. */
export async function computeBrandRefinement({
  brand,
  instruction,
}: {
  brand: Brand
  instruction: string
}): Promise<BrandRefinement & { modelId: string }> {
  const references = await presentReferences(brand)
  const { content, modelId } = await runConceptCall(brand, {
    system: REFINE_SYSTEM_PROMPT,
    user: buildRefineUserPrompt(brand, instruction, references),
    attachments: attachmentsOf(references),
    taskLabel: 'Brand refine',
    untitled: 'Brand refine',
  })
  const answer = parseJsonOrNull(content)
  if (answer === null) throw failure('errors.refine.unreadable')
  return { ...sanitizeRefinement(answer, brand), modelId }
}

/** Files that are gone are neither shown nor counted. */
async function presentReferences({ moodImages, logoFileName }: Brand): Promise<RefinementReferences> {
  const finished = (moodImages ?? []).filter(({ status, fileName }) => status === 'completed' && fileName)
  const present = await Promise.all(finished.map(({ fileName }) => mediaFileExists(fileName)))
  return {
    board: finished.filter((_image, index) => present[index]).slice(0, BOARD_REFERENCES_MAX),
    logoFileName: (await mediaFileExists(logoFileName)) ? logoFileName : null,
  }
}

function attachmentsOf({ board, logoFileName }: RefinementReferences): ChatAttachment[] {
  return [...board.map(({ fileName }) => fileName), logoFileName]
    .filter((fileName) => fileName !== null)
    .map((fileName) => ({ kind: 'image', fileName, maxDimension: REFERENCE_SIDE }))
}

/** The answer was thought up for the brand as it was before. */
function applyChanges(
  before: Brand,
  { changes }: BrandRefinement,
): { /** As the refinement has met it. */ current: Brand; refined: Brand } {
  const brand = getBrand(before.id)
  if (!brand || isAnother(brand, before) || isBusy(brand)) {
    throw failure('brands.refine.changedMeanwhile')
  }
  if (Object.keys(changes).length === 0) return { current: brand, refined: brand }
  // It follows the sliders, unless somebody had picked one that they don't lead to.
  const isPicked = brand.archetype !== scoreArchetypes(brand.sliders).primary
  const refined = updateBrand(brand.id, {
    ...(isPicked && { archetype: brand.archetype }),
    ...changes,
    ...(changes.colors && { colors: keepNewNames(changes.colors, brand, before) }),
  })
  if (!refined) throw new Error(BRAND_NOT_FOUND)
  return { current: brand, refined }
}

/** The rest of a refinement stands, whatever becomes of the logo. */
async function withNewLogo(
  brand: Brand,
  request: string | null,
): Promise<{ brand: Brand; logoError: string | null }> {
  if (!request) return { brand, logoError: null }
  try {
    return { brand: await redrawBrandLogo(brand.id, request), logoError: null }
  } catch (error) {
    return {
      brand: getBrand(brand.id) ?? brand,
      logoError: failureOf(error).error || failureSentence('errors.logo.failed'),
    }
  }
}
