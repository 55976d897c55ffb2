import {
  type Brand,
  type BrandBuildStage,
  type BrandBuildState,
  isBuildReview,
  type LogoCandidate,
} from '#shared/brands/brands.ts'
import { GUIDED_ROUND_LIMIT } from '#shared/brands/brand-fields.ts'
import type { BrandWorldKey } from '#shared/brands/brand-plan.ts'

export type BuildDrawerView = 'error' | 'palette' | 'logo' | 'patterns' | 'working'

/** So many pictures are enough to look at while the rest is drawn. */
const SHOWABLE_IMAGES = 6
const AI_PATTERNS_PER_ROUND = 3

const STAGE_PROGRESS: Record<BrandBuildStage, number> = {
  identity_generating: 0,
  palette_review: 0,
  logos_generating: 1,
  logo_review: 1,
  patterns_generating: 2,
  patterns_review: 2,
  moodboard_generating: 3,
  complete: 4,
  error: -1,
}

/** Stage and status are looked at together: a review that failed in part is still a review. */
export function buildDrawerView({ buildState, status, patterns }: Brand): BuildDrawerView {
  const stage = buildState?.stage
  if (stage === 'error' || (status === 'error' && !isBuildReview(stage))) return 'error'
  if (buildState?.mode !== 'guided') return 'working'
  const { paletteProposals, logoCandidates } = buildState
  // A review stays on screen while more of the same is made.
  if (stage === 'palette_review' || (stage === 'identity_generating' && paletteProposals.length > 0)) {
    return 'palette'
  }
  const hasLogo = logoCandidates.some((candidate) => candidate.status === 'completed')
  if (stage === 'logo_review' || (stage === 'logos_generating' && hasLogo)) return 'logo'
  if (stage === 'patterns_review' || (stage === 'patterns_generating' && patterns.length > 0))
    return 'patterns'
  return 'working'
}

export function isPaletteLimitReached(build: BrandBuildState | null): boolean {
  return (build?.paletteProposals.length ?? 0) >= GUIDED_ROUND_LIMIT
}

/** Until they are there, nothing else can be ordered or accepted. */
export function isDrawingLogos(build: BrandBuildState | null): boolean {
  return (
    build?.stage === 'logos_generating' ||
    (build?.logoCandidates.some(({ status }) => status === 'processing') ?? false)
  )
}

/** The round that a drawn logo belongs to. */
export function logoRound({ round }: LogoCandidate): number {
  return round ?? 1
}

export function lastLogoRound(candidates: readonly LogoCandidate[]): number {
  return Math.max(0, ...candidates.filter(({ source }) => source === 'generated').map(logoRound))
}

/** What is ticked when the patterns are shown: the user's earlier choice, else the first of the newest round. */
export function initialPatternSelection({ patterns, patternSelection }: Brand): string[] {
  if (patternSelection && patternSelection.length > 0) return [...patternSelection]
  const [first] = patterns.filter(({ source }) => source === 'ai').slice(-AI_PATTERNS_PER_ROUND)
  return first ? [first.id] : []
}

export type ChecklistRow = 'colors' | 'logo' | 'patterns' | 'direction' | 'images' | 'post'
export type RowStatus = 'done' | 'running' | null

export interface BuildProgress {
  rows: { key: ChecklistRow; status: RowStatus }[]
  /** What the brand is about, once that is found. */
  world: BrandWorldKey | null
  directionDone: boolean
  /** The board can be looked at already. */
  isShowable: boolean
  allDone: boolean
}

/** The sample post that a first build ends with; null where nobody makes one. */
export interface PostProgress {
  exists: boolean
  hasFailed: boolean
}

export function buildProgress(brand: Brand, post: PostProgress | null): BuildProgress {
  const { buildState: build, boardPlan, moodImages } = brand
  const progress = build ? STAGE_PROGRESS[build.stage] : -1
  // A plan of an earlier build says nothing about this one.
  const plan = build && boardPlan && boardPlan.decidedAt >= build.startedAt ? boardPlan : null
  const directionDone = progress >= 4 || (progress === 3 && plan !== null)
  const count = (status: string) => moodImages?.filter((image) => image.status === status).length ?? 0
  const isComplete = build?.stage === 'complete'
  const isShowable =
    isComplete || (directionDone && count('processing') > 0 && count('completed') >= SHOWABLE_IMAGES)
  const awaitsPost = build !== null && !build.hadPosts && post !== null && !post.hasFailed

  const when = (isDone: boolean, isRunning: boolean): RowStatus =>
    isDone ? 'done' : isRunning ? 'running' : null
  const rows: BuildProgress['rows'] = [
    { key: 'colors', status: when(progress >= 1, false) },
    { key: 'logo', status: when(progress >= 2, false) },
    { key: 'patterns', status: when(progress >= 3, progress === 2) },
    { key: 'direction', status: when(directionDone, progress === 3) },
    { key: 'images', status: when(isComplete, directionDone) },
    {
      key: 'post',
      status: awaitsPost && isShowable ? when(post.exists, true) : null,
    },
  ]
  return {
    rows: rows.filter(({ key }) => key !== 'patterns' || brand.patternMode === 'suggest'),
    world: plan?.classification?.world ?? null,
    directionDone,
    isShowable,
    allDone: isComplete && (!awaitsPost || post.exists),
  }
}
