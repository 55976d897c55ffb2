import {
  type Brand,
  type BrandBuildState,
  isBrandBusy,
  isBuildReview,
  type LogoCandidate,
} from '#shared/brands/brands.ts'
import type { FailedOrder } from '#shared/brands/failed-order.ts'
import { isFailure } from '#shared/failures.ts'
import { forgetOldBoard } from './before-build.ts'
import { tellOfBoardPicture } from './board-news.ts'
import { redoFailure, updateBrandMoodImage } from './brand-board.ts'
import { readLogoColumns, writeBrandRow } from './brand-columns.ts'
import { setBrandStatus, settleBrand } from './brand-status.ts'
import { getBrand } from './brand-store.ts'
import { setBrandBuildState } from './brand-writers.ts'
import { setBrandReview } from './build-results.ts'
import { isBrandGenerationActive } from './generation/brand-tasks.ts'
import { newLogo, readPastLogos, withPastLogo } from './logo-history.ts'

/** Gives a paid picture to its place on the board, if that still waits for it. */
export function deliverBoardPicture(brandId: string, imageId: string, fileName: string): void {
  const brand = getBrand(brandId)
  const image = brand?.moodImages?.find(({ id }) => id === imageId)
  if (!brand || !image) return
  const { earlier: _, ...awaited } = image.failedRedo ?? image
  if (awaited.fileName) return
  updateBrandMoodImage(brandId, { ...awaited, status: 'completed', fileName, error: null })
  forgetOldBoard(brandId)
  const others = otherRedos(brand, imageId)
  if (isFailure(image.error, 'brands.errors.interrupted') || others) settleFoundBoard(brandId, others)
  tellOfBoardPicture(brandId)
}

/** What a retry still has to redo once the given picture is there. Null when it wouldn't redo that one anyway. */
function otherRedos({ failedOrder }: Brand, imageId: string): FailedRedos | null {
  if (failedOrder?.kind !== 'redo') return null
  const images = failedOrder.images.filter(({ id }) => id !== imageId)
  return images.length < failedOrder.images.length ? { kind: 'redo', images } : null
}

type FailedRedos = Extract<FailedOrder, { kind: 'redo' }>

/** The last exit had cut the board short, or the disk was full, and its pictures turn up one by one. */
function settleFoundBoard(brandId: string, order: FailedRedos | null): void {
  const brand = getBrand(brandId)
  if (!brand || isBrandBusy(brand)) return
  const { buildState, moodImages } = brand
  const isWhole = moodImages?.every(({ status }) => status === 'completed') ?? false
  if (isWhole && buildState && wasCutShortAt(buildState, 'moodboard_generating')) {
    setBrandBuildState(brandId, { ...buildState, stage: 'complete', error: null, updatedAt: Date.now() })
  }
  setBrandStatus(brandId, brand.status)
  settleBrand(brandId, { error: redoFailure(moodImages ?? []), order: order?.images.length ? order : null })
}

type DrawnLogo = Pick<LogoCandidate, 'fileName' | 'svgFileName' | 'logoIdea' | 'logoSummary'>

/** Gives a paid logo to the candidate that it was drawn for; where nobody waits for it, it can be chosen all the same. */
export function deliverLogoCandidate(brandId: string, candidateId: string, logo: DrawnLogo): void {
  const state = getBrand(brandId)?.buildState
  const candidate = state?.logoCandidates.find(({ id }) => id === candidateId)
  if (!state || !candidate || candidate.fileName) {
    if (candidate?.fileName !== logo.fileName) keepLogo(brandId, logo)
    return
  }
  const { fileName, svgFileName } = logo
  const drawn = { ...candidate, fileName, svgFileName, status: 'completed' as const, error: null }
  const logoCandidates = state.logoCandidates.map((one) => (one === candidate ? drawn : one))
  // Otherwise a retry would have a whole new round drawn.
  const isFound = wasCutShortAt(state, 'logos_generating') && !isBrandGenerationActive(brandId)
  const found = { ...state, logoCandidates, updatedAt: Date.now() }
  if (isFound) setBrandReview(brandId, { ...found, stage: 'logo_review', error: null })
  else setBrandBuildState(brandId, found)
}

/** Among those that the brand has had. */
export function keepLogo(brandId: string, logo: DrawnLogo): void {
  const row = readLogoColumns(brandId)
  if (!row) return
  const drawn = newLogo({ source: 'generated', status: 'completed', ...logo })
  const past = withPastLogo(readPastLogos(row['past_logos']), drawn)
  writeBrandRow(brandId, { past_logos: JSON.stringify(past), updated_at: Date.now() })
}

function wasCutShortAt(
  { stage, retryStage, error }: BrandBuildState,
  step: BrandBuildState['retryStage'],
): boolean {
  const hasStopped = stage === 'error' || isBuildReview(stage)
  return hasStopped && retryStage === step && isFailure(error, 'brands.errors.interrupted')
}
