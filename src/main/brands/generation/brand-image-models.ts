import { listAdminModels } from '#main/core/maker/admin-models.ts'
import { readTierModelIds } from '#main/core/maker/model-tiers.ts'
import { type AdminModel, parameterValues, referenceJpegModels } from '#shared/maker/admin-models.ts'
import type { BrandMedium } from '#shared/brands/brand-medium.ts'
import type { MoodImage } from '#shared/brands/brands.ts'
import { aspectForSlot } from '#shared/brands/board/mood-slots.ts'

const BRAND_IMAGE_TIER = 'tier_top_graphics'
/** How many models share the work when the tier names none. */
const BRAND_IMAGE_MODEL_COUNT = 3
/** Shares of the pictures for the best model, the second and the third; any further one has the share 1. */
const BATCH_MIX_BY_RANK = [3, 3, 2]
/** The shapes of the board's cells. */
const PREFERRED_ASPECTS = ['1:1', '3:2', '2:3']

export interface BrandImageModel {
  id: string
  label: string
  aspects: string[] | null
  /** The aspects come from the catalogue. A model without declared ones is asked for any. */
  declared: boolean
}

type ModelPool = [BrandImageModel, ...BrandImageModel[]]

/** Keeps boards possible before the first sync. */
export const FALLBACK_BRAND_IMAGE_MODELS: Readonly<ModelPool> = [
  { id: 'openai/gpt-image-2', label: 'GPT Image 2', aspects: ['1:1'], declared: false },
  { id: 'google/gemini-3.1-flash-image', label: 'Nano Banana 2', aspects: ['1:1'], declared: false },
  { id: 'krea/krea-2-large', label: 'Krea 2 Large', aspects: ['1:1'], declared: false },
]

/** The models that draw a brand's board, best first. There is always one. */
export function brandImageModels(): Readonly<ModelPool> {
  const [best, ...others] = readCatalogue((models) => {
    // Boards send references, such as the logo, and store JPEG.
    const usable = referenceJpegModels(models)
    const named = readTierModelIds(BRAND_IMAGE_TIER).flatMap((id) =>
      usable.filter((model) => model.id === id),
    )
    return named.length > 0 ? named : usable.slice(0, BRAND_IMAGE_MODEL_COUNT)
  })
  return best ? [best, ...others] : FALLBACK_BRAND_IMAGE_MODELS
}

/** Also a model that the user switched off. */
export function adminBrandImageModel(id: string): BrandImageModel | null {
  return readCatalogue((models) => models.filter((model) => model.id === id))[0] ?? null
}

export function enabledBrandImageModel(id: string): BrandImageModel | null {
  return readCatalogue((models) => models.filter((model) => model.id === id && model.isEnabled))[0] ?? null
}

export function brandPatternShotModelId(): string {
  return brandImageModels()[0].id
}

export interface ModelChoice {
  id: string
  label: string
}

export function listBrandImageModels(): ModelChoice[] {
  return brandImageModels().map(toChoice)
}

/** What one picture of the board can be drawn again with. */
export function listBrandRerollModels(): ModelChoice[] {
  return readCatalogue((models) => models.filter((model) => model.isEnabled)).map(toChoice)
}

function toChoice({ id, label }: BrandImageModel): ModelChoice {
  return { id, label }
}

function readCatalogue(choose: (models: AdminModel[]) => AdminModel[]): BrandImageModel[] {
  try {
    return choose(listAdminModels()).map(toBrandImageModel)
  } catch (error) {
    console.warn('[brand-generate] admin models unavailable:', error)
    return []
  }
}

function toBrandImageModel({ id, name, supportedParameters }: AdminModel): BrandImageModel {
  const aspects = parameterValues(supportedParameters, 'aspect_ratio')
  const declared = aspects.length > 0
  return { id, label: name, aspects: declared ? aspects : null, declared }
}

/** One model for each picture of a batch. Photographs may come from several; drawings would show it. */
export function batchModels(mode: BrandMedium['mode'], count: number): BrandImageModel[] {
  if (mode === 'photographic') return pickBatchModels(count)
  const [best] = brandImageModels()
  return Array.from({ length: count }, () => best)
}

/** The better models draw more, in no order that a board would show. */
export function pickBatchModels(count: number): BrandImageModel[] {
  const models = brandImageModels()
  const panels = allocatePanels(models, count)
  return shuffle(models.flatMap((model, rank) => Array.from({ length: panels[rank] ?? 0 }, () => model)))
}

/** How many of the pictures each model draws. What can't be split evenly goes to the largest remainders. */
export function allocatePanels(models: readonly BrandImageModel[], count: number): number[] {
  const weights = models.map((_model, rank) => BATCH_MIX_BY_RANK[rank] ?? 1)
  const total = sum(weights)
  const remainders = weights.map((weight) => (weight * count) % total)
  const favoured = remainders
    .map((remainder, rank) => ({ remainder, rank }))
    .toSorted((a, b) => b.remainder - a.remainder)
    .slice(0, sum(remainders) / total)
  return weights.map((weight, rank) => {
    const extra = favoured.some((model) => model.rank === rank) ? 1 : 0
    return Math.floor((weight * count) / total) + extra
  })
}

function sum(numbers: readonly number[]): number {
  return numbers.reduce((total, number) => total + number, 0)
}

function shuffle<T>(items: readonly T[]): T[] {
  return items
    .map((item) => ({ item, place: Math.random() }))
    .toSorted((a, b) => a.place - b.place)
    .map(({ item }) => item)
}

/** The shapes that all the models can draw. */
export function allowedAspects(models: readonly BrandImageModel[]): string[] {
  const common = PREFERRED_ASPECTS.filter((aspect) => models.every((model) => canDraw(model, aspect)))
  return common.length > 0 ? common : ['1:1']
}

/** The shape of a picture by its place on the board, from 1. */
export function slotAspect(slot: number, allowed: readonly string[]): string {
  const [fallback = '1:1'] = allowed
  return [aspectForSlot(slot), '1:1'].find((aspect) => allowed.includes(aspect)) ?? fallback
}

/** A picture of the board that is still to be drawn, in a shape that its model can draw. */
export interface PanelJob extends MoodImage {
  aspect: string
}

/** What the record of a picture says while the model draws it. */
export function drawnBy(model: BrandImageModel, wantedAspect: string) {
  return {
    model: model.id,
    modelLabel: model.label,
    aspect: resolveAspect(wantedAspect, model),
    status: 'processing',
    fileName: null,
    error: null,
  } as const
}

export function resolveAspect(wanted: string, model: BrandImageModel): string {
  const { aspects } = model
  if (!aspects || canDraw(model, wanted)) return wanted
  return aspects.find((aspect) => PREFERRED_ASPECTS.includes(aspect)) ?? aspects[0] ?? wanted
}

export function canDraw({ aspects, declared }: BrandImageModel, aspect: string): boolean {
  return !declared || !aspects || aspects.includes(aspect)
}
