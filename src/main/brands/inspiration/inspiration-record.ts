import {
  type Brand,
  type BrandInspiration,
  inspirationNeedsReview,
  inspirationReadings,
  sameInspirationSources,
} from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { getBrand } from '../brand-store.ts'
import { setBrandInspiration } from '../brand-writers.ts'
import { withPresentReferences } from '../generation/brand-brief.ts'

/** The key of its paid calls in the cost log. */
export const INSPIRATION_TASK_KEY = 'brand_inspiration'

/**
 * Stores the reading of the images that the brand shows now. One of other images waits beside it: the user may take
 * these back, and has paid for their words.
 */
export function setLiveInspiration({ id, inspiration }: Brand, reading: BrandInspiration): void {
  const others = inspirationReadings(inspiration).filter(
    ({ sourceFileNames }) => !sameInspirationSources(sourceFileNames, reading.sourceFileNames),
  )
  const other = others.find(({ status }) => status === 'accepted') ?? others[0]
  const earlier = other && { ...other, earlier: undefined }
  setBrandInspiration(id, { ...reading, earlier, updatedAt: Date.now() })
}

/**
 * Writes what a model has brought. The user may have changed the text meanwhile, or has had two other sets of images
 * read: then it doesn't count any more, and the brand stays as it is.
 */
export function changeInspiration(
  brandId: string,
  stillCounts: (current: BrandInspiration) => boolean,
  changes: Partial<BrandInspiration>,
): void {
  const latest = getBrand(brandId)?.inspiration
  if (!latest) return
  const { earlier } = latest
  const changed = { ...changes, updatedAt: Date.now() }
  if (stillCounts(latest)) setBrandInspiration(brandId, { ...latest, ...changed })
  else if (earlier && stillCounts(earlier)) {
    setBrandInspiration(brandId, { ...latest, earlier: { ...earlier, ...changed } })
  }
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
