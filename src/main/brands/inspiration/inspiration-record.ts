import {
  type Brand,
  type BrandInspiration,
  inspirationNeedsReview,
  liveInspiration,
} from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { getBrand } from '../brand-store.ts'
import { setBrandInspiration } from '../brand-writers.ts'
import { withPresentReferences } from '../generation/brand-brief.ts'

/** The key of its paid calls in the cost log. */
export const INSPIRATION_TASK_KEY = 'brand_inspiration'

/**
 * Writes what a model has brought. The user may have changed the images or the text meanwhile: then it doesn't count
 * any more, and the brand stays as it is.
 */
export function changeInspiration(
  brandId: string,
  stillCounts: (current: BrandInspiration) => boolean,
  changes: Partial<BrandInspiration>,
): void {
  const brand = getBrand(brandId)
  const current = brand && liveInspiration(brand)
  if (!current || !stillCounts(current)) return
  setBrandInspiration(brandId, { ...current, ...changes, updatedAt: Date.now() })
}

/** Nothing is built on a style that the user hasn't seen. */
export function requireAcceptedInspiration(brand: Brand): void {
  if (!inspirationNeedsReview(brand)) return
  throw failure('errors.inspiration.accept')
}

/** The images that can still be sent: some may have left the library since. */
export async function presentInspirationImages(brand: Brand): Promise<string[]> {
  const { referenceFileNames } = await withPresentReferences(brand)
  if (referenceFileNames.length > 0) return referenceFileNames
  throw failure('errors.inspiration.gone')
}
