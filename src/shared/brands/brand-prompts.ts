/*
 * Puts a brand into words for models, in two forms. `buildBrandFacts` writes labelled lines for
 * language models, and `buildBrandStyleLayer` writes a length-limited art direction for image
 * prompts. Both draw on the same small functions for palette, imagery, typography and illustration
 * rules, which return an empty text where the brand has nothing to say, and both drop such lines
 * before joining. Nothing here changes the brand.
 */
import {
  BRAND_ARCHETYPES_BY_KEY,
  BRAND_AXES,
  type BrandSliders,
  TYPOGRAPHY_STYLES,
} from './brand-archetypes.ts'
import { preferredColorRoleLabel } from './brand-colors.ts'
import { ageRangeText, type IllustrationSystem } from './brand-fields.ts'
import { selectedFontSet, setBody, setHeading } from './brand-fonts.ts'
import { type BrandMedium, brandMedium } from './brand-medium.ts'
import {
  BRAND_CONTEXT_MAX_CHARS,
  BRAND_DIRECTION_MAX_CHARS,
  clipText,
  compactBrandText,
} from './brand-text.ts'
import type { Brand } from './brands.ts'

/**
 * A target for the whole layer and not a hard limit: labels and fixed sentences aren't counted,
 * and the direction keeps a minimum of its own.
 */
const STYLE_LAYER_MAX_CHARS = 6000
/** How far from the middle a slider says something about the brand. */
const SLIDER_DECISIVE = 15

export function sliderAdjectives(sliders: BrandSliders): string[] {
  return BRAND_AXES.flatMap(({ key, minLabel, maxLabel }) => {
    const value = sliders[key]
    // Both borders count: 65 and above gives the upper label, 35 and below the lower one, and 36
    // to 64 gives none.
    if (value >= 50 + SLIDER_DECISIVE) return [maxLabel.toLowerCase()]
    return value <= 50 - SLIDER_DECISIVE ? [minLabel.toLowerCase()] : []
  })
}

export function paletteText({ colors, preferredColors }: Pick<Brand, 'colors' | 'preferredColors'>): string {
  // Until there is a palette, the user's preferred colours stand in for it. The two are never
  // mixed.
  if (!colors || colors.length === 0) {
    return preferredColors.map((color) => `${color.hex} (${preferredColorRoleLabel(color)})`).join(', ')
  }
  return colors
    .map(({ hex, name, role }) => {
      const details = [name, role].filter(Boolean).join(', ')
      return details ? `${hex} (${details})` : hex
    })
    .join(', ')
}

export function imageryText(brand: Brand): string {
  const { mode, level, note } = brandMedium(brand)
  // All three texts are built and one is picked by mode. The level is left out for photographs,
  // where the number would add nothing.
  const medium = {
    'illustration-led': `illustration-led (${level}/100) — drawn artwork owns the visual world`,
    hybrid: `photo-led hybrid (${level}/100) — realistic photography and illustration integrate inside the same frame`,
    photographic: 'art-directed photography',
  }[mode]
  return note ? `${medium}; ${note}` : medium
}

/**
 * Each rule loses its closing full stop, because the rules are joined with semicolons into one
 * line.
 */
export function illustrationSystemText(system: IllustrationSystem | null): string {
  if (!system) return ''
  return [
    `form: ${system.formLogic}`,
    `line: ${system.lineLogic}`,
    `colour: ${system.colorLogic}`,
    `finish: ${system.textureLogic}`,
    `space: ${system.spatialLogic}`,
    `recurring assets: ${system.recurringAssets}`,
    `photo relationship: ${system.photoRelationship}`,
  ]
    .map(withoutStop)
    .join('; ')
}

/** What the business is about, made up from the brief when nothing was written yet. */
export function brandContextText(brand: Brand): string {
  // A stored context of nothing but spaces counts as missing, so the brief is used instead.
  const stored = brand.brandContext?.trim()
  if (stored) return clipText(stored, BRAND_CONTEXT_MAX_CHARS)
  const [industry, brief, audience] = [brand.industry, brand.companyDescription, brand.targetAudience].map(
    (text) => text.trim(),
  )
  // Empty pieces stay falsy and are filtered out, so no label appears without its text. The brief
  // carries no label.
  const parts = [industry && `Category: ${industry}`, brief, audience && `Audience: ${audience}`]
  return clipText(parts.filter(Boolean).join(' '), BRAND_CONTEXT_MAX_CHARS)
}

