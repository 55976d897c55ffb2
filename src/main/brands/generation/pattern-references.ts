import sharp from 'sharp'
import { mediaFileExists, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import type { PatternObject } from '#shared/brands/patterns/pattern-objects.ts'
import {
  type BrandPattern,
  PATTERN_GENERATOR_VERSION,
  PATTERN_MM_PER_UNIT,
} from '#shared/brands/patterns/pattern-recipes.ts'
import { patternSvg } from '#shared/brands/patterns/pattern-tile.ts'
import { PICTURE_KINDS } from '#shared/media/picture-kinds.ts'

export const PATTERN_REFERENCE_PREFIX = PICTURE_KINDS.patternReference.prefix
const REFERENCE_EDGE = 1600

/** The file with the pattern at its real scale on the object's surface. It is drawn once. */
export async function patternReferenceFile(pattern: BrandPattern, object: PatternObject): Promise<string> {
  const name = `${PATTERN_REFERENCE_PREFIX}v${PATTERN_GENERATOR_VERSION}-${pattern.id.slice(0, 8)}-${object.id}.png`
  if (await mediaFileExists(name)) return name
  const width = object.surface.w / PATTERN_MM_PER_UNIT
  const height = object.surface.h / PATTERN_MM_PER_UNIT
  const svg = patternSvg(pattern.recipe, width, height, REFERENCE_EDGE / Math.max(width, height), 'ref')
  // The last row of pixels may be covered only in part.
  const image = sharp(Buffer.from(svg)).flatten({ background: pattern.recipe.background })
  const written = await writeGeneratedMediaFile(name, await image.png().toBuffer(), { overwrite: true })
  if (!written.ok) throw new Error(written.error)
  return written.fileName
}
