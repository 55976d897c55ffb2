import { listAdminModels } from '#main/core/maker/admin-models.ts'
import { readTierModelIds } from '#main/core/maker/model-tiers.ts'
import { completeGeneratedImageRow, type FeatureCompletion } from '#main/generation/generation-completions.ts'
import { resolveReferencePaths } from '#main/generation/generation-references.ts'
import {
  definePictureUse,
  persistGeneratedImageFile,
  type PictureUse,
} from '#main/generation/paid-pictures/paid-picture.ts'
import { buyImage } from '#main/spending/models/paid-image.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { MAX_REFERENCE_IMAGES } from '#shared/generation/generation-rules.ts'
import { type AdminModel, referenceJpegModels, referenceLimit } from '#shared/maker/admin-models.ts'

const SHEET_TIER = 'tier_top_graphics'
const SHEET_RATIO = '1:1'

export interface StyleSheetOrder {
  prompt: string
  /** What the style is taken from, the most telling images first: a model may not take them all. */
  sourceFileNames: readonly string[]
  /** Names the picture in the cost log and on the board. */
  title: string
  taskKey: string
  namePrefix: string
  telemetry: NonNullable<FeatureCompletion['telemetry']>
  /** Working material of its feature: it isn't shown among the user's pictures. */
  internal?: boolean
}

export interface StyleSheet {
  fileName: string
  modelId: string
}

/** What becomes of a sheet once it is drawn. */
type SheetUse<Owner> = PictureUse<{ modelId: string; completion: SheetCompletion; owner: Owner }>
type SheetCompletion = Pick<FeatureCompletion, 'recipeTitle' | 'telemetry' | 'internal'>

/**
 * For whoever has sheets drawn, while its module loads. `give` hands the sheet to its owner, also after a restart:
 * it looks whether the sheet is still awaited. The name must never change.
 */
export function defineSheetUse<Owner>(
  name: string,
  give: (sheet: StyleSheet, owner: Owner) => void,
): SheetUse<Owner> {
  return definePictureUse({
    name,
    noImage: failureSentence('errors.picture.noneReturned'),
    complete: ({ recordId, fileName, aspectRatio }, { modelId, completion, owner }) => {
      completeGeneratedImageRow(recordId, { fileName, aspectRatio, ...completion })
      give({ fileName, modelId }, owner)
    },
  })
}

const sheetOfNobody = defineSheetUse<null>('style-sheet', () => {})

/** Buys one square picture that documents the style of the source images. */
export function drawStyleSheet(order: StyleSheetOrder): Promise<StyleSheet> {
  return drawStyleSheetFor(sheetOfNobody, null, order)
}

export async function drawStyleSheetFor<Owner>(
  use: SheetUse<Owner>,
  owner: Owner,
  order: StyleSheetOrder,
): Promise<StyleSheet> {
  const model = requireSheetModel()
  const modelId = model.id
  const { prompt, title, taskKey, namePrefix, telemetry, internal } = order
  const referenceFileNames = order.sourceFileNames.slice(0, referenceCap(model))
  const references = resolveReferencePaths(referenceFileNames)
  if (!references.ok) throw new Error(references.error)
  const call = await buyImage(
    {
      modelId,
      source: 'ui',
      prompt: title,
      fullPrompt: prompt,
      referenceFileNames,
      recipeTitle: title,
      taskKey,
    },
    { aspectRatio: SHEET_RATIO, outputFormat: 'jpg', referenceImagePaths: references.paths },
  )
  if (!call.ok) throw new Error(call.error)
  const { fileName } = await persistGeneratedImageFile(call, {
    use,
    details: { modelId, completion: { recipeTitle: title, telemetry, internal }, owner },
    namePrefix,
  })
  return { fileName, modelId }
}

export function requireSheetModel(): AdminModel {
  const model = styleSheetModel()
  if (!model) throw failure('errors.style.noModel')
  return model
}

/** The best enabled model that can draw from references; null when there is none. */
export function styleSheetModel(): AdminModel | null {
  try {
    const usable = referenceJpegModels(listAdminModels())
    const named = readTierModelIds(SHEET_TIER).flatMap((id) => usable.find((model) => model.id === id) ?? [])
    return named[0] ?? usable[0] ?? null
  } catch (error) {
    console.error('[style-sheet] admin models unavailable:', error)
    return null
  }
}

/** How many of the sources the model gets to see. */
export function referenceCap({ supportedParameters }: Pick<AdminModel, 'supportedParameters'>): number {
  return Math.min(MAX_REFERENCE_IMAGES, Math.max(1, referenceLimit(supportedParameters)))
}
