import { getDatabase, inTransaction, statement } from '#main/core/database/database.ts'
import { earlierPicturesFinished } from '#main/generation/paid-pictures/take-up.ts'
import {
  BRAND_WORK_LOST_ERROR,
  type BrandBuildStage,
  type BrandBuildState,
  type BrandInspiration,
  type BrandStatus,
  BUSY_STATUSES,
  isBuildStep,
  type MoodImage,
} from '#shared/brands/brands.ts'
import { parseRecordOrNull } from '#shared/records.ts'
import { giveBackBoard, giveBackBrand, isBuiltAnew } from './before-build.ts'
import { failedPicture, redoOrder } from './brand-board.ts'
import { parseMoodImages, readBuildState, writeBrandRow } from './brand-columns.ts'
import { setBrandStatus, settleBrand } from './brand-status.ts'
import { setBrandBuildState, setBrandInspiration } from './brand-writers.ts'
import { isBrandGenerationActive } from './generation/brand-tasks.ts'
import { boardPicture } from './generation/image-panel.ts'

interface StoredWork {
  id: string
  status: BrandStatus
  images: MoodImage[]
  buildState: BrandBuildState | null
  /** A finished brand that was built anew: no palette came of it, and the brand is back. */
  isBack: boolean
}

/** Settles what the last exit cut short. Answers how many pictures were lost. */
export function failOrphanedBrandWork(): number {
  // As a whole: what an exit in the middle left half settled would look finished at the next start.
  const settled = inTransaction(() => {
    settleInspirations()
    const back = giveBackBrands()
    return readWork(back).map(settleInterruptedWork)
  }).filter((lost) => lost !== null)
  const lostImages = settled.reduce((sum, lost) => sum + lost, 0)
  if (settled.length > 0) {
    console.info(
      `[brands] settled ${settled.length} interrupted brand(s), failed ${lostImages} orphaned image(s)`,
    )
  }
  return lostImages
}

/** New boards that were cut short before any of their pictures had arrived: the old ones come back. */
export async function giveBackLostBoards(): Promise<void> {
  // Some may have been paid for, and are on their way to their places.
  await earlierPicturesFinished(boardPicture)
  const rows = statement(
    'SELECT id, mood_images, build_state FROM brands WHERE before_build IS NOT NULL',
  ).all()
  for (const row of rows) {
    const id = String(row['id'])
    const buildState = readBuildState(row['build_state'])
    const isLost = parseMoodImages(row['mood_images']).every(({ status }) => status === 'failed')
    if (!buildState || !isLost || isBrandGenerationActive(id)) continue
    inTransaction(() => {
      if (giveBackBoard(id)) setBrandBuildState(id, { ...buildState, moodboardPlanned: false })
    })
  }
}

/** A style that was being read, or drawn. Whoever needs it next has that done anew. */
function settleInspirations(): void {
  const rows = getDatabase()
    .prepare(
      `SELECT id, inspiration FROM brands
       WHERE inspiration LIKE '%"analysing"%' OR inspiration LIKE '%"generating"%'`,
    )
    .all()
  for (const row of rows) {
    const inspiration = parseRecordOrNull(row['inspiration']) as BrandInspiration | null
    if (!inspiration) continue
    const earlier = inspiration.earlier && settledReading(inspiration.earlier)
    setBrandInspiration(String(row['id']), { ...settledReading(inspiration), ...(earlier && { earlier }) })
  }
}

function settledReading(reading: BrandInspiration): BrandInspiration {
  const error = BRAND_WORK_LOST_ERROR
  if (reading.status === 'analysing') return { ...reading, status: 'error', error }
  return reading.mashupStatus === 'generating' ? { ...reading, mashupStatus: 'error', error } : reading
}

/** Builds that had no palette yet have changed nothing for good. Answers the brands that were finished before. */
function giveBackBrands(): Set<string> {
  const back = new Set<string>()
  for (const row of statement('SELECT id, build_state FROM brands WHERE before_build IS NOT NULL').all()) {
    const id = String(row['id'])
    if (readBuildState(row['build_state'])?.paletteProposals.length !== 0) continue
    if (isBuiltAnew(id)) back.add(id)
    giveBackBrand(id)
  }
  return back
}

