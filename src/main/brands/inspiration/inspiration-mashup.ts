import { workErrorMessage } from '#main/core/channel-errors.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { earlierPicturesFinished } from '#main/generation/paid-pictures/take-up.ts'
import { defineSheetUse, drawStyleSheetFor } from '#main/styles/style-sheet-image.ts'
import { INSPIRATION_TEXT_MAX_CHARS } from '#shared/brands/brand-fields.ts'
import {
  acceptedInspiration,
  type Brand,
  type BrandInspiration,
  inspirationMashup,
  inspirationReadings,
  liveInspiration,
  sameInspirationSources,
} from '#shared/brands/brands.ts'
import { failure, isFailure } from '#shared/failures.ts'
import { textStart } from '#shared/records.ts'
import { getBrand } from '../brand-store.ts'
import { mashupPrompt } from './inspiration-prompts.ts'
import {
  changeInspiration,
  INSPIRATION_TASK_KEY,
  presentInspirationImages,
  setLiveInspiration,
} from './inspiration-record.ts'

/** The user takes the style that was read, in words of their own. A sheet of it is drawn unless there is one. */
export function acceptInspiration(id: string, text: string): Brand | null {
  const brand = getBrand(id)
  if (!brand) return null
  const reading = liveInspiration(brand)
  if (reading?.status !== 'review' && reading?.status !== 'accepted') {
    throw failure('errors.inspiration.analyse')
  }
  const accepted = textStart(onOneLine(text), INSPIRATION_TEXT_MAX_CHARS)
  if (!accepted) throw failure('errors.inspiration.describe')
  const inspiration: BrandInspiration = { ...reading, status: 'accepted', text: accepted, error: null }
  const isDrawn = inspirationMashup({ ...brand, inspiration }) !== null
  setLiveInspiration(brand, {
    ...inspiration,
    mashupStatus: isDrawn ? 'done' : reading.sheet ? 'generating' : 'idle',
  })
  void settleInspirationMashup(id)
  return getBrand(id)
}

function onOneLine(text: string): string {
  return text.replaceAll(/[\s\p{Cc}]+/gu, ' ').trim()
}

/** What a sheet was ordered for. */
interface Wanted {
  brandId: string
  sourceFileNames: string[]
  text: string
}

/** The drawings under way: for each style of a brand one, however often it is asked for. */
const drawings = new Map<string, Promise<void>>()

/**
 * Waits until the sheet of the accepted style is drawn, or has failed. One that the last exit cut short is begun again.
 * Never fails: a brand can be built without it.
 */
export async function settleInspirationMashup(id: string): Promise<void> {
  const brand = getBrand(id)
  const inspiration = brand && acceptedInspiration(brand)
  if (!inspiration) return
  const { sourceFileNames, text, mashupStatus, error } = inspiration
  const wanted: Wanted = { brandId: id, sourceFileNames, text }
  if (mashupStatus === 'error' && isFailure(error, 'brands.errors.interrupted')) {
    settleMashup(wanted, { mashupStatus: 'generating', error: null })
  } else if (mashupStatus !== 'generating') return
  const key = JSON.stringify(wanted)
  let drawing = drawings.get(key)
  if (!drawing) {
    drawing = drawMashup(brand, inspiration, wanted).finally(() => drawings.delete(key))
    drawings.set(key, drawing)
  }
  await drawing
}

const mashup = defineSheetUse<Wanted>('brand-inspiration', ({ fileName }, wanted) =>
  settleMashup(wanted, {
    mashupFileName: fileName,
    mashupText: wanted.text,
    mashupStatus: 'done',
    error: null,
  }),
)

async function drawMashup(brand: Brand, inspiration: BrandInspiration, wanted: Wanted): Promise<void> {
  try {
    // What the start is bringing back was paid for already.
    await earlierPicturesFinished(mashup)
    const readings = inspirationReadings(getBrand(brand.id)?.inspiration ?? null)
    const current = readings.find((reading) => isWanted(wanted, reading))
    if (current?.mashupStatus !== 'generating') return
    const { sheet } = inspiration
    if (!sheet) throw failure('errors.style.sheet')
    await drawStyleSheetFor(mashup, wanted, {
      prompt: mashupPrompt({ ...inspiration, sheet }),
      sourceFileNames: await presentInspirationImages(brand),
      title: brand.name ? `Brand inspiration: ${brand.name}` : 'Brand inspiration',
      taskKey: INSPIRATION_TASK_KEY,
      namePrefix: 'brand-inspiration',
      telemetry: { source: 'style_sheet', features: 'brand,refs' },
      internal: true,
    })
  } catch (error) {
    const message = workErrorMessage(error, 'Could not draw the style.', 'brand-inspiration')
    console.error('[brand-inspiration] mashup', brand.id, message)
    await patientTransaction(() => settleMashup(wanted, { mashupStatus: 'error', error: message }))
  }
}

function settleMashup(wanted: Wanted, changes: Partial<BrandInspiration>): void {
  changeInspiration(wanted.brandId, (current) => isWanted(wanted, current), changes)
}

/** A sheet for another text, or for other images, is of no use any more. */
function isWanted({ sourceFileNames, text }: Wanted, current: BrandInspiration): boolean {
  return (
    current.status === 'accepted' &&
    current.text === text &&
    sameInspirationSources(current.sourceFileNames, sourceFileNames)
  )
}
