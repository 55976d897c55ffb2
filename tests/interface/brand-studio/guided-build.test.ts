/*
 * Checks what the screens derive from a brand in the middle of a guided build. The helpers make
 * partial brands that hold just the fields a case needs. These go through buildDrawerView for the
 * view of the drawer, buildProgress for what can be shown or is finished, and workspaceFlags for
 * who has the screen and whether the board is being rebuilt.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { buildDrawerView, buildProgress } from '#interface/brand-studio/guided-build/build-progress.ts'
import { workspaceFlags } from '#interface/brand-studio/workspace-flags.ts'
import type { Brand, BrandBuildState, LogoCandidate, MoodImage } from '#shared/brands/brands.ts'

const candidate = (status: LogoCandidate['status']) => ({ status, source: 'generated' }) as LogoCandidate
const images = (completed: number, processing: number) => [
  ...Array.from({ length: completed }, () => ({ status: 'completed' }) as MoodImage),
  ...Array.from({ length: processing }, () => ({ status: 'processing' }) as MoodImage),
]
const plan = (decidedAt: number) =>
  ({ decidedAt, classification: { world: 'place' } }) as unknown as Brand['boardPlan']

/**
 * Fields in changes replace those of the brand, and fields in build those of the build state.
 * Because changes is spread last, it can also set buildState to null. The start time of 10 is what
 * the plans' decidedAt is compared with.
 */
function brandAt(stage: BrandBuildState['stage'], changes: Partial<Brand> = {}, build = {}): Brand {
  const buildState = {
    mode: 'guided',
    stage,
    paletteProposals: [],
    logoCandidates: [],
    startedAt: 10,
    ...build,
  }
  return {
    status: 'generating',
    patterns: [],
    patternMode: 'none',
    buildState,
    ...changes,
  } as unknown as Brand
}

test('the drawer shows a review as long as there is something to decide on', () => {
  // The stage alone does not settle the view: one finished logo or an earlier palette opens the
  // review while more are generated. An error status leaves a logo review open, but turns a
  // moodboard in progress into the error view.
  const cases: [string, Brand, string][] = [
    ['a first palette', brandAt('identity_generating'), 'working'],
    ['another palette', brandAt('identity_generating', {}, { paletteProposals: [{}] }), 'palette'],
    [
      'logos without a finished one',
      brandAt('logos_generating', {}, { logoCandidates: [candidate('processing')] }),
      'working',
    ],
    [
      'logos with a finished one',
      brandAt('logos_generating', {}, { logoCandidates: [candidate('completed')] }),
      'logo',
    ],
    ['a review that failed in part', brandAt('logo_review', { status: 'error' }), 'logo'],
    ['a failed build', brandAt('error', { status: 'error' }), 'error'],
    ['a board that failed', brandAt('moodboard_generating', { status: 'error' }), 'error'],
  ]
  for (const [what, brand, view] of cases) assert.equal(buildDrawerView(brand), view, what)
})

test('the moodboard is offered once there is enough to see, and only a plan of this build names its direction', () => {
  const at = (moodImages: MoodImage[], decidedAt: number) =>
    buildProgress(brandAt('moodboard_generating', { moodImages, boardPlan: plan(decidedAt) }), null)
  // Six finished pictures out of eight are enough and five are not. The third board has six as
  // well, but its plan was decided at 5, before the build started at 10, so it is neither shown
  // nor named.
  assert.deepEqual(
    [at(images(6, 2), 20), at(images(5, 3), 20), at(images(6, 2), 5)].map(({ isShowable, world }) => [
      isShowable,
      world,
    ]),
    [
      [true, 'place'],
      [false, 'place'],
      [false, null],
    ],
  )
  const post = { exists: false, hasFailed: false }
  const done = brandAt('complete', { status: 'done' }, { hadPosts: false })
  // A finished build without earlier posts still waits for its first post. A failed post ends that
  // wait too, or the build would stay open for good.
  assert.equal(buildProgress(done, post).allDone, false)
  assert.equal(buildProgress(done, { ...post, hasFailed: true }).allDone, true)
})

test('a build that waits for the user owns the screen, extra pictures never do', () => {
  assert.equal(
    workspaceFlags(brandAt('logo_review', { status: 'draft' }), null, false).drawerOwnsScreen,
    true,
  )
  const drawing = brandAt('moodboard_generating')
  assert.equal(workspaceFlags(drawing, 'generate', false).drawerOwnsScreen, true)
  // The same stage gives different answers here: the kind of job that runs, 'generate' or 'more',
  // decides who has the screen.
  assert.equal(workspaceFlags(drawing, 'more', false).drawerOwnsScreen, false)
  assert.equal(workspaceFlags(brandAt('complete'), 'more', false).boardRebuilding, false)
  assert.equal(workspaceFlags(drawing, 'generate', false).boardRebuilding, true)
  // Once the board is planned, a retry fills in what exists, so the board does not count as
  // rebuilding even during 'generate'.
  const retried = brandAt('moodboard_generating', {}, { moodboardPlanned: true })
  assert.equal(workspaceFlags(retried, 'generate', false).boardRebuilding, false)
  // A brand can lack a build state altogether, and the flags must cope with that null.
  const imported = workspaceFlags(brandAt('complete', { buildState: null }), null, false)
  assert.deepEqual([imported.boardRebuilding, imported.identityGenerating], [false, false])
})
