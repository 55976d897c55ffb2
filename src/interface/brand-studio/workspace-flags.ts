import { type Brand, isBrandBusy, isBuildReview } from '#shared/brands/brands.ts'

/** What the page itself has started, for as long as the brand is busy with it. */
export const RUNNING_OPS = ['generate', 'more', 'regen'] as const
export type RunningOp = (typeof RUNNING_OPS)[number]

/** Everything that the page shows and allows follows from the brand and what runs on it. */
export function workspaceFlags(brand: Brand | null, runningOp: RunningOp | null, logoRequested: boolean) {
  const build = brand?.buildState ?? null
  const guided = build?.mode === 'guided' ? build : null
  const isGenerating = brand?.status === 'generating'
  const brandBusy = brand !== null && isBrandBusy(brand)
  const isExtra = runningOp === 'more' || runningOp === 'regen'
  const isUnfinished = build !== null && build.stage !== 'complete' && build.stage !== 'error'
  const isReview = isBuildReview(guided?.stage)
  // With the board that it had before: until it has a new one, the user can have the rest back as well.
  const isHalfRebuilt =
    guided?.stage === 'error' && guided.moodboardPlanned === false && (brand?.moodImages ?? []).length > 0
  return {
    /** There is something to look at. */
    hasResults: brand !== null && ((brand.colors?.length ?? 0) > 0 || brand.status !== 'draft'),
    brandBusy,
    /** The build is what the user has to do with, so its drawer lies over everything else. */
    drawerOwnsScreen: isHalfRebuilt ? !brandBusy : isUnfinished && (isReview || (brandBusy && !isExtra)),
    isHalfRebuilt,
    /** A brand that came as a file has no build, and a board that is planned only gets what it lacks. */
    boardRebuilding: isGenerating && !isExtra && guided !== null && isUnfinished && !guided.moodboardPlanned,
    mainBuildRunning: brandBusy && brand.status !== 'images_pending' && runningOp !== 'more',
    identityGenerating: isGenerating && guided?.stage === 'identity_generating',
    logoGenerating:
      logoRequested || (build?.logoCandidates.some(({ status }) => status === 'processing') ?? false),
    /** The build waits for the user. One that failed doesn't: pictures can be drawn on its board all the same. */
    buildWaits: isReview,
  }
}
