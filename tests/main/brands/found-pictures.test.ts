/*
 * Puts brands into the state a killed studio leaves behind: stored as busy, with a picture that
 * had arrived but was not yet put in its place. It then runs the clean-up and the search for such
 * pictures, and gives the user's orders before that search can have ended. The found pictures must
 * be used, and only one new picture may be requested.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { setBrandBuildState } from '#main/brands/brand-writers.ts'
import { regenerateBrandMoodImage } from '#main/brands/generation/board-redo.ts'
import { emptyBuild } from '#main/brands/guided-build/build-state.ts'
import { retryGuidedBrandLogo } from '#main/brands/guided-build/logo-review.ts'
import { retryBrandGeneration } from '#main/brands/guided-build/retry.ts'
import { newLogo } from '#main/brands/logo-history.ts'
import { failOrphanedBrandWork } from '#main/brands/interrupted-work.ts'
import { takeUpPaidPictures } from '#main/generation/paid-pictures/take-up.ts'
import { type Brand, type BrandBuildStage, isBrandBusy } from '#shared/brands/brands.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { moodImage } from '../../support/brands.ts'
import { leavePicture } from '../../support/left-picture.ts'
import { until } from '../../support/until.ts'

const { openRouter } = await openBrandStudio()
const current = (id: string): Brand => getBrand(id) ?? assert.fail('no brand')

/** A brand whose picture had just arrived, first drawn or drawn again, when the studio was killed. */
async function leaveBoard(name: string, drawnBefore: boolean): Promise<string> {
  const { id } = createBrand({ name })
  const drawn = moodImage('one')
  const awaited = moodImage('one', { status: 'processing', fileName: null })
  // A first drawing has nothing to fall back on, while a redrawn picture carries its finished
  // predecessor in earlier.
  const image = drawnBefore ? { ...awaited, earlier: drawn } : awaited
  updateBrand(id, { moodImages: [image, moodImage('two')] })
  setBrandStatus(id, 'images_pending')
  await leavePicture('brand-board', `brand-${name}`, { brandId: id, imageId: 'one', recipeTitle: name })
  return id
}

/** The same with a logo that was drawn for a build. */
async function leaveLogo(name: string, stage: BrandBuildStage): Promise<string> {
  const { id } = createBrand({ name })
  const idea = { source: 'generated', logoIdea: 'A kiln', logoSummary: 'A kiln' } as const
  // Two candidates of one round, but a picture is left only for the first. The second has nothing
  // to be found.
  const logoCandidates = [newLogo({ ...idea, round: 1 }), newLogo({ ...idea, round: 1 })]
  setBrandBuildState(id, { ...emptyBuild('guided', stage), logoCandidates })
  setBrandStatus(id, 'generating')
  // The left picture is tied to its candidate by this id, so it must be taken from the same list
  // that was stored.
  const place = { brandId: id, candidateId: logoCandidates[0]?.id, recipeTitle: name, replaces: null }
  await leavePicture('brand-logo', `brand-logo-${name}`, place)
  return id
}

test('what had arrived when the studio was killed is not bought again, however soon that is asked for', async () => {
  const tile = await leaveBoard('tile', false)
  const redo = await leaveBoard('redo', true)
  const round = await leaveLogo('round', 'logos_generating')
  const logo = await leaveLogo('logo', 'logo_review')
  const other = await leaveLogo('other', 'logo_review')
  // Runs before the orders, since the brands are still stored as busy from the time before the
  // kill.
  failOrphanedBrandWork()
  // Not awaited on purpose: the orders below have to arrive while the search is still under way.
  void takeUpPaidPictures()

  regenerateBrandMoodImage(tile, 'one')
  regenerateBrandMoodImage(redo, 'one')
  retryBrandGeneration(round)
  retryGuidedBrandLogo(logo, current(logo).buildState?.logoCandidates[0]?.id ?? '')
  // Asks for the second candidate, unlike the line before, which asks for the one whose picture
  // was left.
  retryGuidedBrandLogo(other, current(other).buildState?.logoCandidates[1]?.id ?? '')
  await until(() => [tile, redo, round, logo, other].every((id) => !isBrandBusy(current(id))))

  assert.equal(current(tile).moodImages?.[0]?.fileName, 'brand-tile.png')
  assert.equal(current(redo).moodImages?.[0]?.fileName, 'brand-redo.png')
  for (const id of [round, logo, other]) {
    const { buildState } = current(id)
    assert.equal(buildState?.stage, 'logo_review')
    // The first candidate must hold the left picture in all three brands, even where the retry was
    // for the one beside it.
    assert.match(buildState.logoCandidates[0]?.fileName ?? '', /^brand-logo-/)
  }
  // Only the logo beside the one that was found.
  assert.deepEqual(
    openRouter.requests.filter(({ method }) => method === 'POST').map(({ path }) => path),
    ['/api/v1/images'],
  )
})
