/*
 * Checks how a brand's status and error are settled when work ends, is interrupted or is stopped,
 * and what a brief is said to lack. brandAtWork stores a brand in the middle of its work, so no
 * generation has to run. Broadcasts are collected in one list that is emptied before each test.
 * The database is shared, so a sweep over interrupted work also meets brands that earlier tests
 * left behind.
 */
import assert from 'node:assert/strict'
import { after, beforeEach, test } from 'node:test'
import { computeBrandCompleteness, markBrandDiscoveryPart } from '#main/brands/brand-completeness.ts'
import {
  finalizeBrandStatus,
  setBrandStatus,
  withoutBrandSettledBroadcast,
} from '#main/brands/brand-status.ts'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { setBrandBuildState } from '#main/brands/brand-writers.ts'
import { stopBrandBuild } from '#main/brands/build-results.ts'
import { failOrphanedBrandWork } from '#main/brands/interrupted-work.ts'
import { setBroadcastTarget } from '#main/core/broadcast.ts'
import { getDatabase } from '#main/core/database/database.ts'
import {
  BRAND_WORK_LOST_ERROR,
  type BrandBuildStage,
  type BrandBuildState,
  type BrandStatus,
  type LogoCandidate,
  type MoodImage,
} from '#shared/brands/brands.ts'
import { migrateBrandStores, moodImage, writeColumn } from '../../support/brands.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(studio.close)
migrateBrandStores()

/**
 * Emptied through its length and not replaced, because the broadcast target keeps writing to this
 * very array.
 */
const told: unknown[] = []
setBroadcastTarget((channel, payload) => {
  told.push([channel, payload])
  return []
})
beforeEach(() => {
  told.length = 0
})

/**
 * With a logo status the build gets one candidate that has only an id and that status; the cast
 * hides the missing fields.
 */
function buildState(stage: BrandBuildStage, logo?: LogoCandidate['status']): BrandBuildState {
  return {
    mode: 'guided',
    stage,
    paletteProposals: [],
    selectedPaletteId: null,
    logoCandidates: logo ? [{ id: 'logo', status: logo } as LogoCandidate] : [],
    selectedLogoCandidateId: null,
    error: null,
    startedAt: 1,
    updatedAt: 1,
  }
}

const images = (...statuses: MoodImage['status'][]) =>
  statuses.map((status, index) => moodImage(String(index), { status }))

/**
 * The status is written last, so that it stands whatever the writes of the board and the build
 * have done to it.
 */
function brandAtWork(status: BrandStatus, board: MoodImage[], build: BrandBuildState | null = null): string {
  const { id } = createBrand({ name: 'Salt' })
  updateBrand(id, { moodImages: board })
  if (build) setBrandBuildState(id, build)
  setBrandStatus(id, status)
  return id
}

test('windows hear of a brand only when work on it has ended', () => {
  const id = brandAtWork('draft', [])
  // Neither draft to done nor done to generating ends any work, so the list stays empty until
  // generating turns into error.
  setBrandStatus(id, 'done')
  setBrandStatus(id, 'generating')
  assert.deepEqual(told, [])
  setBrandStatus(id, 'error', 'No credits.')
  const at = getBrand(id)?.updatedAt
  assert.deepEqual(told, [['brand:settled', { id, name: 'Salt', status: 'error', error: 'No credits.', at }]])
})

test('the board decides how a brand ends', () => {
  // One completed picture is enough for done, and an empty board is no failure. A picture that is
  // still processing keeps the brand pending even beside a failed one.
  const cases: [board: MoodImage[], status: BrandStatus, error: string | null][] = [
    [images('completed', 'failed', 'failed'), 'done', null],
    [images('failed', 'failed'), 'error', 'All moodboard images failed to generate.'],
    [[], 'done', null],
    [images('processing', 'failed'), 'images_pending', null],
  ]
  for (const [board, status, error] of cases) {
    const id = brandAtWork('images_pending', board)
    finalizeBrandStatus(id)
    assert.deepEqual([getBrand(id)?.status, getBrand(id)?.generationError], [status, error])
  }
})

