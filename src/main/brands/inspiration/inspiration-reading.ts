/*
 * Has a model read a brand's inspiration images as one style and stores the result for the user to
 * review. The start marks the reading as 'analysing', leaves the work to run in the background and
 * returns the brand. The work sends the images, checks the answer and settles the stored reading,
 * which must still be 'analysing' for the same images. An answer without a description or with an
 * incomplete sheet fails as a whole.
 */
import { patientTransaction } from '#main/core/database/database.ts'
import { createRunningWork } from '#main/core/running-work.ts'
import { parseJsonAnswer } from '#main/spending/models/json-answer.ts'
import { INSPIRATION_TEXT_MAX_CHARS } from '#shared/brands/brand-fields.ts'
import {
  type Brand,
  type BrandInspiration,
  liveInspiration,
  sameInspirationSources,
} from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { isRecord } from '#shared/records.ts'
import { analysisText, clampSentence } from '#shared/styles/analysis-texts.ts'
import { getBrand } from '../brand-store.ts'
import { askConceptModel } from '../generation/concept-call.ts'
import { inspirationSystemPrompt } from './inspiration-prompts.ts'
import {
  changeInspiration,
  INSPIRATION_TASK_KEY,
  presentInspirationImages,
  setLiveInspiration,
} from './inspiration-record.ts'

const MAX_TOKENS = 8_000
const TIMEOUT_MS = 180_000
const IMAGE_MAX_DIMENSION = 1024
const QUADRANT_MAX_CHARS = 900
const MOTIF_MAX_CHARS = 60
const MOTIFS_MAX = 8

/** One for each brand and set of images. */
const readings = createRunningWork('brand-inspiration', 'Could not read the style.')

/**
 * Has the brand's inspiration images read as one style. Answers the brand at once; images that were read before are
 * not read again. Null when there is no such brand.
 */
export function startInspirationAnalysis(id: string, locale: string): Brand | null {
  const brand = getBrand(id)
  if (!brand) return null
  const sourceFileNames = brand.referenceFileNames
  if (sourceFileNames.length === 0) throw failure('errors.inspiration.add')
  const status = liveInspiration(brand)?.status
  // An 'error' goes on and is tried again. So does 'analysing', which may be left over from work
  // that no longer runs; isRunning below tells the two cases apart.
  if (status === 'review' || status === 'accepted') return brand
  // Has to be stored before the work starts, because settleReading writes only to a reading that
  // is 'analysing'.
  setLiveInspiration(brand, {
    sourceFileNames,
    status: 'analysing',
    text: '',
    sheet: null,
    motifs: [],
    mashupFileName: null,
    mashupText: null,
    mashupStatus: 'idle',
    error: null,
    updatedAt: Date.now(),
  })
  // Sorted, so that the same images in another order share one reading: b, a gives the same key as
  // a, b.
  const key = JSON.stringify([id, ...sourceFileNames.toSorted()])
  if (!readings.isRunning(key)) {
    readings.start(
      key,
      async () => {
        const reading = await readImages(brand, locale)
        await patientTransaction(() => settleReading(brand, { ...reading, status: 'review', error: null }))
      },
      (error) => settleReading(brand, { status: 'error', error }),
    )
  }
  return getBrand(id)
}

/** Unless nobody waits for these images any more. */
function settleReading(brand: Brand, changes: Partial<BrandInspiration>): void {
  // This brand is the one from the start, so its file names are those the reading was ordered for,
  // even if the brand shows others by now.
  changeInspiration(
    brand.id,
    ({ status, sourceFileNames }) =>
      status === 'analysing' && sameInspirationSources(sourceFileNames, brand.referenceFileNames),
    changes,
  )
}

type Reading = Pick<BrandInspiration, 'text' | 'sheet' | 'motifs'>

async function readImages(brand: Brand, locale: string): Promise<Reading> {
  const fileNames = await presentInspirationImages(brand)
  // Counted after images that are gone were left out, so that the numbers in the prompt match the
  // attachments: with three of five left it says 1-3.
  const count = fileNames.length
  const content = await askConceptModel(brand, {
    system: inspirationSystemPrompt(locale),
    user: `Read these ${count} images as one style. Images 1-${count} are attached in order.`,
    attachments: fileNames.map((fileName) => ({
      kind: 'image',
      fileName,
      maxDimension: IMAGE_MAX_DIMENSION,
    })),
    maxTokens: MAX_TOKENS,
    timeoutMs: TIMEOUT_MS,
    logPrompt: `Brand inspiration: ${count} images`,
    taskKey: INSPIRATION_TASK_KEY,
    taskLabel: 'Brand inspiration analysis',
    untitled: 'Brand inspiration',
  })
  return readInspirationAnswer(parseJsonAnswer(content))
}

export function readInspirationAnswer(answer: unknown): Reading {
  // An answer that is no object counts as an empty one and fails below for want of a description.
  const given = isRecord(answer) ? answer : {}
  const text = clampSentence(given['vibe'], INSPIRATION_TEXT_MAX_CHARS)
  if (!text) throw failure('errors.inspiration.noDescription')
  // Motifs may be missing: anything but a list becomes an empty one. Empty entries go before the
  // cut, so ten with two empty ones still give eight.
  const motifs = Array.isArray(given['motifs']) ? given['motifs'] : []
  return {
    text,
    sheet: readSheet(given['sheet']),
    motifs: motifs
      .map((motif) => analysisText(motif, MOTIF_MAX_CHARS))
      .filter(Boolean)
      .slice(0, MOTIFS_MAX),
  }
}

export function readSheet(value: unknown): NonNullable<BrandInspiration['sheet']> {
  const quadrant = (name: string) => analysisText(isRecord(value) && value[name], QUADRANT_MAX_CHARS)
  const sheet = {
    surface: quadrant('surface'),
    lightForm: quadrant('lightForm'),
    specimen: quadrant('specimen'),
    framing: quadrant('framing'),
  }
  // One empty quadrant is enough to refuse the sheet, since mashupPrompt needs a text for all
  // four.
  if (Object.values(sheet).some((text) => !text)) {
    throw failure('errors.style.sheet')
  }
  return sheet
}
