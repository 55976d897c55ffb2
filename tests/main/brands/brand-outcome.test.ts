/*
 * Runs brandOutcome over a table in which a row pairs ended work with the status and error it must
 * lead to. The loop lays a row over neutral defaults, so the row names only what matters to it. No
 * store or studio is opened, as all input is passed in.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { brandOutcome, type EndedWork } from '#main/brands/brand-outcome.ts'
import { emptyBuild } from '#main/brands/guided-build/build-state.ts'
import type { BrandBuildState, MoodImage, PaletteProposal } from '#shared/brands/brands.ts'
import { moodImage } from '../../support/brands.ts'

const board = (...statuses: MoodImage['status'][]) =>
  statuses.map((status, index) => moodImage(String(index), { status }))
/**
 * What sets this build apart from an empty one is a non-empty paletteProposals. The cast hides
 * that the one proposal has nothing but an id.
 */
const proposed: BrandBuildState = {
  ...emptyBuild('guided', 'error'),
  paletteProposals: [{ id: 'first' } as PaletteProposal],
}

test('work that failed leaves a finished brand finished, and any other failed', () => {
  const NO_CREDIT = 'No credit.'
  // Spread first into the rows, so that their own fields win, as board('failed') does over this
  // mixed board.
  const failed = { error: NO_CREDIT, before: 'done', board: board('completed', 'failed') } as const
  const cases: [string, Partial<EndedWork>, string, string | null][] = [
    ['an order for a finished brand', failed, 'done', NO_CREDIT],
    ['a new build without a palette', { ...failed, build: emptyBuild('guided', 'error') }, 'done', NO_CREDIT],
    ['a new build that has written one', { ...failed, build: proposed }, 'error', NO_CREDIT],
    [
      'failed pictures that were to be made again',
      { ...failed, build: { ...proposed, moodboardPlanned: true } },
      'done',
      NO_CREDIT,
    ],
    ['a first build', { ...failed, before: 'draft', board: [] }, 'error', NO_CREDIT],
    [
      'more pictures, ordered before the first board was finished',
      { ...failed, before: 'draft', build: emptyBuild('guided', 'complete') },
      'done',
      NO_CREDIT,
    ],
    [
      'a board without any picture',
      { ...failed, board: board('failed') },
      'error',
      'All moodboard images failed to generate.',
    ],
    ['while others plan', { ...failed, othersRun: true }, 'generating', NO_CREDIT],
    [
      'while others draw',
      { ...failed, othersRun: true, board: board('processing') },
      'images_pending',
      NO_CREDIT,
    ],
  ]
  for (const [name, work, status, error] of cases) {
    const outcome = brandOutcome({
      board: [],
      build: null,
      othersRun: false,
      before: 'draft',
      error: null,
      ...work,
    })
    // The row's name is the message, since one test covers the whole table.
    assert.deepEqual(outcome, { status, error }, name)
  }
})