test('after a crash every brand is settled in silence, and what was lost says so', () => {
  // What the tests above have left at work.
  failOrphanedBrandWork()
  // One of two pictures is lost. The other is enough for done, so the error stands on the picture
  // and not on the brand.
  const drawing = brandAtWork('images_pending', images('processing', 'completed'))
  // The build was complete before this work began, so the brand is done again but carries the
  // error.
  const planning = brandAtWork('generating', images('completed'), buildState('complete'))
  const building = brandAtWork('generating', [], buildState('identity_generating'))
  // There is a completed picture, yet this build had not planned its board. It ends in error and
  // remembers the stage to retry from.
  const anew = brandAtWork('generating', images('completed'), {
    ...buildState('moodboard_generating'),
    moodboardPlanned: false,
  })
  // The build stood at a review while a logo was drawn, so the candidate alone fails and the stage
  // stays.
  const choosing = brandAtWork('generating', images('completed'), buildState('logo_review', 'processing'))
  const finished = brandAtWork('done', images('completed'), buildState('complete', 'processing'))
  const damaged = brandAtWork('images_pending', images('completed'))
  // Written straight to the column, to show that a null in the list does not stop the sweep.
  writeColumn(damaged, 'mood_images', '[null, {"status": "completed"}]')
  const idle = brandAtWork('draft', [], buildState('palette_review'))
  // The whole brand is kept, with its updatedAt, so that even a write without effect would be
  // noticed.
  const untouched = getBrand(idle)
  // The set-up and the first sweep may have broadcast, and only the silenced sweep is to be
  // judged.
  told.length = 0

  // The result is no count of brands, since more than one is settled here; a single picture was
  // still processing.
  assert.equal(withoutBrandSettledBroadcast(failOrphanedBrandWork), 1)
  assert.deepEqual(told, [])
  const state = (id: string) => {
    const brand = getBrand(id)
    const build = brand?.buildState
    return [
      brand?.status,
      brand?.generationError,
      build?.stage,
      build?.retryStage,
      build?.logoCandidates[0]?.error,
    ]
  }
  const lost = BRAND_WORK_LOST_ERROR
  assert.deepEqual(state(drawing), ['done', null, undefined, undefined, undefined])
  assert.deepEqual(
    getBrand(drawing)?.moodImages?.map(({ status, fileName, error }) => [status, fileName, error]),
    [
      ['failed', null, lost],
      ['completed', '1.png', null],
    ],
  )
  assert.deepEqual(state(planning), ['done', lost, 'complete', undefined, undefined])
  assert.deepEqual(state(building), ['error', lost, 'error', 'identity_generating', undefined])
  assert.deepEqual(state(anew), ['error', lost, 'error', 'moodboard_generating', undefined])
  assert.deepEqual(state(choosing), ['done', null, 'logo_review', undefined, lost])
  assert.deepEqual(state(finished), ['done', null, 'complete', undefined, lost])
  assert.equal(getBrand(damaged)?.status, 'done')
  assert.deepEqual(getBrand(idle), untouched)
  // Nothing is left at work, so a second sweep finds nothing to do.
  assert.equal(failOrphanedBrandWork(), 0)
})

test('an exit while interrupted work is being settled leaves all of it to the next start', () => {
  const id = brandAtWork('generating', images('completed'), buildState('logos_generating'))
  // The trigger makes the write of the status fail, which breaks the sweep off in the middle.
  getDatabase().exec(
    "CREATE TEMP TRIGGER exit BEFORE UPDATE OF status ON brands BEGIN SELECT RAISE(ABORT, 'exit'); END",
  )
  // Whatever this attempt wrote before the error must not hide the brand from the next sweep, or
  // it would stay at generating for good.
  assert.throws(failOrphanedBrandWork, /exit/)
  getDatabase().exec('DROP TRIGGER exit')
  failOrphanedBrandWork()
  assert.deepEqual([getBrand(id)?.status, getBrand(id)?.generationError], ['error', BRAND_WORK_LOST_ERROR])
})

test('a stopped build leaves a brief, or the board that there already was', () => {
  // Without pictures there is no board to fall back on, so the brand becomes a draft and loses the
  // build's colours. The hex passed to the stop lives on as a preferred colour.
  const early = brandAtWork('generating', [], buildState('palette_review'))
  updateBrand(early, { colors: [{ hex: '#102040', name: 'Night', role: 'dominant' }] })
  stopBrandBuild(early, ['#102040'])
  const brief = getBrand(early)
  assert.deepEqual([brief?.status, brief?.colors, brief?.buildState], ['draft', null, null])
  assert.equal(brief?.preferredColors[0]?.hex, '#102040')
  const later = brandAtWork('generating', images('completed'), buildState('palette_review'))
  stopBrandBuild(later, [])
  assert.equal(getBrand(later)?.status, 'done')
})

test('an assistant learns what a brief still needs and what is only thin', () => {
  // The texts are cut at the colon, so just their headings are compared.
  const { id } = createBrand({ name: 'untitled brand', referenceFileNames: ['a.png'] })
  assert.deepEqual(
    computeBrandCompleteness(id)?.missing.map((text) => text.split(':')[0]),
    ['Brief needs', 'Personality', 'Direction', 'Inspiration'],
  )
  const brief = {
    name: 'Salt',
    companyDescription: 'x'.repeat(650),
    industry: 'Bakery',
    targetAudience: 'All',
  }
  // 650 characters are enough to be ready but still draw a remark, and so does a slider at 58.
  // Inspiration is not marked as discussed, yet with no reference files it is no longer missing.
  updateBrand(id, { ...brief, referenceFileNames: [], sliders: { calmBold: 58 } })
  for (const part of ['brief', 'personality', 'direction'] as const) markBrandDiscoveryPart(id, part)
  const { ready, thin } = computeBrandCompleteness(id) ?? {}
  assert.equal(ready, true)
  assert.deepEqual(
    thin?.map((text) => text.split(' ').slice(0, 5).join(' ')),
    [
      'The company description is 650',
      'No conversation language was passed,',
      'Nothing to avoid was captured.',
      'Every personality slider sits near',
    ],
  )
})
