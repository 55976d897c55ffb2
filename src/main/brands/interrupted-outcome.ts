import {
  type Brand,
  BRAND_WORK_LOST_ERROR,
  type BrandBuildStage,
  type BrandBuildState,
  type BrandStatus,
  BUSY_STATUSES,
  isBuildReview,
  isBuildStep,
  type MoodImage,
} from '#shared/brands/brands.ts'
import type { FailedOrder } from '#shared/brands/failed-order.ts'
import { failedPicture, redoOrder } from './brand-board.ts'
import type { EndedWork } from './brand-outcome.ts'

const LOST = BRAND_WORK_LOST_ERROR

/** A brand as the last exit has left it. */
export interface InterruptedBrand {
  status: BrandStatus
  board: NonNullable<Brand['moodImages']>
  build: BrandBuildState | null
  /** It was being built anew and had no palette yet: it is the finished brand again that it was. */
  isBack: boolean
}

export interface InterruptedOutcome {
  /** The given one where nothing of it was lost. */
  build: BrandBuildState | null
  board: MoodImage[]
  lostImages: number
  /** How the work ends; null where none was running on the brand itself. */
  ended: (Pick<EndedWork, 'error' | 'before'> & { order: FailedOrder | null }) | null
}

/** Everything that was being made has failed. */
export function interruptedOutcome(brand: InterruptedBrand): InterruptedOutcome {
  const { status, board, build } = brand
  const lostImages = board.filter(isAtWork).length
  return {
    build: build && interruptedBuild(build),
    board: board.map((image) => (isAtWork(image) ? failedPicture(image, LOST) : image)),
    lostImages,
    ended: BUSY_STATUSES.includes(status) || lostImages > 0 ? interruptedWork(brand) : null,
  }
}

function interruptedWork(brand: InterruptedBrand): InterruptedOutcome['ended'] {
  const { status, board, build, isBack } = brand
  if (!isBack && !hasOwnBoard(brand)) return { error: LOST, before: 'draft', order: null }
  const lost = board.filter(isAtWork)
  // Its tile shows the earlier picture again, and so not that the redo was lost.
  const hasLostRedo = lost.some(({ earlier }) => earlier)
  // More pictures have no tiles yet while they are being planned.
  const isFinished = !build || build.stage === 'complete'
  const hasLostPlan = isFinished && status === 'generating' && lost.length === 0
  return {
    error: isBack || hasLostRedo || hasLostPlan ? LOST : null,
    before: 'done',
    order: hasLostRedo ? redoOrder(lost.map((image) => failedPicture(image, LOST))) : null,
  }
}

/** The pictures of a brand that is built anew are the old ones until its new board is planned. */
function hasOwnBoard({ board, build }: InterruptedBrand): boolean {
  if (board.length === 0) return false
  if (!isBuildStep(build?.stage)) return true
  return build.stage === 'moodboard_generating' && build.moodboardPlanned !== false
}

function interruptedBuild(build: BrandBuildState): BrandBuildState {
  const { stage } = build
  const hasLostLogo = build.logoCandidates.some(isAtWork)
  if (!isBuildStep(stage) && !hasLostLogo) return build
  const logoCandidates = build.logoCandidates.map((logo) =>
    isAtWork(logo) ? { ...logo, status: 'failed' as const, error: LOST } : logo,
  )
  const settled = { ...build, logoCandidates, updatedAt: Date.now() }
  // A logo that was drawn for a finished brand doesn't touch the build itself.
  if (!isBuildStep(stage) && !isBuildReview(stage)) return settled
  const retryStage = isBuildStep(stage) ? stage : build.retryStage
  return { ...settled, stage: interruptedStage(build), retryStage, error: LOST }
}

/** As after any other failure, the user goes on with what there is to choose from, and pays for no more of it. */
function interruptedStage({ stage, paletteProposals, logoCandidates }: BrandBuildState): BrandBuildStage {
  if (isBuildReview(stage)) return stage
  if (stage === 'identity_generating' && paletteProposals.length > 0) return 'palette_review'
  const hasLogo = logoCandidates.some((logo) => logo.status === 'completed')
  return stage === 'logos_generating' && hasLogo ? 'logo_review' : 'error'
}

function isAtWork({ status }: Pick<MoodImage, 'status'>): boolean {
  return status === 'processing'
}
