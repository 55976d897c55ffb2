import { getAdminModelById } from '#main/core/maker/admin-models.ts'
import { normalizeTelemetryFeatures } from '#main/core/telemetry/telemetry-events.ts'
import { completeGeneratedImageRow, type FeatureCompletion } from '#main/generation/generation-completions.ts'
import { chooseKeyColor } from '#main/generation/key-color-choice.ts'
import { definePictureUse, persistGeneratedImageFile } from '#main/generation/paid-pictures/paid-picture.ts'
import { findMediaFile } from '#main/media/media-folder.ts'
import { checkRemovalPossible } from '#main/media/worker-client.ts'
import { buyImage } from '#main/spending/models/paid-image.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import {
  type KeyColorName,
  NATIVE_TRANSPARENT_DIRECTIVE,
  transparentBackgroundDirective,
} from '#shared/generation/key-colors.ts'
import { parameterValues, referenceLimit } from '#shared/maker/admin-models.ts'
import { CUTOUT_QUALITY } from '#shared/media/cutout-recipe.ts'
import { socialBleedAspect, socialFormat } from '#shared/social/social-formats.ts'
import { STYLE_OVER_BRAND } from '#shared/styles/styles.ts'
import { moodboardBrandStyleLayer } from '../brand-essence.ts'
import { requireBrand } from '../brand-store.ts'
import { brandRecipeTitle } from '../recipe-title.ts'
import { requireBrandKey } from './brand-balance.ts'
import { type BrandImageModel, brandImageModels, canDraw, resolveAspect } from './brand-image-models.ts'

/** For a post whose format isn't known. */
export const SOCIAL_IMAGE_ASPECTS = ['4:5', '1:1', '3:2', '2:3']

/** What a saved style or character adds to a picture. */
export interface PostPictureLook {
  layers: readonly string[]
  /** A saved style is among them. */
  hasStyle?: boolean
  referenceFileNames: readonly string[]
  /** Colours that the subject wears, for the choice of a background that can be removed. */
  colorHints: readonly string[]
  telemetryFeatures: readonly string[]
}

export interface PostPictureOrder {
  brandId: string | null
  /** What the pictures are for, to be found by it: the id of the post. */
  orderId?: string
  prompt: string
  aspect: string
  /** One of the models that draw boards; the best of them unless given. */
  modelId?: string | null
  transparent: boolean
  look?: PostPictureLook | null
}

/** The shapes that a picture for a post can have, the one that fills the format first. */
export function socialImageAspectsFor(modelId?: string | null, formatId?: string | null): string[] {
  const model = resolveSocialImageModel(modelId)
  const wanted = formatId
    ? new Set([socialBleedAspect(socialFormat(formatId)), '1:1', '3:2', '2:3'])
    : SOCIAL_IMAGE_ASPECTS
  const aspects = [...wanted].filter((aspect) => canDraw(model, aspect))
  return aspects.length > 0 ? aspects : ['1:1']
}

/** How many reference images the model takes. */
export function socialImageReferenceCap(modelId?: string | null): number {
  return referenceLimit(getAdminModelById(resolveSocialImageModel(modelId).id)?.supportedParameters)
}

export function resolveSocialImageModel(modelId?: string | null): BrandImageModel {
  const models = brandImageModels()
  const model = modelId ? models.find(({ id }) => id === modelId) : models[0]
  if (!model) throw failure('errors.model.unavailable')
  return model
}

export const postPicture = definePictureUse<Omit<FeatureCompletion, 'fileName' | 'aspectRatio'>>({
  name: 'post-picture',
  noImage: failureSentence('errors.picture.noneReturned'),
  complete: ({ recordId, fileName, aspectRatio }, completion) =>
    completeGeneratedImageRow(recordId, { ...completion, fileName, aspectRatio }),
})