export function brandPaletteHexes({
  colors,
  preferredColors,
}: Pick<Brand, 'colors' | 'preferredColors'>): string[] {
  // An empty palette counts like a missing one, which a plain `??` would not do.
  const palette = colors && colors.length > 0 ? colors : preferredColors
  return palette.map((color) => color.hex).filter(Boolean)
}

/** The block of labelled lines that language models get to know the brand by. */
export function buildBrandFacts(brand: Brand): string {
  // Name and industry share a line; if one is empty, the separator goes with it.
  const heading = [brand.name, brand.industry].filter(Boolean).join(' · ')
  const archetype = BRAND_ARCHETYPES_BY_KEY.get(brand.archetype)
  const words = sliderAdjectives(brand.sliders).join(', ')
  const palette = paletteText(brand)
  const typography = typographyParts(brand, 'fonts in the spirit of ', ', ').join('; ')
  // The illustration rules are told only for hybrid and illustration-led brands. On a photographic
  // brand they would contradict the imagery line, even if they are still stored.
  const drawn = brandMedium(brand).mode !== 'photographic'
  const illustration = drawn ? illustrationSystemText(brand.illustrationSystem) : ''
  // The raw `brandContext` is used here and not `brandContextText`, whose substitute would repeat
  // the brief and the audience that have lines of their own. The labels also rank the sources: the
  // brief wins over the derived context.
  return [
    heading && `Brand: ${withStop(heading)}`,
    brand.companyDescription && `Current brief (authoritative): ${brand.companyDescription}`,
    brand.brandContext && `Business context (derived; current brief wins): ${brand.brandContext}`,
    brand.creativePlatform && `Saved creative platform: ${JSON.stringify(brand.creativePlatform)}`,
    brand.targetAudience &&
      `Audience: ${withoutStop(brand.targetAudience)}; age ${ageRangeText(brand.ageRange)}.`,
    archetype &&
      `Personality: ${archetype.name} archetype — ${archetype.tagline}. Traits: ${archetype.traits}.`,
    words && `Overall feel: ${words}.`,
    palette && `Color palette (exact hex): ${palette}.`,
    typography && `Typography feel: ${typography}.`,
    `Imagery medium: ${withStop(imageryText(brand))}`,
    illustration && `Illustration system: ${withStop(illustration)}`,
    brand.description && `Mood: ${withStop(brand.description)}`,
    brand.logoSummary && `Logo concept: ${withStop(brand.logoSummary)}`,
    brand.avoidList && `Avoid: ${withStop(brand.avoidList)}`,
  ]
    .filter(Boolean)
    .join('\n')
}

