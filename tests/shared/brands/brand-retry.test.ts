/*
 * Checks which work a brand can try again after a failure. retryOf weighs the status, the build
 * state, the pictures and a stored order, and answers with a build step, the failed pictures, the
 * order itself or null. failedWork still names what failed while something is being made, when
 * retryOf gives null. The build states come from the build's own functions, so the tests start
 * from the shape that a real build leaves behind.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { emptyBuild, freshGuidedState, withBuildStage } from '#main/brands/guided-build/build-state.ts'
import { failedWork, type Retry, retryOf } from '#shared/brands/brand-retry.ts'
import type { Brand, BrandBuildState, BuildStep, MoodImage } from '#shared/brands/brands.ts'
import type { FailedOrder } from '#shared/brands/failed-order.ts'
import { moodImage } from '../../support/brands.ts'

const [drawn, failed] = [moodImage('a'), moodImage('b', { status: 'failed' })]
const fresh = freshGuidedState(false)
/**
 * Enters the step before the error, so that the state still tells where the build stopped.
 */
const brokenOffAt = (step: BuildStep): BrandBuildState =>
  withBuildStage(withBuildStage(fresh, step), 'error', 'No credit.')
/**
 * moodboardPlanned separates a board whose pictures can be made one by one from a step that has to
 * run again as a whole.
 */
const board = { ...brokenOffAt('moodboard_generating'), moodboardPlanned: true }
const complete = withBuildStage(board, 'complete')

/** Its last work has failed, before it had a logo or pictures. */
const brand = (changes: Partial<Brand>) =>
  ({
    status: 'error',
    buildState: null,
    moodImages: null,
    failedOrder: null,
    logoFileName: null,
    patternMode: null,
    patternSelection: null,
    description: 'Calm',
    colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }],
    fonts: [{ family: 'Lora', category: 'serif' }],
    ...changes,
  }) as Brand
const step = (missing: BuildStep): Retry => ({ kind: 'step', step: missing })
const missing = (...images: MoodImage[]): Retry => ({ kind: 'missing', images })

// Without a build state the first gap decides: no colours, no logo, then no board. A build that
// broke off repeats its step, even over an older board with a failed picture; once the new board
// is planned, just the failed pictures are made. A break at palette_review goes back to
// identity_generating. An empty patternSelection counts as a decision and moves the retry on to
// the board. A stored order goes before a failed picture.
test('a retry makes what failed or is missing, and pictures of a planned board one by one', () => {
  const order: FailedOrder = { kind: 'packshots', patternIds: ['rows'] }
  const patterns = { buildState: brokenOffAt('patterns_generating'), patternMode: 'suggest' } as const
  const cases: [string, Partial<Brand>, Retry | null][] = [
    ['nothing but a brief', { colors: null }, step('identity_generating')],
    ['an identity without logo', {}, step('logos_generating')],
    ['a logo without board', { logoFileName: 'a.jpg' }, step('moodboard_generating')],
    [
      'an identity that came from elsewhere and was given a logo',
      { buildState: emptyBuild('automatic', 'complete'), logoFileName: 'a.jpg' },
      step('moodboard_generating'),
    ],
    ['a build that broke off', { buildState: brokenOffAt('logos_generating') }, step('logos_generating')],
    ['patterns that were to be proposed', patterns, step('patterns_generating')],
    ['patterns kept since', { ...patterns, patternSelection: [] }, step('moodboard_generating')],
    [
      'another palette, with one to choose from',
      { buildState: withBuildStage(fresh, 'palette_review', 'No credit.') },
      step('identity_generating'),
    ],
    [
      'a new board over an older one',
      { buildState: brokenOffAt('moodboard_generating'), moodImages: [drawn, failed] },
      step('moodboard_generating'),
    ],
    [
      'new logos for a brand with an older board',
      { buildState: brokenOffAt('logos_generating'), moodImages: [drawn, failed] },
      step('logos_generating'),
    ],
    ['a board that came from elsewhere', { moodImages: [drawn, failed] }, missing(failed)],
    ['a planned board', { buildState: board, moodImages: [failed] }, missing(failed)],
    [
      'some pictures of a finished brand',
      { status: 'done', buildState: complete, moodImages: [drawn, failed] },
      missing(failed),
    ],
    [
      'a planned board whose lost pictures were drawn one by one',
      { status: 'done', buildState: board, moodImages: [drawn] },
      null,
    ],
    [
      'an order for a finished brand, beside a failed picture',
      { status: 'done', buildState: complete, moodImages: [drawn, failed], failedOrder: order },
      order,
    ],
    ['an order that nobody can repeat', { buildState: complete, moodImages: [drawn] }, null],
    ['a whole board that came from elsewhere', { moodImages: [drawn] }, null],
    ['nothing', { status: 'done', buildState: complete, moodImages: [drawn] }, null],
  ]
  for (const [what, changes, retry] of cases) assert.deepEqual(retryOf(brand(changes)), retry, what)
})

test('while something is made for a brand nothing is tried again, and what failed is still known', () => {
  const drawing = moodImage('c', { status: 'processing' })
  const cases: Partial<Brand>[] = [
    { status: 'images_pending', moodImages: [failed] },
    { status: 'done', moodImages: [failed, drawing] },
  ]
  // One brand is busy by its status, the other by a picture in progress, which is not counted
  // among the missing ones.
  for (const busy of cases.map(brand)) {
    assert.deepEqual([retryOf(busy), failedWork(busy)], [null, missing(failed)])
  }
})