/** Draws one picture for a post, in the style of the brand if there is one. Answers its file. */
export async function renderBrandSocialImage(order: PostPictureOrder): Promise<string> {
  const { transparent, look } = order
  const brand = order.brandId ? requireBrand(order.brandId) : null
  requireBrandKey()
  const model = resolveSocialImageModel(order.modelId)
  const referenceFileNames = [...(look?.referenceFileNames ?? [])]
  const referenceImagePaths = referenceFileNames.map(requireReference)
  const scene = await describeScene(order, brand)
  const background = transparent ? await planCutOut(model.id, { scene, look, brand }) : null
  const recipeTitle = brand ? brandRecipeTitle(brand, 'Brand social post') : 'Social post'
  // Meanwhile the user may have deleted the brand.
  if (brand) requireBrand(brand.id)
  const call = await buyImage(
    {
      modelId: model.id,
      source: 'brand',
      brandIds: brand ? [brand.id] : [],
      prompt: order.prompt.trim(),
      fullPrompt: background ? `${scene}\n\n${background.directive}` : scene,
      referenceFileNames,
      recipeTitle,
      orderId: order.orderId,
    },
    {
      aspectRatio: resolveAspect(order.aspect, model),
      outputFormat: background?.outputFormat ?? 'jpg',
      referenceImagePaths,
      transparentBackground: background?.isNative,
    },
  )
  if (!call.ok) throw new Error(call.error)
  const { fileName } = await persistGeneratedImageFile(call, {
    use: postPicture,
    details: {
      outputFormat: transparent ? 'png' : 'jpg',
      recipeTitle,
      telemetry: { source: 'social', features: telemetryFeatures(order) },
    },
    namePrefix: transparent ? 'cutout-post' : 'post',
    transparentBgColor: background?.keyColor ?? null,
    transparentNative: background?.isNative ?? false,
    transparentAutoCrop: false,
  })
  return fileName
}

async function describeScene({ prompt, look }: PostPictureOrder, brand: Brand | null): Promise<string> {
  const styleLayer = brand && (await moodboardBrandStyleLayer(brand))
  const decides = styleLayer && look?.hasStyle && STYLE_OVER_BRAND
  return [prompt.trim(), styleLayer, decides, ...(look?.layers ?? [])].filter(Boolean).join('\n\n')
}

function telemetryFeatures({ brandId, look, transparent }: PostPictureOrder): string {
  const own = [...(brandId ? ['brand'] : []), ...(transparent ? ['transparent'] : [])]
  return normalizeTelemetryFeatures([...own, ...(look?.telemetryFeatures ?? [])])
}

function requireReference(name: string): string {
  const file = findMediaFile(name)
  if (!file.ok || !file.fullPath) throw failure('errors.reference.unavailable', { name })
  return file.fullPath
}

interface CutOutPlan {
  directive: string
  /** The model leaves the background out itself. */
  isNative: boolean
  /** Otherwise it is painted in this colour and removed afterwards. */
  keyColor: KeyColorName | null
  outputFormat: 'png' | 'jpg'
}

async function planCutOut(
  modelId: string,
  { scene, look, brand }: { scene: string; look: PostPictureOrder['look']; brand: Brand | null },
): Promise<CutOutPlan> {
  const model = getAdminModelById(modelId)
  if (model?.supportsTransparency) {
    return { directive: NATIVE_TRANSPARENT_DIRECTIVE, isNative: true, keyColor: null, outputFormat: 'png' }
  }
  // Nobody pays for a picture that can't be finished.
  await checkRemovalPossible(CUTOUT_QUALITY)
  const { color } = await chooseKeyColor({
    prompt: [scene, ...(look?.colorHints ?? [])].join('\n\n'),
    source: 'brand',
    brandIds: brand ? [brand.id] : undefined,
  })
  const offersPng = parameterValues(model?.supportedParameters, 'output_format').includes('png')
  return {
    directive: transparentBackgroundDirective(color),
    isNative: false,
    keyColor: color,
    outputFormat: offersPng ? 'png' : 'jpg',
  }
}
