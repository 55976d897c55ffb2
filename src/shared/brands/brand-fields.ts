/*
 * Turns untyped input about a brand into values of a known shape: file names, ages, styles, notes,
 * illustration rules, logo variants and fonts. The readers take `unknown` and answer unusable
 * input with a default, an empty value or null, so callers need no checks of their own beforehand.
 * Text is trimmed first and measured against its limit afterwards. Fonts take the longest path:
 * each set goes through `readFontSet`, both of its faces through `readTypeface`, and the surviving
 * list through `normalizeFontSets`, which settles the selection.
 */
import {
  IMAGERY_STYLES,
  type ImageryStyle,
  TYPOGRAPHY_STYLES,
  type TypographyStyle,
} from './brand-archetypes.ts'
import {
  type FontFace,
  type FontSet,
  fontSource,
  normalizeFontSets,
  type StoredFontSet,
} from './brand-fonts.ts'
import { clipText } from './brand-text.ts'
import { isRecord, textStart, trimmedText } from '../records.ts'

/** Most palette proposals, and most rounds of logos, in one guided build. */
export const GUIDED_ROUND_LIMIT = 4
export const LOGO_REQUEST_MAX_CHARS = 6000
export const LOGO_REQUEST_TARGET_CHARS = 600
export const IMAGERY_NOTE_MAX_CHARS = 3000
export const ILLUSTRATION_FIELD_MAX_CHARS = 5000
export const MAX_COLORED_LOGO_VARIANTS = 6
export const MAX_LOGO_VARIANT_NAME = 40
export const INSPIRATION_TEXT_MAX_CHARS = 400
/** Of reference images, and of product photos. */
export const BRAND_FILES_MAX = 10
/**
 * Counts readable sets only, because the list is cut after the unreadable ones are dropped.
 */
const FONT_SETS_MAX = 12
const FONT_FAMILY_MAX_CHARS = 80

export function normalizeReferenceNames(value: unknown): string[] {
  const names = (Array.isArray(value) ? value : []).map(trimmedText).filter((name) => name !== null)
  // Duplicates go before the cut, so they take no places: twelve names with two repeats still give
  // ten. The first occurrence sets the order.
  return [...new Set(names)].slice(0, BRAND_FILES_MAX)
}

/** Youngest and oldest customer in whole years; 65 means 65 and older. */
export type AgeRange = [youngest: number, oldest: number]

/**
 * `isDefaultAgeRange` compares with these numbers, so a range of 15 to 50 chosen on purpose counts
 * as untouched. After a change here, ranges stored with the old numbers would read as a real
 * choice.
 */
const DEFAULT_AGES: AgeRange = [15, 50]

export function normalizeAgeRange(value: unknown): AgeRange {
  // A copy, because the tuple is mutable and a caller's change would otherwise shift the default
  // for everybody.
  if (!Array.isArray(value) || value.length < 2) return [...DEFAULT_AGES]
  const youngest = readAge(value[0], DEFAULT_AGES[0])
  const oldest = readAge(value[1], DEFAULT_AGES[1])
  // Each end falls back separately, which can put them in the wrong order: `[70, undefined]` reads
  // as 65 and 50 and is returned as `[50, 65]`.
  return youngest > oldest ? [oldest, youngest] : [youngest, oldest]
}

/** Nobody has moved the slider: it says nothing about the customers. */
export function isDefaultAgeRange([youngest, oldest]: AgeRange): boolean {
  return youngest === DEFAULT_AGES[0] && oldest === DEFAULT_AGES[1]
}

function readAge(value: unknown, fallback: number): number {
  const age = Math.round(Number(value))
  // The fallback is only for what is no finite number, such as `undefined` or a word. Numbers out
  // of range are clamped instead: 80 becomes 65 and -3 becomes 0. `Number(null)` is 0, so null
  // gives 0 and not the fallback.
  return Math.min(65, Math.max(0, Number.isFinite(age) ? age : fallback))
}

export function ageRangeText([youngest, oldest]: AgeRange, between = '–'): string {
  // `[25, 65]` reads as `25–65+`, since the top of the scale stands for everybody older too.
  return `${youngest}${between}${oldest >= 65 ? '65+' : oldest}`
}

export function normalizeTypography(value: unknown, fallback: TypographyStyle = 'modern'): TypographyStyle {
  // Returns the value from the list and not the input, which gives the narrow type without a cast.
  // The match is exact apart from surrounding space.
  return TYPOGRAPHY_STYLES.find((style) => style.value === trimmedText(value))?.value ?? fallback
}

export function normalizeImageryStyle(value: unknown, fallback: ImageryStyle = 'photographic'): ImageryStyle {
  return IMAGERY_STYLES.find((style) => style.value === trimmedText(value))?.value ?? fallback
}

export function normalizeImageryNote(value: unknown): string {
  return clipText(trimmedText(value) ?? '', IMAGERY_NOTE_MAX_CHARS)
}

/** The rules of a brand's drawn imagery. */
export interface IllustrationSystem {
  formLogic: string
  lineLogic: string
  colorLogic: string
  textureLogic: string
  spatialLogic: string
  recurringAssets: string
  photoRelationship: string
}

