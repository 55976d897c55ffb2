/*
 * Works out what orders on a brand cost with the models in use at the time of the call. pricesNow
 * gathers the catalogue and the model ids; the other functions take one figure each from its
 * result.
 */
import { getAdminModelById, listAdminModels } from '#main/core/maker/admin-models.ts'
import { type BrandPrices, brandPrices } from '#shared/brands/brand-prices.ts'
import type { Brand, BuildStep } from '#shared/brands/brands.ts'
import { brandPatternShotModelId } from '../generation/brand-image-models.ts'
import { logoModelIds } from '../generation/logo-drawing.ts'
import { brandBatchModelIds } from '../generation/more-images.ts'

/** What orders on the brand cost with the models that would draw them now. */
export function pricesNow({ illustrationLevel }: Pick<Brand, 'illustrationLevel'>): BrandPrices {
  return brandPrices({
    catalogue: listAdminModels(),
    logoModel: getAdminModelById(logoModelIds()[0]),
    batchModelIds: brandBatchModelIds(illustrationLevel),
    patternShotModelId: brandPatternShotModelId(),
  })
}

/** What a step of the build costs, in cents. */
export function buildStepCents(brand: Brand, step: BuildStep): number {
  // A missing price becomes 0 here and in the functions below, so 0 can also mean that no price is
  // known.
  return pricesNow(brand).step(brand, step) ?? 0
}

export function retryCents(brand: Brand): number {
  return pricesNow(brand).retry(brand) ?? 0
}

export function logoCents(brand: Brand): number {
  return pricesNow(brand).logo ?? 0
}

export function packshotCents(brand: Brand): number {
  return pricesNow(brand).patternShots ?? 0
}
