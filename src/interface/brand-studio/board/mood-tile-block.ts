/*
 * Dresses a stored picture as a feed block, so that views made for generations can show it too.
 * What a board picture has no counterpart for is filled with null, or with 0 for the time of
 * creation.
 */
import type { FeedBlock } from '#interface/generation/feed-blocks.ts'
import { mediaThumbUrl } from '#interface/media/media-urls.ts'
import { classifyOpenRouterError } from '#shared/account/openrouter-errors.ts'
import type { MoodImage } from '#shared/brands/brands.ts'

/** A picture of the board as tiles and the image details show it. */
export function moodTileBlock(image: MoodImage, brandId: string): FeedBlock {
  const { id, title, fileName, status, prompt, model, modelLabel, error, aspect } = image
  // Stands in only where the picture has no list of references. An empty list counts as one, since
  // `??` passes over null and undefined alone.
  const products = image.productFileName ? [image.productFileName] : []
  return {
    id,
    label: title,
    ...(fileName && { thumbSrc: mediaThumbUrl(fileName) }),
    generation: {
      status,
      prompt,
      fullPrompt: null,
      sceneNotes: null,
      keyColorDecision: null,
      modelId: model,
      modelName: modelLabel,
      createdAt: 0,
      fileName,
      referenceFileNames: image.referenceFileNames ?? products,
      error,
      aspectRatio: aspect ?? '1:1',
      resolution: null,
      recipeId: null,
      recipeTitle: null,
      userPrompt: null,
      orchestrationId: null,
      brandIds: [brandId],
      errorCategory: error ? classifyOpenRouterError({ message: error }) : null,
      promptBar: null,
    },
  }
}
