/*
 * Turns the model's parsed JSON for a refinement into checked brand changes, a reply and the
 * labels that tell the owner what has changed. sanitizeRefinement settles the answer's action
 * first, then lets the read functions pick their fields from the raw record, drops values equal to
 * the brand's own and derives the labels from what is left. Simple settings that can't be used are
 * passed over, while an unusable palette, font list, set of drawing rules or direction text throws
 * and takes the whole answer with it. Nothing is stored here, and the brand passed in has to be
 * the one that the prompt described.
 */
import type { BrandRefinementField } from '#bridge/brand-refinement.ts'
import type { BrandPatch } from '#bridge/brands.ts'
import {
  BRAND_ARCHETYPES_BY_KEY,
  BRAND_AXES,
  type BrandSliders,
  illustrationLevelForImageryStyle,
  IMAGERY_STYLES,
  imageryStyleForIllustrationLevel,
  normalizeIllustrationLevel,
  normalizeSliders,
  TYPOGRAPHY_STYLES,
} from '#shared/brands/brand-archetypes.ts'
import { type BrandColor, type PreferredColor, sanitizeBrandColors } from '#shared/brands/brand-colors.ts'
import {
  IMAGERY_NOTE_MAX_CHARS,
  LOGO_REQUEST_MAX_CHARS,
  normalizeIllustrationSystem,
} from '#shared/brands/brand-fields.ts'
import { normalizeFontSets, selectedSetIndex } from '#shared/brands/brand-fonts.ts'
import { brandMedium, mediumMode } from '#shared/brands/brand-medium.ts'
import {
  BRAND_SUMMARY_MAX_CHARS,
  clipText,
  compactBrandText,
  normalizeCreativePlatform,
} from '#shared/brands/brand-text.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { isFiniteNumber, isRecord, textOrEmpty } from '#shared/records.ts'
import { FONT_OPTIONS, sanitizeFonts } from '../generation/identity.ts'

/** What an instruction may change on a brand, and what the user is told about it. */
const CHANGE_LABELS = {
  sliders: 'personality',
  archetype: 'archetype',
  typographyStyle: 'typography',
  illustrationLevel: 'imagery style',
  imageryStyle: 'imagery style',
  imageryNote: 'imagery style',
  colors: 'colors',
  preferredColors: 'colors',
  fonts: 'fonts',
  brandSummary: 'brand summary',
  description: 'creative direction',
  creativePlatform: 'creative direction',
  avoidList: 'avoid list',
  illustrationSystem: 'illustration rules',
} as const satisfies Partial<Record<keyof BrandPatch, BrandRefinementField>>

type ChangedField = keyof typeof CHANGE_LABELS
/**
 * A missing key leaves the field alone, whereas null is a value to be stored, as when the drawing
 * rules are cleared. A field that gets no label in the table above can't be changed by a
 * refinement.
 */
export type BrandChanges = { [Field in ChangedField]?: Brand[Field] }

export interface BrandRefinement {
  /** To the user, in one or two sentences. */
  reply: string
  /**
   * Holds just the fields whose new value differs from the brand's.
   */
  changes: BrandChanges
  /**
   * Labels without repeats: a new illustrationLevel and the imageryStyle that goes with it are
   * told as one "imagery style". May contain "logo", which has no counterpart in the changes.
   */
  changedFields: BrandRefinementField[]
  /** A new brief would serve the user better than any change. */
  restartSuggested: boolean
  regenerateImages: { suggested: boolean; reason: string }
  /** Pictures are never ordered from here: a redo draws the ideas that the board has. */
  imageRequest: null
  /** What a new logo shall be like, in English. */
  logoRequest: string | null
}

