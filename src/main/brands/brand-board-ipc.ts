/*
 * Answers what a screen asks about a brand's board: more pictures, custom ones, a redo of one or
 * all, and the models to choose from. Payloads arrive untyped, so a handler first reads the fields
 * it needs, then checks the balance if pictures are to be made, and only then starts the
 * generation. A check that throws therefore leaves the board as it was. Outside a packaged app,
 * one more handler plans a board anew without drawing it.
 */
import { brandBoardMembers, type BrandCustomImagesRequest } from '#bridge/brand-board.ts'
import { boardPlanMembers } from '#bridge/brands.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { isPackaged } from '#desktop/app.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { getAdminModelById } from '#main/core/maker/admin-models.ts'
import { readId } from '#main/core/read-id.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { BOARD_SLOT_COUNT } from '#shared/brands/brand-departments.ts'
import { MAX_GENERATION_COUNT } from '#shared/generation/generation-rules.ts'
import { picturePriceCents } from '#shared/generation/picture-price.ts'
import { isRecord, numberOrNull, numberWithin, textOrEmpty } from '#shared/records.ts'
import { planBoard } from './board-planning.ts'
import { answerBrand, readBrandImageRequest } from './brand-requests.ts'
import { getBrand } from './brand-store.ts'
import { setBrandBoardPlan } from './brand-writers.ts'
import {
  brandMoodImageRedoPriceCents,
  regenerateBrandImages,
  regenerateBrandMoodImage,
} from './generation/board-redo.ts'
import { assertBrandBalance } from './generation/brand-balance.ts'
import { brandPatternShotModelId, listBrandRerollModels } from './generation/brand-image-models.ts'
import { generateBrandCustomImages } from './generation/custom-images.ts'
import { brandBatchModelIds, generateMoreBrandImages } from './generation/more-images.ts'

export function registerBrandBoardIpc(handle: Handle): void {
  registerHandlers(handle, brandBoardMembers, {
    generateMoreBrand: (sent) =>
      answerBrand('Failed to make more images.', async () => {
        const { id, request } = readBrandImageRequest(sent)
        await assertBrandBalance()
        // The repetition is read from the raw payload; null stands for one that wasn't sent as a
        // number.
        return generateMoreBrandImages(id, request, isRecord(sent) ? numberOrNull(sent['repetition']) : null)
      }),
    generateBrandCustomImages: (sent) =>
      answerBrand('Failed to generate custom brand images.', async () => {
        const order = isRecord(sent) ? sent : {}
        const id = readId(order['id'])
        const request = readCustomImagesRequest(order)
        // The whole order is priced, not a single picture, so a balance that covers only part of
        // it is noticed before anything is ordered.
        await assertBrandBalance(customImagesPriceCents(request))
        return generateBrandCustomImages(id, request)
      }),
    regenerateBrandImage: (sent) =>
      answerBrand('Failed to regenerate the image.', async () => {
        const { id, imageId, modelId } = readRedo(sent)
        // The price goes by the chosen model. When none can be told, the check still runs, with 0.
        await assertBrandBalance(brandMoodImageRedoPriceCents(id, imageId, modelId) ?? 0)
        const brand = regenerateBrandMoodImage(id, imageId, modelId)
        // Counted only when a brand came back from the redo.
        if (brand) trackTelemetry('regen', { kind: 'moodboard_image' })
        return brand
      }),
    regenerateBrandImages: (sent) =>
      answerBrand('Failed to regenerate images.', async () => {
        const { id } = readBrandImageRequest(sent)
        await assertBrandBalance()
        const brand = regenerateBrandImages(id)
        if (brand) trackTelemetry('regen', { kind: 'moodboard_all' })
        return brand
      }),
    listBrandImageModels: (sent) =>
      tryAnswer('Failed to list image models.', () => {
        // A payload without an id still gets its list: for a brand that isn't found, the batch
        // models are chosen with an undefined illustration level.
        const id = isRecord(sent) ? textOrEmpty(sent['id']) : ''
        return {
          models: listBrandRerollModels(),
          batchModelIds: brandBatchModelIds(getBrand(id)?.illustrationLevel),
          patternShotModelId: brandPatternShotModelId(),
        }
      }),
  })
  if (!isPackaged()) registerReplanning(handle)
}

/**
 * A model that isn't a string becomes null, while both ids have to pass readId.
 */
function readRedo(sent: unknown): { id: string; imageId: string; modelId: string | null } {
  const { id, imageId, modelId } = isRecord(sent) ? sent : {}
  return {
    id: readId(id),
    imageId: readId(imageId),
    modelId: typeof modelId === 'string' ? modelId : null,
  }
}

/**
 * Takes over known fields only, each checked by its type. A missing text becomes a default or
 * undefined, and names that aren't strings are dropped from the references.
 */
function readCustomImagesRequest(sent: Record<string, unknown>): BrandCustomImagesRequest {
  const text = (key: string) => (typeof sent[key] === 'string' ? sent[key] : undefined)
  const names = sent['referenceFileNames']
  // The -1 marks a count that wasn't sent, so the one test below turns it into undefined along
  // with negative and fractional ones, while 0 stays a valid count.
  const ownReferences = numberOrNull(sent['ownReferenceCount']) ?? -1
  return {
    prompt: text('prompt') ?? '',
    modelId: text('modelId') ?? '',
    aspectRatio: text('aspectRatio') ?? '1:1',
    generations: numberOrNull(sent['generations']) ?? 0,
    repetition: numberOrNull(sent['repetition']) ?? undefined,
    referenceFileNames: Array.isArray(names) ? names.filter((name) => typeof name === 'string') : [],
    resolution: text('resolution'),
    quality: text('quality'),
    enriched: sent['enriched'] === true,
    ownReferenceCount: Number.isInteger(ownReferences) && ownReferences >= 0 ? ownReferences : undefined,
    styleId: text('styleId'),
    characterId: text('characterId'),
  }
}

/**
 * A model without a known price counts as 0 here. With 4 cents a picture and 2.7 generations, the
 * count is floored to 2 and the order comes to 8 cents.
 */
function customImagesPriceCents(request: BrandCustomImagesRequest): number {
  const count = numberWithin(Math.floor(request.generations), 1, 1, MAX_GENERATION_COUNT)
  return (picturePriceCents(getAdminModelById(request.modelId), request.resolution) ?? 0) * count
}

/** For looking at plans while working on the planner: nothing is drawn and no product photo is used up. */
function registerReplanning(handle: Handle): void {
  registerHandlers(handle, boardPlanMembers, {
    replanBrand: (sent) =>
      answerBrand('Failed to plan the board.', async () => {
        const { id } = readBrandImageRequest(sent)
        // Peeking leaves the product cursor where it is, and the purpose of a build makes the
        // model read the brand afresh instead of reusing the stored classification.
        const { plan } = await planBoard(id, 'build', BOARD_SLOT_COUNT, { peek: true })
        // planBoard leaves storing to its caller, so the new plan replaces the brand's present one
        // here.
        setBrandBoardPlan(id, plan)
        return getBrand(id)
      }),
  })
}
