import { BRAND_WORK_LOST_ERROR, type BrandBuildState, BUSY_STATUSES } from '#shared/brands/brands.ts'
import { tellOfBoardPicture } from './board-news.ts'
import { redoFailure, updateBrandMoodImage } from './brand-board.ts'
import { settleBrand } from './brand-status.ts'
import { getBrand } from './brand-store.ts'
import { setBrandBuildState } from './brand-writers.ts'
import { setBrandReview } from './build-results.ts'

/** Gives a paid picture to its place on the board, if that still waits for it. */
export function deliverBoardPicture(brandId: string, imageId: string, fileName: string): void {
  const image = getBrand(brandId)?.moodImages?.find(({ id }) => id === imageId)
  if (!image) return
  const { earlier: _, ...awaited } = image.failedRedo ?? image
  if (awaited.fileName) return
  updateBrandMoodImage(brandId, { ...awaited, status: 'completed', fileName, error: null })
  if (image.error === BRAND_WORK_LOST_ERROR) settleFoundBoard(brandId)
  tellOfBoardPicture(brandId)
}

/** The last exit had cut the board short, and its pictures turn up one by one. */
function settleFoundBoard(brandId: string): void {
  const brand = getBrand(brandId)
  if (!brand || BUSY_STATUSES.includes(brand.status)) return
  const { buildState, moodImages } = brand
  const isWhole = moodImages?.every(({ status }) => status === 'completed') ?? false
  if (isWhole && buildState && wasCutShortAt(buildState, 'moodboard_generating')) {
    setBrandBuildState(brandId, { ...buildState, stage: 'complete', error: null, updatedAt: Date.now() })
  }
  settleBrand(brandId, { error: redoFailure(moodImages ?? []) })
}

/** Gives a paid logo to the candidate that it was drawn for. */
export function deliverLogoCandidate(
  brandId: string,
  candidateId: string,
  files: { fileName: string; svgFileName: string },
): void {
  const state = getBrand(brandId)?.buildState
  const candidate = state?.logoCandidates.find(({ id }) => id === candidateId)
  if (!state || !candidate || candidate.fileName) return
  const drawn = { ...candidate, ...files, status: 'completed' as const, error: null }
  const logoCandidates = state.logoCandidates.map((logo) => (logo === candidate ? drawn : logo))
  // Otherwise a retry would have a whole new round drawn.
  const isFound = wasCutShortAt(state, 'logos_generating')
  const found = { ...state, logoCandidates, updatedAt: Date.now() }
  if (isFound) setBrandReview(brandId, { ...found, stage: 'logo_review', error: null })
  else setBrandBuildState(brandId, found)
}

function wasCutShortAt(
  { stage, retryStage, error }: BrandBuildState,
  step: BrandBuildState['retryStage'],
): boolean {
  return stage === 'error' && retryStage === step && error === BRAND_WORK_LOST_ERROR
}