/** All or nothing: a brand that is half refined would contradict itself. */
export function sanitizeRefinement(answer: unknown, brand: Brand): BrandRefinement {
  // A bare number is valid JSON too. It becomes an empty record here, counts as a refinement and
  // then fails in readDirection for want of a description.
  const given = isRecord(answer) ? answer : {}
  const reply = textOrEmpty(given['reply']).trim()
  // A blank request becomes null, which the caller takes as no order for a logo.
  const logoRequest = clipText(textOrEmpty(given['logoRequest']), LOGO_REQUEST_MAX_CHARS) || null
  // Neither action changes a field, so the reply has to carry the explanation and may not be
  // empty. Any other action, a missing one included, is read as a refinement.
  if (given['action'] === 'restart_interview' || given['action'] === 'no_change') {
    if (!reply) throw failure('errors.refine.noReason')
    const restartSuggested = given['action'] === 'restart_interview'
    return {
      reply,
      changes: {},
      changedFields: [],
      restartSuggested,
      regenerateImages: { suggested: false, reason: '' },
      imageRequest: null,
      logoRequest: restartSuggested ? null : logoRequest,
    }
  }
  const changes = realChanges(readChanges(isRecord(given['changes']) ? given['changes'] : {}, brand), brand)
  const changed = Object.keys(changes) as ChangedField[]
  const labels: BrandRefinementField[] = changed.map((field) => CHANGE_LABELS[field])
  // The logo is no field of the changes, so its label is added by hand. refineBrand takes it out
  // again when the drawing fails.
  if (logoRequest) labels.push('logo')
  const { suggested, reason } = isRecord(given['regenerateImages']) ? given['regenerateImages'] : {}
  return {
    reply,
    changes,
    changedFields: [...new Set(labels)],
    restartSuggested: false,
    // The board shows the brand as it was, logo included.
    regenerateImages: {
      suggested: suggested === true || labels.length > 0,
      reason: textOrEmpty(reason).trim(),
    },
    imageRequest: null,
    logoRequest,
  }
}

/**
 * The readers write different keys, so the order of the spreads decides nothing but which failure
 * is thrown first. An empty avoidList is accepted and clears the list, unlike the texts of the
 * direction, which must not be empty.
 */
function readChanges(given: Record<string, unknown>, brand: Brand): BrandChanges {
  return {
    ...readPersonality(given, brand),
    ...readImagery(given, brand),
    ...readPalette(given['colors'], brand),
    ...readFonts(given['fonts'], brand),
    ...readDirection(given),
    ...(typeof given['avoidList'] === 'string' && { avoidList: given['avoidList'].trim() }),
  }
}

/**
 * An unknown archetype or typography style is ignored and the rest of the answer still counts.
 */
function readPersonality(given: Record<string, unknown>, brand: Brand): BrandChanges {
  const { archetype } = given
  const typography = TYPOGRAPHY_STYLES.find(({ value }) => value === given['typographyStyle'])
  const sliders = mergeSliders(brand.sliders, given['sliders'])
  return {
    ...(sliders && { sliders }),
    ...(typeof archetype === 'string' && BRAND_ARCHETYPES_BY_KEY.has(archetype) && { archetype }),
    ...(typography && { typographyStyle: typography.value }),
  }
}

/** The sliders with those moved that the answer moves; null when it moves none. */
export function mergeSliders(current: BrandSliders, given: unknown): BrandSliders | null {
  // An axis without a finite number keeps its current place. If one slider stands at 40 and the
  // answer says 62.6, it moves to 63 and the others stay.
  const moved = BRAND_AXES.flatMap(({ key }) => {
    const value = isRecord(given) ? given[key] : null
    return isFiniteNumber(value) ? [[key, Math.round(value)] as const] : []
  })
  return moved.length > 0 ? normalizeSliders({ ...current, ...Object.fromEntries(moved) }) : null
}

/**
 * Level and style are written as a pair, with the style derived from the level, so an answer that
 * names two that don't match can't store both. A level that the brand already has writes neither.
 */
function readImagery(given: Record<string, unknown>, brand: Brand): BrandChanges {
  const { level: current } = brandMedium(brand)
  const wanted = wantedLevel(given)
  const note = given['imageryNote']
  return {
    ...(wanted !== null &&
      wanted !== current && {
        illustrationLevel: wanted,
        imageryStyle: imageryStyleForIllustrationLevel(wanted),
      }),
    ...(typeof note === 'string' && { imageryNote: clipText(note, IMAGERY_NOTE_MAX_CHARS) }),
    ...readIllustrationSystem(given['illustrationSystem'], wanted, current),
  }
}

/**
 * The number wins over the named style; null means that the answer wishes for no medium.
 */
