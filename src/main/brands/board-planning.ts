import { mediaFileExists } from '#main/media/media-folder.ts'
import { coverageFor } from '#shared/brands/board/board-batches.ts'
import { composeBoardPlan } from '#shared/brands/board/board-plan.ts'
import {
  CUSTOM_SLOT_MAX,
  MORE_PRODUCT_SLOTS_MAX,
  PRODUCT_SLOTS_MAX,
} from '#shared/brands/brand-departments.ts'
import { brandMedium } from '#shared/brands/brand-medium.ts'
import type { BoardPlan, BoardRequest, BrandClassification, PlanFacts } from '#shared/brands/brand-plan.ts'
import type { Brand, ProductShot } from '#shared/brands/brands.ts'
import { peekBrandProductShots, takeBrandProductShots } from './brand-board.ts'
import { briefKey, classifyBrand, mapRequest } from './brand-classification.ts'
import { getBrand, requireBrand } from './brand-store.ts'
import { setBrandBoardPlan } from './brand-writers.ts'
import { ensureBrandProductAnalyses } from './product-shots.ts'

export interface PlanOptions {
  /** Only looks: writes nothing to the brand and leaves its photos where they were. */
  peek?: boolean
  /** What the user wishes for, for the purpose `request`. */
  request?: string | null
}

export interface PlanOutcome {
  plan: BoardPlan
  /** The photos that the plan uses, for a wish all there are; a slot's `product` counts them from 1. */
  shots: ProductShot[]
  facts: PlanFacts
}

/** A plan for a whole board is stored by the caller. */
export async function planBoard(
  brandId: string,
  purpose: BoardPlan['purpose'],
  slotCount: number,
  options: PlanOptions = {},
): Promise<PlanOutcome> {
  await ensureBrandProductAnalyses(brandId)
  return planInTurn(brandId, () => planInOrder(brandId, purpose, slotCount, options))
}

const planQueues = new Map<string, Promise<unknown>>()

/** Runs the tasks of one brand one after the other. One that fails doesn't hold up the next. */
export async function planInTurn<T>(brandId: string, task: () => Promise<T>): Promise<T> {
  const outcome = (planQueues.get(brandId) ?? Promise.resolve()).then(task)
  const tail = Promise.allSettled([outcome]).finally(() => {
    if (planQueues.get(brandId) === tail) planQueues.delete(brandId)
  })
  planQueues.set(brandId, tail)
  return outcome
}

const PRODUCTS_READ: Record<BoardPlan['purpose'], number> = {
  build: PRODUCT_SLOTS_MAX,
  more: MORE_PRODUCT_SLOTS_MAX,
  request: CUSTOM_SLOT_MAX,
}

async function planInOrder(
  brandId: string,
  purpose: BoardPlan['purpose'],
  slotCount: number,
  { peek = false, request: wish = null }: PlanOptions,
): Promise<PlanOutcome> {
  const brand = requireBrand(brandId)
  const upcoming = peekBrandProductShots(brandId, brand.productShots.length)
  const present = await inLibrary(upcoming)
  const photos = present.slice(0, PRODUCTS_READ[purpose])
  const reading = await readBrand(brand, purpose, photos, peek)
  const mapped = purpose === 'request' && wish ? await readRequest(brand, wish) : null

  const facts: PlanFacts = {
    medium: planMedium(brand),
    hasLogo: await mediaFileExists(brand.logoFileName),
    products: photos.map(({ fileName }) => ({ fileName })),
    ownPatterns: brand.patternMode !== null,
  }
  const plan = composeBoardPlan(
    facts,
    reading.classification,
    purpose,
    mapped?.count ? Math.min(CUSTOM_SLOT_MAX, mapped.count) : slotCount,
    purpose === 'more' ? coverageFor(brand.moodImages) : null,
    mapped?.request,
  )
  const used = Math.max(0, ...plan.slots.map(({ product }) => product))
  const taken = photos.slice(0, used)
  if (!peek) takeBrandProductShots(brandId, upcoming.findLastIndex((shot) => taken.includes(shot)) + 1)
  // A wish may be about any product. Which one, the desks read out of it.
  const shots = purpose === 'request' ? present : taken
  const patternObjects = reading.classification?.patternObjects ?? []
  return {
    plan: {
      ...plan,
      decidedAt: Date.now(),
      decision: [reading.decision, mapped?.decision].filter(Boolean).join('\n\n'),
      briefKey: briefKey(brand),
      ...(purpose === 'build' && patternObjects.length > 0 && { patternObjects }),
    },
    shots,
    facts: { ...facts, products: shots.map(({ fileName }) => ({ fileName })) },
  }
}

/** A picture of a product whose photo was deleted could only fail. */
async function inLibrary(shots: readonly ProductShot[]): Promise<ProductShot[]> {
  const present = await Promise.all(shots.map(({ fileName }) => mediaFileExists(fileName)))
  return shots.filter((_shot, index) => present[index])
}

interface BrandReading {
  classification: BrandClassification | null
  decision: string
}

/** A whole board is always planned from a new reading; later batches use it again while the brief is the same. */
async function readBrand(
  brand: Brand,
  purpose: BoardPlan['purpose'],
  photos: readonly ProductShot[],
  peek: boolean,
): Promise<BrandReading> {
  const key = briefKey(brand)
  const stored = brand.boardPlan?.briefKey === key ? brand.boardPlan.classification : null
  if (purpose !== 'build' && stored) {
    return { classification: stored, decision: 'Classification reused from the last build plan.' }
  }
  const hasPatterns = (brand.patternSelection ?? []).length > 0
  const reading = await classifyBrand(brand, photos, { patternObjects: purpose === 'build' && hasPatterns })
  // Another plan may have been stored while the model was thinking: only the reading is new.
  const plan = purpose === 'build' || peek ? null : getBrand(brand.id)?.boardPlan
  if (plan && reading.classification) setBrandBoardPlan(brand.id, { ...plan, ...reading, briefKey: key })
  return reading
}

/** A wish that the model couldn't read still steers the pictures by its text. */
async function readRequest(
  brand: Brand,
  text: string,
): Promise<{ request: BoardRequest; count: number | null; decision: string }> {
  const mapped = await mapRequest(brand, text)
  if (mapped) return { ...mapped, decision: `Request:\n${mapped.decision}` }
  return {
    request: { text, scores: {}, wantsLogo: false },
    count: null,
    decision: 'Request mapping failed.',
  }
}

export function planMedium(brand: Brand): PlanFacts['medium'] {
  return brandMedium(brand).mode
}
