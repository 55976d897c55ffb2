/*
 * Orders a further batch of board pictures for a brand and has them drawn. A repeated order is
 * recognised by its fingerprint and ends early; a new one goes to the board addition launcher
 * together with a callback that does the work. That callback gets the style layer, plans the batch
 * from it, stores direction and pictures in one transaction and only then runs the panel jobs.
 */
import { workErrorMessage } from '#main/core/channel-errors.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { findRecentOrder, requestFingerprint } from '#main/spending/account/recent-orders.ts'
import { MORE_SLOT_COUNT } from '#shared/brands/brand-departments.ts'
import { mediumMode } from '#shared/brands/brand-medium.ts'
import type { Brand, MoodImage } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { trimmedText } from '#shared/records.ts'
import { prependBrandMoodImages } from '../brand-board.ts'
import { keepEarlyEssence, moodboardBrandStyleLayer } from '../brand-essence.ts'
import { getBrand, updateBrand } from '../brand-store.ts'
import { assertBoardStays, launchBoardAddition } from './board-additions.ts'
import { writePlannedBatch } from './board-batch.ts'
import { requireBrandKey } from './brand-balance.ts'
import { batchModels } from './brand-image-models.ts'
import { runPanelJobs } from './image-panel.ts'

/** Adds four planned pictures to the board; a written request steers them. */
export function generateMoreBrandImages(
  brandId: string,
  wish: string | null = null,
  repetition: number | null = null,
): Brand | null {
  const brand = getBrand(brandId)
  if (!brand) return null
  const request = trimmedText(wish)
  // Brand, wish and repetition all enter the fingerprint: the same order sent twice matches
  // itself, while another repetition number makes it a new one.
  const fingerprint = requestFingerprint({
    modelId: '',
    prompt: request ?? '',
    count: MORE_SLOT_COUNT,
    scope: `brand-more ${brandId} ${repetition ?? ''}`,
  })
  // A repeat is answered with the brand as it was read above, before the board check, and launches
  // no second batch.
  if (findRecentOrder(fingerprint)) return brand
  assertBoardStays(brandId)
  return launchBoardAddition(brandId, {
    fingerprint,
    draw: () => exploreMore(brand, request),
    logScope: '[brand-generate:more]',
    fallbackError: 'Failed to make more images.',
  })
}

async function exploreMore(ordered: Brand, request: string | null): Promise<MoodImage[]> {
  const { id } = ordered
  requireBrandKey()
  const styleLayer = await orFail('errors.board.styleFailed', moodboardBrandStyleLayer(ordered))
  const batch = await orFail(
    'errors.board.moreFailed',
    writePlannedBatch({
      brandId: id,
      purpose: request ? 'request' : 'more',
      slotCount: MORE_SLOT_COUNT,
      request,
      styleLayer,
    }),
  )
  const { creativePlatform, illustrationSystem, jobs, renderingStyleLayer } = batch
  // Direction and pictures are stored together, so the board can't hold pictures whose direction
  // was not saved.
  const brand = await patientTransaction(() => {
    const directed = updateBrand(id, { creativePlatform, illustrationSystem })
    keepEarlyEssence(id)
    prependBrandMoodImages(id, jobs)
    return directed
  })
  if (!brand) return []
  await runPanelJobs(brand, jobs, renderingStyleLayer)
  return jobs
}

async function orFail<T>(
  key: 'errors.board.styleFailed' | 'errors.board.moreFailed',
  step: Promise<T>,
): Promise<T> {
  try {
    // The await has to stay: returning the bare promise would let its rejection pass by the catch
    // below.
    return await step
  } catch (error) {
    throw failure(key, { reason: workErrorMessage(error, 'unknown error', 'brand-more') })
  }
}

/** The models that four more pictures would be drawn with. */
export function brandBatchModelIds(illustrationLevel = 0): string[] {
  return batchModels(mediumMode(illustrationLevel), MORE_SLOT_COUNT).map(({ id }) => id)
}
