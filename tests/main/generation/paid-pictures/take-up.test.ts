/*
 * Sets up what a crash leaves behind, a brand whose board has one picture already paid for and one
 * lost, and then plays the next start. The paid one exists only as a first copy with its details
 * and a log row. Bringing it back and retrying the brand run at the same time, and the test counts
 * how many pictures are bought.
 */
import assert from 'node:assert/strict'
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'node:test'
import sharp from 'sharp'
import { setBrandMoodboardResult } from '#main/brands/build-results.ts'
import { createBrand, getBrand } from '#main/brands/brand-store.ts'
import { setBrandBuildState } from '#main/brands/brand-writers.ts'
import { boardPicture } from '#main/brands/generation/image-panel.ts'
import { emptyBuild } from '#main/brands/guided-build/build-state.ts'
import { retryBrandGeneration } from '#main/brands/guided-build/retry.ts'
import { failOrphanedBrandWork } from '#main/brands/interrupted-work.ts'
import { setSetting } from '#main/core/database/settings.ts'
import { failOrphanedGenerations, getGeneratedImage } from '#main/generation/generation-records.ts'
import { writeFirstCopy } from '#main/generation/paid-pictures/first-copies.ts'
import { takeUpPaidPictures } from '#main/generation/paid-pictures/take-up.ts'
import { insertOpenRouterLogRow } from '#main/spending/account/cost-log.ts'
import { openBrandStudio } from '../../../support/brand-studio.ts'
import { moodImage } from '../../../support/brands.ts'
import { until } from '../../../support/until.ts'

const { openRouter, userData } = await openBrandStudio()

test('a retry takes what the start is bringing back, and buys only what is missing', async () => {
  const { id: brandId } = createBrand({ name: 'Salt' })
  setBrandBuildState(brandId, emptyBuild('guided', 'moodboard_generating'))
  // Both images are stored as processing without a file; only the first copy written below tells
  // them apart.
  const moodImages = ['arrived', 'lost'].map((id) =>
    moodImage(id, { model: 'google/gemini-3.1-flash-image', status: 'processing', fileName: null }),
  )
  setBrandMoodboardResult(brandId, { moodImages, imagePrompts: [], creativePlatform: null })
  const recordId = insertOpenRouterLogRow({ kind: 'image', modelId: 'a/b', prompt: 'A table' })
  const picture = await sharp({ create: { width: 9, height: 9, channels: 3, background: '#888' } })
    .png()
    .toBuffer()
  // The details name brand and image, so the picture can find its place on the board again. Its
  // cost is kept here as well.
  await writeFirstCopy(recordId, picture, {
    use: boardPicture.name,
    details: { brandId, imageId: 'arrived', recipeTitle: 'Brand: Salt' },
    stem: 'brand-arrived',
    ext: 'png',
    transparentBgColor: null,
    transparentNative: false,
    transparentAutoCrop: true,
    aspectRatio: '1:1',
    usage: { generationId: 'gen-1', costUsd: 0.04, promptTokens: 1, completionTokens: 2 },
    bytes: picture.length,
    record: null,
  })

  // The next start, with another media folder.
  setSetting('media_directory', join(userData, 'chosen anew'))
  failOrphanedGenerations()
  failOrphanedBrandWork()
  // Not awaited on purpose: the retry has to begin while the picture is still being brought back.
  void takeUpPaidPictures()
  assert.ok(retryBrandGeneration(brandId))
  await until(() => getBrand(brandId)?.buildState?.stage === 'complete')
  const [arrived, lost] = getBrand(brandId)?.moodImages ?? []
  assert.deepEqual([arrived?.status, arrived?.fileName], ['completed', 'brand-arrived.png'])
  // The file lies in the folder set after the first copy was written, so the place is looked up at
  // take-up.
  assert.ok(existsSync(join(userData, 'chosen anew', 'brand-arrived.png')))
  assert.equal(lost?.status, 'completed')
  // The single request is for the lost image; a second would mean that the arrived one was paid
  // for twice.
  assert.equal(openRouter.requestsTo('POST /api/v1/images').length, 1)
  const record = getGeneratedImage(recordId)
  // The record ends as completed with the cost from the first copy, although unfinished records
  // were failed at the start.
  assert.deepEqual([record?.status, record?.costUsd, record?.error], ['completed', 0.04, null])
})
