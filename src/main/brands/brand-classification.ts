import { createHash } from 'node:crypto'
import { decide, type DecisionOptions, type DecisionResult } from '#main/spending/models/decisions.ts'
import {
  classificationFromAnswers,
  readPatternObjects,
  requestFromAnswers,
} from '#shared/brands/brand-answers.ts'
import { PRODUCT_SLOTS_MAX } from '#shared/brands/brand-departments.ts'
import type { BoardRequest, BrandClassification } from '#shared/brands/brand-plan.ts'
import { brandPlanQuestions, buildPlanState, requestQuestions } from '#shared/brands/brand-questions.ts'
import type { Brand, ProductShot } from '#shared/brands/brands.ts'
import { peekBrandProductShots } from './brand-board.ts'
import { getBrand } from './brand-store.ts'
import { ensureBrandProductAnalyses } from './product-shots.ts'

/** Stands for everything that a classification is made from: another key means that it is out of date. */
export function briefKey(brand: Brand): string {
  return createHash('sha1')
    .update(JSON.stringify(buildPlanState(brand, []).brand))
    .digest('hex')
}

/** What the decision model makes of the brand, with a readable record. Null when it gave no answer. */
export async function classifyBrand(
  brand: Brand,
  shots: readonly ProductShot[],
  options: { patternObjects?: boolean } = {},
): Promise<{ classification: BrandClassification | null; decision: string }> {
  const products = shots
    .filter((shot, index) => shots.findIndex(({ fileName }) => fileName === shot.fileName) === index)
    .map((shot, index) => ({ ...shot, id: index + 1 }))
  const result = await ask(brand, {
    state: buildPlanState(brand, products),
    questions: brandPlanQuestions(products, options),
    taskLabel: 'Brand board plan',
    prompt: `Brand board plan: ${brand.name || 'untitled'}`,
  })
  if (!result.ok) {
    console.warn(`[brand-plan] ${brand.id}: ${result.error}; using the generic recipe`)
    return { classification: null, decision: record({ error: result.error, raw: result.raw ?? null }) }
  }
  return {
    classification: classificationFromAnswers(result.answers, products),
    decision: record(result.raw),
  }
}

/** Which departments a user's wish asks for; null when the model gave no answer. */
export async function mapRequest(
  brand: Brand,
  text: string,
): Promise<{ request: BoardRequest; count: number | null; decision: string } | null> {
  const result = await ask(brand, {
    state: { ...buildPlanState(brand, []), request: text },
    questions: requestQuestions(),
    taskLabel: 'Brand board request',
    prompt: `Brand board request: ${text}`,
  })
  if (!result.ok) {
    console.warn(`[brand-plan] request mapping failed for ${brand.id}: ${result.error}`)
    return null
  }
  return { ...requestFromAnswers(text, result.answers), decision: record(result.raw) }
}

/** The objects on which customers would most naturally meet the brand's pattern: at most two, or none. */
export async function choosePatternObjects(brand: Brand): Promise<string[]> {
  const { patternObject } = brandPlanQuestions([], { patternObjects: true })
  const result = await ask(brand, {
    state: buildPlanState(brand, []),
    questions: patternObject ? { patternObject } : {},
    taskLabel: 'Brand pattern objects',
    prompt: `Brand pattern objects: ${brand.name || 'untitled'}`,
  })
  if (!result.ok) {
    console.warn(`[brand-plan] pattern objects for ${brand.id}: ${result.error}`)
    return []
  }
  return readPatternObjects(result.answers['patternObject'] ?? {})
}

/** For trying out the questions on a brand: stores nothing. */
export async function classifyBrandForEval(
  brandId: string,
): Promise<{ classification: BrandClassification | null; decision: string } | null> {
  await ensureBrandProductAnalyses(brandId)
  const brand = getBrand(brandId)
  if (!brand) return null
  const count = Math.min(PRODUCT_SLOTS_MAX, brand.productShots.length)
  return classifyBrand(brand, peekBrandProductShots(brandId, count))
}

function ask(
  brand: Brand,
  options: Pick<DecisionOptions, 'state' | 'questions' | 'taskLabel' | 'prompt'>,
): Promise<DecisionResult> {
  return decide({ ...options, source: 'brand', brandIds: [brand.id], forImage: true })
}

function record(value: unknown): string {
  return JSON.stringify(value, null, 2)
}
