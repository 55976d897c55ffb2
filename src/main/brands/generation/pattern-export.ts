/*
 * Writes one repeat of a brand pattern, as SVG or PNG, to a path that the user picks. Recipe and
 * name are settled first, then the path is asked for, and only then is anything drawn. Both
 * formats get their markup from the same repeat function and differ in the size callback they hand
 * it: millimetres for one, pixels for the other.
 */
import sharp from 'sharp'
import type { PatternEdit } from '#bridge/brand-patterns.ts'
import type { IpcResult } from '#bridge/ipc-result.ts'
import { CANCELED } from '#main/core/channel-errors.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { writeFileAtomic } from '#main/media/atomic-write.ts'
import { askForExportPath } from '#main/media/export-path.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { PATTERN_MM_PER_UNIT, type PatternRecipe } from '#shared/brands/patterns/pattern-recipes.ts'
import { patternRepeatSvg } from '#shared/brands/patterns/pattern-repeat.ts'
import { failureSentence } from '#shared/failures.ts'
import type { Unchecked } from '../brand-input.ts'
import { fileStem } from '../file-stem.ts'
import { patternName, readEditedRecipe, requirePattern } from './pattern-versions.ts'

const MM_PER_INCH = 25.4
const EXPORT_DPI = 300
/**
 * Units become millimetres, then inches, then pixels. One millimetre comes to about 11.8 pixels at
 * 300 per inch.
 */
const EXPORT_PX_PER_UNIT = (PATTERN_MM_PER_UNIT / MM_PER_INCH) * EXPORT_DPI
const EXPORT_MAX_EDGE = 6000

type PatternFormat = keyof typeof FORMATS

const FORMATS = { svg: drawForPrint, png: drawPixels }

export function isPatternFormat(format: unknown): format is PatternFormat {
  // Looks at own keys only, so an inherited name such as "toString" doesn't pass as a format.
  return typeof format === 'string' && Object.hasOwn(FORMATS, format)
}

/** Saves one seamless repeat of a pattern where the user wants it. An unsaved edit stays unsaved. */
export async function exportBrandPattern(
  brand: Brand,
  patternId: string,
  format: PatternFormat,
  edit?: Unchecked<PatternEdit>,
): Promise<IpcResult<{ exportedPath: string }>> {
  const pattern = requirePattern(brand, patternId)
  const recipe = edit ? readEditedRecipe(brand, edit.recipe, pattern.recipe.seed) : pattern.recipe
  const name = patternName(edit?.name, pattern.name)
  const exportedPath = await askForExportPath(`${fileStem(brand.name)} ${fileStem(name)}.${format}`, [
    { name: format.toUpperCase(), extensions: [format] },
  ])
  if (!exportedPath) return CANCELED
  try {
    // Drawing happens inside the try as well, so a failed drawing and a failed write reach the
    // user as the same message.
    await writeFileAtomic(exportedPath, await FORMATS[format](recipe))
  } catch (error) {
    console.error('[pattern-export]', error)
    throw new Error(failureSentence('errors.pattern.export'), { cause: error })
  }
  trackTelemetry('export', { kind: `pattern_${format}` })
  return { ok: true, exportedPath }
}

/** In its real size. */
function drawForPrint(recipe: PatternRecipe): string {
  // Going through Number drops trailing zeros: 12.5 is written as "12.5mm", not "12.500mm".
  const millimetres = (units: number) => `${Number((units * PATTERN_MM_PER_UNIT).toFixed(3))}mm`
  const sizeOf = (width: number, height: number) => ({
    width: millimetres(width),
    height: millimetres(height),
  })
  return patternRepeatSvg(recipe, sizeOf, 'pattern', false)
}

/** In its real size as well, as far as its longer side fits. */
function drawPixels(recipe: PatternRecipe): Promise<Buffer> {
  let scale = EXPORT_PX_PER_UNIT
  const sizeOf = (width: number, height: number) => {
    // The repeat function has to call this before the density is worked out, because the scale is
    // handed over through the outer variable.
    scale = Math.min(EXPORT_PX_PER_UNIT, EXPORT_MAX_EDGE / Math.max(width, height))
    const pixels = (units: number) => String(Math.max(1, Math.round(units * scale)))
    return { width: pixels(width), height: pixels(height) }
  }
  const svg = patternRepeatSvg(recipe, sizeOf, 'pattern')
  // Density shrinks along with the scale, which keeps the printed size. A side of 12000 pixels is
  // halved to 6000 and marked 150 instead of 300 per inch: 40 inches either way.
  const density = Math.round((EXPORT_DPI * scale) / EXPORT_PX_PER_UNIT)
  // A turned pattern of small marks can be a longer text than is read otherwise.
  return sharp(Buffer.from(svg), { limitInputPixels: false, unlimited: true })
    .withDensity(density)
    .png()
    .toBuffer()
}
