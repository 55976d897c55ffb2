import { getDatabase, inTransaction, statement } from '#main/core/database/database.ts'
import { earlierPicturesFinished } from '#main/generation/paid-pictures/take-up.ts'
import { BRAND_WORK_LOST_ERROR, type BrandInspiration, type BrandStatus } from '#shared/brands/brands.ts'
import { parseRecordOrNull } from '#shared/records.ts'
import { giveBackBoard, giveBackBrand, isBuiltAnew } from './before-build.ts'
import { parseMoodImages, readBuildState, writeBrandRow } from './brand-columns.ts'
import { settleBrand } from './brand-status.ts'
import { setBrandBuildState, setBrandInspiration } from './brand-writers.ts'
import { isBrandGenerationActive } from './generation/brand-tasks.ts'
import { boardPicture } from './generation/image-panel.ts'
import { type InterruptedBrand, interruptedOutcome } from './interrupted-outcome.ts'

interface StoredWork extends InterruptedBrand {
  id: string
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
      board: parseMoodImages(row['mood_images']),
      build: readBuildState(row['build_state']),
      isBack: back.has(String(row['id'])),
    }))
}

/** The number of pictures that were lost; null when nothing ran on the brand. */
function settleInterruptedWork({ id, ...brand }: StoredWork): number | null {
  const { build, board, lostImages, ended } = interruptedOutcome(brand)
  if (build !== brand.build) setBrandBuildState(id, build)
  if (lostImages > 0) writeBrandRow(id, { mood_images: JSON.stringify(board) })
  if (!ended) return null
  settleBrand(id, ended)
  return lostImages
}
