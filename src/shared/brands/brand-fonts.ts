export type FontSource = 'google' | 'local'

export interface FontFace {
  family: string
  /** The catalogue's category, such as `serif` or `display`. */
  category: string
  source: FontSource
}

/** One choice of typefaces: the heading face, and a body face when that is another family. */
export interface FontSet extends FontFace {
  /** Why the set fits the brand. */
  reason: string
  body?: FontFace
  /** On exactly one set of a list. */
  selected?: true
  /** The user chose or changed the set. */
  edited?: true
}

/** As stored: older sets carry roles or a lock instead of a selection. */
export interface StoredFontSet {
  family: string
  category: string
  source?: string
  reason?: string
  body?: { family: string; category: string; source?: string } | null
  selected?: boolean
  edited?: boolean
  roles?: string[]
  role?: string
  locked?: boolean
}

export function normalizeFontSets(stored: readonly StoredFontSet[] | null | undefined): FontSet[] {
  if (!stored || stored.length === 0) return []
  const chosen =
    stored.find((set) => set.selected) ??
    stored.find((set) => legacyRoles(set).includes('heading')) ??
    stored[0]
  const legacyBody = stored.find(
    (set) => set !== chosen && !set.selected && legacyRoles(set).includes('body'),
  )
  return stored.map((set) => {
    const body = set === chosen && legacyBody ? legacyBody : set.body
    return {
      ...fontFace(set),
      reason: set.reason ?? '',
      ...(body && body.family !== set.family && { body: fontFace(body) }),
      ...(set === chosen && { selected: true as const }),
      ...(set.edited && { edited: true as const }),
    }
  })
}

function legacyRoles(set: StoredFontSet): string[] {
  if (Array.isArray(set.roles)) return set.roles
  if (set.role) return [set.role]
  return set.locked ? ['heading'] : []
}

export function selectedSetIndex(sets: readonly FontSet[] | null | undefined): number {
  if (!sets || sets.length === 0) return -1
  return Math.max(
    0,
    sets.findIndex((set) => set.selected),
  )
}

export function selectedFontSet(sets: readonly FontSet[] | null | undefined): FontSet | null {
  return sets?.[selectedSetIndex(sets)] ?? null
}

export function setHeading(set: FontSet): FontFace {
  return fontFace(set)
}

export function setBody(set: FontSet): FontFace {
  return set.body ?? fontFace(set)
}

export function fontSource(face: { source?: unknown }): FontSource {
  return face.source === 'local' ? 'local' : 'google'
}

function fontFace(face: { family: string; category: string; source?: string }): FontFace {
  return { family: face.family, category: face.category, source: fontSource(face) }
}