/** Users and models mostly end their own sentences. */
function withStop(text: string): string {
  // Looks behind closing quotes and brackets as well, so `(bold.)` stays as it is while `bold`
  // becomes `bold.`.
  return /[.!?…]["”»)]*\s*$/.test(text) ? text : `${text}.`
}

/** For a text that goes on behind it. */
function withoutStop(text: string): string {
  // Takes off a single full stop and the space after it; a question or exclamation mark stays.
  return text.replace(/\.\s*$/, '')
}

/**
 * The same parts as in the brand facts, but with the families joined by "or", which reads as a
 * choice of example and not as a list to use.
 */
export function typographySpec(brand: Brand): string {
  return typographyParts(brand, 'in the spirit of ', ' or ').join(', ')
}

/**
 * The art direction that is appended to image prompts. `prose` is the brand's style essence;
 * `preferBrandStyle` is for an earlier prompt that is rendered again in the brand's current style.
 */
export function buildBrandStyleLayer(brand: Brand, prose?: string | null, preferBrandStyle = false): string {
  // The mode decides two things below: whether the illustration rules are included, and which
  // palette discipline applies.
  const { mode } = brandMedium(brand)
  const context = compactBrandText(brandContextText(brand), 1000)
  const palette = styleLayerPalette(brand)
  const avoid = compactBrandText(brand.avoidList, 1200)
  const typography = compactBrandText(typographySpec(brand), 600)
  const imagery = compactBrandText(imageryText(brand), 1500)
  // With a style essence at hand, the illustration rules are left out, even for a drawn brand.
  const drawn = !prose && mode !== 'photographic'
  const illustration = drawn ? compactBrandText(illustrationSystemText(brand.illustrationSystem), 1500) : ''
  // Everything but the direction is measured first, since the direction is the part that gives
  // way.
  const used = [context, palette, avoid, typography, imagery, illustration].join('').length
  // Takes what the other parts leave: if they use 2500 characters, 3500 remain. If they leave less
  // than `BRAND_DIRECTION_MAX_CHARS`, that amount is granted anyway and the layer grows beyond its
  // target. Blank prose falls back to the description.
  const direction = compactBrandText(
    prose?.trim() || brand.description?.trim() || '',
    Math.max(BRAND_DIRECTION_MAX_CHARS, STYLE_LAYER_MAX_CHARS - used),
  )
  if (used === 0 && !direction) return ''
  return [
    'BRAND STYLE LAYER — art direction, not content.',
    preferBrandStyle
      ? 'Keep the original prompt’s subject, setting, composition, exact text and required references. The CURRENT style below replaces any conflicting old colours, fonts, medium, lighting, texture or mood in that prompt. Do not add subjects or copy from this style layer.'
      : 'Keep the requested subject, composition, text and references. Apply this style without adding objects or copy; explicit user requests take precedence. Use an attached logo exactly, never redesign it.',
    context && `CONTEXT — relevance only, never extra subjects: ${context}`,
    imagery && `MEDIUM: ${imagery}`,
    illustration && `ILLUSTRATION SYSTEM: ${illustration}`,
    palette && `PALETTE — current exact colours and hierarchy: ${palette}`,
    palette && PALETTE_DISCIPLINE[mode],
    typography && `TYPOGRAPHY — only for requested text, never add copy: ${typography}`,
    direction && `DIRECTION — current treatment and atmosphere, not a shot list: ${direction}`,
    avoid && `AVOID — exclude: ${avoid}`,
  ]
    .filter(Boolean)
    .join('\n')
}

/**
 * How strictly the colours apply depends on the medium. A new mode needs an entry here, which the
 * `Record` type enforces.
 */
const PALETTE_DISCIPLINE: Record<BrandMedium['mode'], string> = {
  'illustration-led':
    'Repeat dominant/supporting inks coherently; reserve accents for emphasis, with no competing colours.',
  hybrid:
    'Keep natural photographic materials believable; integrate drawing in the same frame using one dominant ink and at most one accent.',
  photographic:
    'One dominant colour carries most of the frame; use an accent sparingly and keep natural material colours believable. Not every swatch must appear.',
}

function styleLayerPalette({ colors, preferredColors }: Brand): string {
  // Unlike `paletteText`, this leaves out the colours' names and gives every colour a rank: one
  // without a role is called supporting.
  const named =
    colors && colors.length > 0
      ? colors.map(({ hex, role }) => `${hex} ${role || 'supporting'}`)
      : preferredColors.map((color) => `${color.hex} ${preferredColorRoleLabel(color)}`)
  return named.join(', ')
}

/** The style in words, and the families that show what is meant. */
function typographyParts(brand: Brand, lead: string, between: string): string[] {
  const style = TYPOGRAPHY_STYLES.find(({ value }) => value === brand.typographyStyle)
  const set = selectedFontSet(brand.fonts)
  // A set without a body uses its heading face for both, and the `Set` then keeps the family from
  // being named twice.
  const families = set ? [...new Set([setHeading(set).family, setBody(set).family])] : []
  // Either part can be missing: an unknown style or a brand without fonts leaves one entry, and
  // both together leave an empty list, so the callers' joins give an empty text.
  return [
    style ? `${style.label.toLowerCase()} (${style.hint.toLowerCase()})` : '',
    families.length > 0 ? lead + families.join(between) : '',
  ].filter(Boolean)
}
