/*
 * Edits a brand's list of font sets and derives from a set what loading and styling need. Both
 * editing functions normalize the stored list, return a new one and build changed sets with
 * `fontSetFromFaces`.
 */
import {
  fontSource,
  normalizeFontSets,
  setBody,
  setHeading,
  type FontFace,
  type FontSet,
  type StoredFontSet,
} from '#shared/brands/brand-fonts.ts'

export type FontRole = 'heading' | 'body'

export function selectFontSet(stored: readonly StoredFontSet[], index: number): FontSet[] {
  const sets = normalizeFontSets(stored)
  // An index without a set leaves the selection as it was.
  if (!sets[index]) return sets
  return sets.map((set, position) =>
    fontSetFromFaces(set, setHeading(set), setBody(set), position === index, set.edited),
  )
}

/** A set that had one face for both keeps the old one for the body when its heading changes. */
export function replaceFontFace(
  stored: readonly StoredFontSet[],
  index: number,
  role: FontRole,
  face: FontFace,
): FontSet[] {
  const sets = normalizeFontSets(stored)
  const set = sets[index]
  if (!set) return sets
  const heading = role === 'heading' ? face : setHeading(set)
  const body = role === 'body' ? face : setBody(set)
  // The changed set counts as edited from now on and stays selected if it was.
  return sets.with(index, fontSetFromFaces(set, heading, body, set.selected, true))
}

export function fontSetFromFaces(
  set: FontSet,
  heading: FontFace,
  body: FontFace,
  selected: boolean | undefined,
  edited: boolean | undefined = set.edited,
): FontSet {
  // A body of the same family is left out, and so are flags that are not true. `setBody` has to
  // cope with the missing body.
  return {
    ...completeFace(heading),
    reason: set.reason,
    ...(body.family !== heading.family && { body: completeFace(body) }),
    ...(selected && { selected: true }),
    ...(edited && { edited: true }),
  }
}

export function isSingleFamilySet(set: FontSet): boolean {
  return setBody(set).family === set.family
}

/** What has to be loaded for the set; local faces are there already. */
export function webFontFamilies(set: FontSet | null | undefined): string[] {
  if (!set) return []
  const faces = [setHeading(set), setBody(set)].filter((face) => face.source === 'google')
  return [...new Set(faces.map((face) => face.family))]
}

/** For `font-family`, with a fallback of the same kind. */
export function fontStack(family: string | null | undefined, category: string | null | undefined): string {
  return family ? `'${family}', ${genericFamily(category?.toLowerCase() ?? '')}` : 'inherit'
}

function genericFamily(category: string): string {
  // "sans-serif" contains "serif" as well, so it is ruled out here and falls through to the last
  // line, as does an empty category.
  if (category.includes('serif') && !category.includes('sans')) return 'serif'
  if (category.includes('mono')) return 'monospace'
  return category.includes('hand') || category.includes('cursive') ? 'cursive' : 'sans-serif'
}

function completeFace({ family, category, source }: FontFace): FontFace {
  return { family, category: category || 'sans-serif', source: fontSource({ source }) }
}
