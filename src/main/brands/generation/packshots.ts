import { mediaFileExists } from '#main/media/media-folder.ts'
import type { Brand, MoodImage } from '#shared/brands.ts'
import { fallbackPatternObjects, patternObject, type PatternObject } from '#shared/pattern-objects.ts'
import { getBrand } from '../brand-store.ts'
import type { PanelJob } from './board-batch.ts'
import { notBuilt } from './not-built.ts'
import { patternReferenceFile } from './pattern-references.ts'

/** Two different objects that shall carry the brand's patterns. */
export const packshotObjects: (
  chosen: readonly string[] | null | undefined,
  world: string | null | undefined,
) => [PatternObject, PatternObject] = notBuilt

/** None when the brand kept no pattern. */
export const buildPatternJobs: (brand: Brand, objects: readonly PatternObject[]) => Promise<PanelJob[]> =
  notBuilt

/** The file with the packshot's pattern, drawn again when it is gone. Null when the brand no longer has the pattern. */
export async function ensurePatternReference(brandId: string, image: MoodImage): Promise<string | null> {
  const { patternReferenceFileName, patternId, objectId } = image
  if (patternReferenceFileName && (await mediaFileExists(patternReferenceFileName))) {
    return patternReferenceFileName
  }
  const brand = getBrand(brandId)
  const pattern = brand?.patterns.find(({ id }) => id === patternId)
  if (!pattern) return null
  const [fallback] = fallbackPatternObjects(brand?.boardPlan?.classification?.world)
  return patternReferenceFile(pattern, patternObject(objectId) ?? fallback)
}