function wantedLevel({ illustrationLevel, imageryStyle }: Record<string, unknown>): number | null {
  if (isFiniteNumber(illustrationLevel)) return normalizeIllustrationLevel(illustrationLevel)
  const style = IMAGERY_STYLES.find(({ value }) => value === imageryStyle)
  return style ? illustrationLevelForImageryStyle(style.value) : null
}

/** A brand that only photographs has no rules for drawing, whatever the answer says about them. */
function readIllustrationSystem(given: unknown, wanted: number | null, current: number): BrandChanges {
  if (given === undefined && wanted === null) return {}
  // Has to come before the next check: a move to photography clears the rules even when the answer
  // doesn't mention them. The ?? matters as well, because a wanted level of 0 must not fall back
  // to the current one.
  if (given === null || mediumMode(wanted ?? current) === 'photographic') return { illustrationSystem: null }
  if (given === undefined) return {}
  const illustrationSystem = normalizeIllustrationSystem(given)
  if (!illustrationSystem) throw failure('errors.refine.illustration')
  return { illustrationSystem }
}

function readPalette(given: unknown, brand: Brand): BrandChanges {
  if (given == null) return {}
  const colors = sanitizeBrandColors(given)
  // One lost swatch spoils the palette: if five come in and four survive the sanitizing, the
  // refinement fails instead of storing a shorter palette.
  if (!Array.isArray(given) || colors.length === 0 || colors.length < given.length) {
    throw failure('errors.refine.palette')
  }
  return { colors, preferredColors: carryWishes(brand, colors) }
}

/** The user's wishes follow their colours into the new palette. */
function carryWishes({ preferredColors, colors }: Brand, palette: readonly BrandColor[]): PreferredColor[] {
  // A wish whose hex is still in the palette stays. Otherwise it takes the hex of its old colour's
  // successor, and without one it is dropped.
  return preferredColors.flatMap((wish) => {
    const same = ({ hex }: BrandColor) => hex.toLowerCase() === wish.hex.toLowerCase()
    const color = palette.find(same) ?? successor(colors?.find(same), colors ?? [], palette)
    return color ? [{ ...wish, hex: color.hex }] : []
  })
}

/** The colour with the role that the old one had; of several additional ones that in the same place. */
function successor(
  old: BrandColor | undefined,
  colors: readonly BrandColor[],
  palette: readonly BrandColor[],
): BrandColor | undefined {
  if (!old) return undefined
  const peers = colors.filter(({ role }) => role === old.role)
  // If the old colour was the second of three additional ones, this gives the second additional
  // one of the new palette, or undefined when there is just one. indexOf compares by identity, so
  // old must come from the same colors array.
  return palette.filter(({ role }) => role === old.role)[peers.indexOf(old)]
}

function readFonts(given: unknown, brand: Brand): BrandChanges {
  if (given == null) return {}
  const chosen = selectedSetIndex(brand.fonts)
  const options = sanitizeFonts(given)
  if (options.length !== FONT_OPTIONS) throw failure('errors.refine.fonts')
  // The choice stays with the place, not with the family: if the second set was selected, the
  // second new one is.
  return { fonts: normalizeFontSets(options.map((set, index) => ({ ...set, selected: index === chosen }))) }
}

/** What every refinement writes anew. */
function readDirection(given: Record<string, unknown>): BrandChanges {
  const description = compactBrandText(textOrEmpty(given['description']))
  if (!description) throw failure('errors.refine.direction')
  const creativePlatform = normalizeCreativePlatform(given['creativePlatform'])
  if (!creativePlatform) throw failure('errors.refine.platform')
  const brandSummary = compactBrandText(textOrEmpty(given['brandSummary']), BRAND_SUMMARY_MAX_CHARS)
  if (!brandSummary) throw failure('errors.refine.summary')
  return { description, creativePlatform, brandSummary }
}

/** Models like to return what they were given. */
function realChanges(changes: BrandChanges, brand: Brand): BrandChanges {
  const entries = Object.entries(changes) as [ChangedField, unknown][]
  // Compared as JSON, since the readers build new objects that would never be equal by reference.
  // The order of keys and entries counts too.
  return Object.fromEntries(
    entries.filter(([field, value]) => JSON.stringify(value) !== JSON.stringify(brand[field])),
  )
}
