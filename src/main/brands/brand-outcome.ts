import {
  ALL_BRAND_IMAGES_FAILED,
  type Brand,
  type BrandBuildState,
  type BrandStatus,
} from '#shared/brands/brands.ts'

/** What is known of a brand when a piece of work on it ends. */
export interface EndedWork {
  board: NonNullable<Brand['moodImages']>
  build: BrandBuildState | null
  /** Other work on the brand goes on. */
  othersRun: boolean
  /** What the brand was when the work was ordered. */
  before: BrandStatus
  /** Why nothing came of the work; null when it went well. */
  error: string | null
}

/** How the work leaves the brand. Null: as it is, until the rest has ended too. */
export function brandOutcome(work: EndedWork): { status: BrandStatus; error: string | null } | null {
  const { board, othersRun, error } = work
  const isDrawing = board.some((image) => image.status === 'processing')
  if (error === null && (othersRun || isDrawing)) return null
  if (othersRun) return { status: isDrawing ? 'images_pending' : 'generating', error }
  if (error !== null && !wasFinished(work)) return { status: 'error', error }
  const isLost = board.length > 0 && board.every((image) => image.status === 'failed')
  return isLost ? { status: 'error', error: ALL_BRAND_IMAGES_FAILED } : { status: 'done', error }
}

/** A finished brand stays one when an order fails: what it had can still be used and shared. */
function wasFinished({ before, build }: EndedWork): boolean {
  if (build?.stage === 'complete') return true
  // With its first palette a new build takes the old brand apart; with its board it has put it together again.
  const isTakenApart = build !== null && build.paletteProposals.length > 0 && !build.moodboardPlanned
  return before === 'done' && !isTakenApart
}
