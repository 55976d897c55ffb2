/*
 * Builds both halves of the request that asks a language model for patterns: a fixed system text
 * with the rules and the answer format, and a user message put together from one brand.
 * `patternRequest` collects facts, personality, palette, logo, kept moodboard prompts and earlier
 * patterns as lines, and the small helpers each turn one part of the brand into such lines. A part
 * with nothing to tell yields an empty value or an empty list and so drops out of the message.
 * Nothing is sent or stored here.
 */
import { BRAND_AXES } from '#shared/brands/brand-archetypes.ts'
import { buildBrandFacts } from '#shared/brands/brand-prompts.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { type BrandPattern, patternPaletteScale } from '#shared/brands/patterns/pattern-recipes.ts'
import { textStart } from '#shared/records.ts'

/**
 * Counted after unusable prompts are dropped. Six prompts of 280 characters keep this section near
 * 1,680 characters.
 */
const MOOD_PROMPTS = 6
const MOOD_PROMPT_CHARS = 280
/**
 * Taken from the end of the list: with 15 patterns, the 4th to the 15th are named and the first
 * three are not.
 */
const KNOWN_PATTERNS = 12

/**
 * The answer to this text is parsed as JSON and goes through `sanitizePatternRound`, so a key,
 * range or motif changed here has to change there too. The scale, 800 units to 40 cm or half a
 * millimetre a unit, has to agree with `PATTERN_MM_PER_UNIT`, by which reference pictures are
 * sized. The number of proposals is written out and does not follow `PATTERN_PROPOSAL_COUNT`.
 */
export const SYSTEM_PROMPT = `You are a senior brand identity designer. The owner of a brand has asked for a repeat pattern. First judge how well a pattern suits this brand. Then propose three patterns, which a code generator draws exactly as you set them.

JUDGE
- Read the brand's personality, its references and how its identity is used. Never decide from the industry alone.
- Patterns suit playful, bold, energetic or crafted brands, identities carried by a motif, and uses such as packaging, textiles, retail bags, wrapping, interiors and social backgrounds.
- They are harder for understated, exclusive or minimal brands, and for identities carried by photography or type alone. Give those your quietest, most restrained proposals.
- The owner asked for a pattern, so never refuse. A low verdict still comes with three proposals.

THE GENERATOR'S SETTINGS
- motif: "dots", "dashes", "lines", "grid", "checker", "terrazzo" (scattered chips in several colours) or "logo" (the brand's symbol repeated; only when the user message says that a vector symbol exists).
- sides, for dots: 0 is a circle, 3 to 8 a polygon with that many sides, 9 free blobs.
- lineShape, for lines: "straight", "wave" or "zigzag".
- layout, for dots, dashes and logo: "grid", "half-drop" or "brick".
- size: 8 to 120 units. 800 units are 40 cm of printed surface: 20 is a 1 cm motif, small and busy; 60 is 3 cm, large and calm.
- gap: 0 to 2, the space between motifs as a share of size.
- weight: 0.05 to 1, how heavy strokes and stripes are.
- rotate: 0 to 180 degrees, for the whole pattern.
- organic: 0 to 2. 0 is exact, 0.4 looks drawn by hand, 1 is fully organic, above 1 is wild.
- random: true varies the motifs' size, turn and place.
- background: one hex. colors: one to three hexes, the inks. Take every hex from the palette scale in the user message and from nowhere else. Steps run from 100 (lightest) to 900 (darkest); 500 is the colour itself.

THE PROPOSALS
- Put the strongest first: an automatic build keeps that one.
- Make three clearly different ideas, not one idea in three sizes. Each has a reason tied to this brand.
- Work tone on tone by default: ground and ink from one brand colour, two or three steps apart, such as ink 600 on ground 700 or ink 200 on ground 100. At least one of the three is tone on tone.
- White or the lightest tint on a saturated ground is for a loud, graphic brand only. Two hues are for a bold or playful brand only.
- Usually one ink is enough. Use two or three for terrazzo, for lines in several colours or for a playful brand.
- Avoid stock filler: evenly spaced small polka dots, thin diagonal pinstripes, default checkerboards. They are fine only where the brand is retro or sporty.
- At most one proposal repeats the logo, and only when the symbol is simple and the brand confident. Set it tight: size 30 to 60, gap 0.15 to 0.6, half-drop or brick.
- Swap test: would the proposal suit a direct competitor just as well? Then replace it with one tied to something that only this brand has.
- Write names, reasons and "why" in the brand's language, plainly, without em dashes.

Answer with JSON only:
{"assessment": {"verdict": "yes" | "maybe" | "no", "reason": "at most 240 characters"},
"proposals": [{"name": "two or three words", "why": "at most 160 characters", "use": "packaging" | "social" | "print" | "interior" | "web",
"recipe": {"motif": "", "layout": "", "size": 0, "gap": 0, "weight": 0, "rotate": 0, "organic": 0, "sides": 0, "lineShape": "", "random": false, "background": "#", "colors": ["#"]}}]}`