function readWork(back: ReadonlySet<string>): StoredWork[] {
  return getDatabase()
    .prepare('SELECT id, status, mood_images, build_state FROM brands')
    .all()
    .map((row) => ({
      id: String(row['id']),
      status: row['status'] as BrandStatus,
      images: parseMoodImages(row['mood_images']),
      buildState: readBuildState(row['build_state']),
      isBack: back.has(String(row['id'])),
    }))
}

/** The number of pictures that were lost; null when nothing ran on the brand. */
function settleInterruptedWork({ id, status, images, buildState, isBack }: StoredWork): number | null {
  const lostImages = images.filter((image) => image.status === 'processing').length
  const lostLogo = buildState?.logoCandidates.some((logo) => logo.status === 'processing') ?? false
  const built = buildState?.stage === 'complete' || buildState?.stage === 'error'
  // A logo that was drawn for a finished brand doesn't touch the build itself.
  if (buildState && lostLogo && built) setBrandBuildState(id, withLostLogos(buildState))
  // Earlier versions left it with a finished brand, whose next failed picture would have it built anew.
  if (status === 'done' && buildState && hasComeToNothing(buildState)) setBrandBuildState(id, null)
  if (!BUSY_STATUSES.includes(status) && lostImages === 0) return null

  const build = buildState && !(lostLogo && built) ? buildState : null
  const step = build && isBuildStep(build.stage) ? build.stage : null
  if (build && (step || lostLogo)) {
    setBrandBuildState(id, {
      ...withLostLogos(build),
      stage: interruptedStage(build),
      ...(step && { retryStage: step }),
      error: BRAND_WORK_LOST_ERROR,
    })
  }
  const settled = images.map(failLostImage)
  if (lostImages > 0) writeBrandRow(id, { mood_images: JSON.stringify(settled) })
  // The pictures of a brand that is built anew are the old ones until then.
  const isBoardPlanned = step === 'moodboard_generating' && build?.moodboardPlanned !== false
  if (!isBack && (images.length === 0 || (step && !isBoardPlanned))) {
    setBrandStatus(id, 'error', BRAND_WORK_LOST_ERROR)
  } else {
    // Its tile shows the earlier picture again, and so not that the redo was lost.
    const lostRedo = images.some((image) => image.status === 'processing' && image.earlier)
    const lost = settled.filter((_image, index) => images[index]?.status === 'processing')
    // More pictures have no tiles yet while they are being planned.
    const isFinished = !buildState || buildState.stage === 'complete'
    const lostPlan = isFinished && status === 'generating' && lostImages === 0
    settleBrand(id, {
      error: isBack || lostRedo || lostPlan ? BRAND_WORK_LOST_ERROR : null,
      order: lostRedo ? redoOrder(lost) : null,
    })
  }
  return lostImages
}

/** As after any other failure, the user goes on with what there is to choose from, and pays for no more of it. */
function interruptedStage({ stage, paletteProposals, logoCandidates }: BrandBuildState): BrandBuildStage {
  if (stage === 'identity_generating' && paletteProposals.length > 0) return 'palette_review'
  const hasLogo = logoCandidates.some((logo) => logo.status === 'completed')
  return stage === 'logo_review' || (stage === 'logos_generating' && hasLogo) ? 'logo_review' : 'error'
}

/** A build that failed before it had any palette. */
function hasComeToNothing({ stage, retryStage, paletteProposals }: BrandBuildState): boolean {
  return stage === 'error' && retryStage === 'identity_generating' && paletteProposals.length === 0
}

function withLostLogos(state: BrandBuildState): BrandBuildState {
  const logoCandidates = state.logoCandidates.map((logo) =>
    logo.status === 'processing'
      ? { ...logo, status: 'failed' as const, error: BRAND_WORK_LOST_ERROR }
      : logo,
  )
  return { ...state, logoCandidates, updatedAt: Date.now() }
}

function failLostImage(image: MoodImage): MoodImage {
  return image.status === 'processing' ? failedPicture(image, BRAND_WORK_LOST_ERROR) : image
}