/** Null unless every rule is there: half a system would be drawn differently each time. */
export function normalizeIllustrationSystem(value: unknown): IllustrationSystem | null {
  if (!isRecord(value)) return null
  // A missing or non-text rule becomes empty here, which the check at the end turns into null for
  // the whole system.
  const field = (name: keyof IllustrationSystem) =>
    clipText(trimmedText(value[name]) ?? '', ILLUSTRATION_FIELD_MAX_CHARS)
  const system: IllustrationSystem = {
    formLogic: field('formLogic'),
    lineLogic: field('lineLogic'),
    colorLogic: field('colorLogic'),
    textureLogic: field('textureLogic'),
    spatialLogic: field('spatialLogic'),
    recurringAssets: field('recurringAssets'),
    photoRelationship: field('photoRelationship'),
  }
  return Object.values(system).every(Boolean) ? system : null
}

/** Logo files beside the main one; each key is there only when it has a value. */
export interface BrandLogoVariants {
  negative?: string
  mono?: string
  colored?: string[]
  /** The user's label of a coloured file. */
  names?: Record<string, string>
}

/**
 * Rebuilds the object from the known keys alone, so anything else in the input falls away. An
 * unusable file is left out without affecting the others.
 */
export function sanitizeBrandLogoVariants(value: unknown): BrandLogoVariants {
  const given = isRecord(value) ? value : {}
  const negative = readVariantFile(given['negative'])
  const mono = readVariantFile(given['mono'])
  const listed = Array.isArray(given['colored']) ? given['colored'].map(readVariantFile) : []
  // Labels are looked up for these files only, so the label of a duplicate or of a file beyond the
  // limit disappears with it. The keys of `names` must equal the trimmed file names.
  const files = [...new Set(listed.filter((file) => file !== null))].slice(0, MAX_COLORED_LOGO_VARIANTS)
  const labels = isRecord(given['names']) ? given['names'] : {}
  const names = files
    .map((file) => [file, readVariantName(Object.hasOwn(labels, file) ? labels[file] : null)] as const)
    .filter(([, name]) => name !== '')
  return {
    ...(negative && { negative }),
    ...(mono && { mono }),
    ...(files.length > 0 && { colored: files }),
    ...(names.length > 0 && { names: Object.fromEntries(names) }),
  }
}

/**
 * Lists the negative file, the mono file and then the coloured ones in their order. A file that is
 * used in two roles appears twice.
 */
export function logoVariantFiles(variants: BrandLogoVariants | null | undefined): string[] {
  const { negative, mono, colored = [] } = variants ?? {}
  return [negative, mono, ...colored].filter((file): file is string => Boolean(file))
}

export function isVariantFile(value: unknown): value is string {
  // The name must be bare: a slash or an inner space fails, `Logo-2.SVG` passes. Space around it
  // is tolerated here but stays in the value, so `readVariantFile` trims it.
  return typeof value === 'string' && /^[\w.-]+\.svg$/i.test(value.trim())
}

function readVariantFile(value: unknown): string | null {
  return isVariantFile(value) ? value.trim() : null
}

function readVariantName(value: unknown): string {
  // Runs of white space shrink to one space before the cut, so they don't use up the limit.
  return textStart((trimmedText(value) ?? '').replaceAll(/\s+/g, ' '), MAX_LOGO_VARIANT_NAME)
}

/** A family's name ends up in style sheets, so what could end a declaration is refused. */
// eslint-disable-next-line no-control-regex
const UNSAFE_IN_FAMILY = /["\\<>{};\u0000-\u001F]/

export function readTypeface(value: unknown): FontFace | null {
  if (!isRecord(value)) return null
  const family = trimmedText(value['family'])
  // A name that is too long is refused and not clipped, because a shortened name would mean
  // another family.
  if (!family || family.length > FONT_FAMILY_MAX_CHARS || UNSAFE_IN_FAMILY.test(family)) return null
  return {
    family,
    category: trimmedText(value['category']) ?? 'sans-serif',
    source: fontSource(value),
  }
}

/** Font sets from a model, a person or another installation; the markers of older sets are understood. */
export function normalizeFontsForImport(value: unknown): FontSet[] {
  if (!Array.isArray(value)) return []
  const sets = value.map(readFontSet).filter((set) => set !== null)
  // The selection is settled after the cut. If the selected set was the thirteenth, an older
  // heading marker or else the first set decides.
  return normalizeFontSets(sets.slice(0, FONT_SETS_MAX))
}

function readFontSet(value: unknown): StoredFontSet | null {
  const face = readTypeface(value)
  // `readTypeface` has already refused anything but a record; the second check is there for the
  // compiler, which can't see that.
  if (!face || !isRecord(value)) return null
  const body = readTypeface(value['body'])
  const { roles, role } = value
  // Flags count only when they are exactly `true`, so a text like `'true'` selects nothing. Roles
  // and lock are passed on because `normalizeFontSets` reads them when no set is selected. An
  // unreadable body is dropped without losing the set.
  return {
    ...face,
    reason: trimmedText(value['reason']) ?? '',
    ...(body && body.family !== face.family && { body }),
    ...(value['selected'] === true && { selected: true }),
    ...(value['edited'] === true && { edited: true }),
    ...(Array.isArray(roles) && { roles }),
    ...((role === 'heading' || role === 'body') && { role }),
    ...(value['locked'] === true && { locked: true }),
  }
}

/** The pair that the user chose in the brief. */
export function sanitizePreferredFonts(value: unknown): FontSet | null {
  // An unreadable pair leaves the list empty and `set` undefined, hence the check below.
  const [set] = normalizeFontsForImport([value])
  return set ? { ...set, reason: '', selected: true, edited: true } : null
}