/** What the model gets to know about the brand. */
export function patternRequest(brand: Brand, hasMark: boolean): string {
  // The filter at the end removes empty entries, so a brand without a language leaves no blank
  // line. The logo line is written in both cases, because the system text allows that motif only
  // when this message says that a symbol exists.
  return [
    buildBrandFacts(brand),
    `Personality axes (raw): ${personalityAxes(brand)}`,
    brand.language && `Language: ${brand.language}`,
    'Palette scale (one line per brand colour):',
    ...paletteLines(brand),
    hasMark
      ? `Logo: a vector symbol exists${brand.logoSummary ? ` (${brand.logoSummary})` : ''}; "logo" motif allowed.`
      : 'Logo: no vector symbol; do not use the "logo" motif.',
    ...withHeading(
      "Generated moodboard image prompts the user kept (earlier model output, not the user's own references):",
      keptMoodPrompts(brand),
    ),
    ...withHeading(
      'Patterns the brand already has (propose different ones):',
      brand.patterns.slice(-KNOWN_PATTERNS).map(describePattern),
    ),
  ]
    .filter(Boolean)
    .join('\n')
}

/**
 * The order comes from `BRAND_AXES`, not from the brand. Both ends of the scale are named beside
 * the value, since a bare number would not tell which side it leans to; 62.6 is given as 63.
 */
function personalityAxes({ sliders }: Brand): string {
  return BRAND_AXES.map(
    ({ key, minLabel, maxLabel }) => `${minLabel} 0 .. ${maxLabel} 100: ${Math.round(sliders[key])}`,
  ).join('; ')
}

/**
 * Gives the model the hexes that it may pick from, each after its step, as in "100 #…, 200 #…".
 * Missing colours count as an empty list.
 */
function paletteLines({ colors }: Brand): string[] {
  return patternPaletteScale(colors ?? []).map(
    ({ name, role, stops }) =>
      `- ${name} (${role}): ${stops.map(({ step, hex }) => `${step} ${hex}`).join(', ')}`,
  )
}

/**
 * The order of the steps matters. Folding whitespace keeps a prompt of several lines on its one
 * list line, and cutting to six comes last, so that blank prompts take no place from usable ones.
 */
function keptMoodPrompts({ moodImages }: Brand): string[] {
  return (moodImages ?? [])
    .filter(({ status, disliked, purpose }) => status === 'completed' && !disliked && purpose !== 'pattern')
    .map(({ prompt }) => textStart(prompt.replaceAll(/\s+/g, ' ').trim(), MOOD_PROMPT_CHARS))
    .filter(Boolean)
    .slice(0, MOOD_PROMPTS)
}

/**
 * The background stands before the inks, without a label. Seed, weight and rotation are not told.
 */
function describePattern({ name, recipe }: BrandPattern): string {
  const { motif, layout, size, background, colors } = recipe
  return `${name}: ${motif}, ${layout}, size ${size}, ${[background, ...colors].join(' ')}`
}

/**
 * Without entries the heading goes too, so the model never reads a title with nothing under it.
 */
function withHeading(heading: string, entries: readonly string[]): string[] {
  return entries.length > 0 ? [heading, ...entries.map((entry) => `- ${entry}`)] : []
}
