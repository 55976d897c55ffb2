import { visibleDifference } from '#shared/colors.ts'
import { isRecord, oneOf, textOrEmpty, textStart } from '#shared/records.ts'
import { type BrandColor, colorScale, type ColorScaleStep } from '../brand-colors.ts'
import {
  PATTERN_USES,
  patternAllowedHexes,
  type PatternPaletteColor,
  patternPaletteScale,
  type PatternRecipe,
  type PatternUse,
  sanitizePatternRecipe,
} from './pattern-recipes.ts'

export const PATTERN_VERDICTS = ['yes', 'maybe', 'no'] as const
export const PATTERN_PROPOSAL_COUNT = 3

export type PatternVerdict = (typeof PATTERN_VERDICTS)[number]

export interface PatternProposal {
  name: string
  why: string
  use: PatternUse
  recipe: PatternRecipe
}

export interface PatternRound {
  verdict: PatternVerdict
  reason: string
  proposals: PatternProposal[]
}

export interface PatternAssessment {
  verdict: PatternVerdict
  reason: string
  createdAt: number
}

const ENTRIES_READ = 6
// Far apart, so that no two proposals of a round share a seed.
const ENTRY_SEED_STEP = 7919
const STARTER_SEED_STEP = 104_729

/** Reads a model's proposals leniently and fills up with the built-in ones. */
export function sanitizePatternRound(
  raw: unknown,
  palette: readonly BrandColor[],
  logoAvailable: boolean,
  seed: number,
  language: string | null,
): PatternRound {
  const answer = isRecord(raw) ? raw : {}
  const assessment = [answer['assessment'], answer['pattern']].find(isRecord) ?? {}
  const allowed = patternAllowedHexes(palette)
  const proposals: PatternProposal[] = []
  const offer = (proposal: PatternProposal) => {
    const known = proposals.some((held) => sameApartFromSeed(held.recipe, proposal.recipe))
    if (proposals.length < PATTERN_PROPOSAL_COUNT && !known) proposals.push(proposal)
  }
  const entries = Array.isArray(answer['proposals']) ? answer['proposals'].slice(0, ENTRIES_READ) : []
  for (const [index, value] of entries.entries()) {
    const entry = isRecord(value) ? value : {}
    // One proposal with the logo is enough for a round.
    const mayUseLogo = logoAvailable && !proposals.some(({ recipe }) => recipe.motif === 'logo')
    const recipe = sanitizePatternRecipe(entry['recipe'], allowed, mayUseLogo, seed + ENTRY_SEED_STEP * index)
    if (!recipe) continue
    offer({
      name: text(entry['name'], 60) || `#${index + 1}`,
      why: text(entry['why'], 240),
      use: oneOf(entry['use'], PATTERN_USES, 'print'),
      recipe: withVisibleInks(recipe, palette),
    })
  }
  for (const proposal of fallbackProposals(palette, language, seed + STARTER_SEED_STEP)) offer(proposal)
  return {
    verdict: oneOf(assessment['verdict'], PATTERN_VERDICTS, 'maybe'),
    reason: text(assessment['reason'], 300),
    proposals,
  }
}

/** From here on an ink stands out from its ground, also in the photograph of a printed thing. */
const VISIBLE_INK = 0.045

/** A sheet on which nothing can be seen would be paid for as a pattern. */
function withVisibleInks(recipe: PatternRecipe, palette: readonly BrandColor[]): PatternRecipe {
  const { background } = recipe
  const colors = recipe.colors.map((ink) => {
    const scale = palette
      .map(({ hex }) => colorScale(hex))
      .find((stops) => stops.some(({ hex }) => hex === ink))
    const step = scale?.find(({ hex }) => hex === ink)?.step
    return (scale && step && nearestTone(scale, step, background)) || ink
  })
  return { ...recipe, colors: [...new Set(colors)] }
}

/**
 * The tone of the wanted step, or the next one that can be seen on the ground: black has no shades, white no tints, and
 * pale colours have hardly any.
 */
function nearestTone(scale: readonly ColorScaleStep[], wanted: number, ground?: string): string | undefined {
  return scale
    .filter(({ hex }) => !ground || visibleDifference(hex, ground) >= VISIBLE_INK)
    .toSorted((a, b) => Math.abs(a.step - wanted) - Math.abs(b.step - wanted))[0]?.hex
}

/** Three quiet patterns that suit every brand with a colour. */
export function fallbackProposals(
  palette: readonly BrandColor[],
  language: string | null,
  seed: number,
): PatternProposal[] {
  const [main, second = main] = patternPaletteScale(palette)
  if (!main || !second) return []
  const tone = ({ stops }: PatternPaletteColor, wanted: number, ground?: string) =>
    nearestTone(stops, wanted, ground) ?? main.hex
  const [dark, light, quiet] = [tone(main, 600), tone(main, 100), tone(second, 100)]
  const polish = language === 'pl'
  return [
    {
      name: polish ? 'Fala ton w ton' : 'Tonal wave',
      why: polish
        ? 'Spokojny rytm w jednym kolorze marki, dobry jako tło.'
        : 'A calm rhythm in one brand colour, easy to use as a ground.',
      use: 'packaging',
      recipe: {
        motif: 'lines',
        layout: 'grid',
        size: 40,
        gap: 1,
        weight: 0.25,
        rotate: 0,
        organic: 0.3,
        sides: 0,
        lineShape: 'wave',
        random: false,
        seed,
        background: dark,
        colors: [tone(main, 700, dark)],
      },
    },
    {
      name: polish ? 'Lastriko' : 'Terrazzo',
      why: polish
        ? 'Rozsypane okruchy w kolorach marki na jasnym tle.'
        : 'Scattered chips in the brand colours on a light ground.',
      use: 'print',
      recipe: {
        motif: 'terrazzo',
        layout: 'grid',
        size: 30,
        gap: 0.8,
        weight: 0.3,
        rotate: 0,
        organic: 0.3,
        sides: 0,
        lineShape: 'straight',
        random: true,
        seed: seed + 1,
        background: light,
        colors: [tone(main, 300, light), tone(second, 300, light)],
      },
    },
    {
      name: polish ? 'Delikatne kropki' : 'Soft dots',
      why: polish
        ? 'Drobny, cichy deseń na opakowania i papier.'
        : 'A small, quiet repeat for packaging and paper.',
      use: 'packaging',
      recipe: {
        motif: 'dots',
        layout: 'half-drop',
        size: 20,
        gap: 1.2,
        weight: 0.3,
        rotate: 0,
        organic: 0.2,
        sides: 0,
        lineShape: 'straight',
        random: false,
        seed: seed + 2,
        background: quiet,
        colors: [tone(second, 200, quiet)],
      },
    },
  ]
}

/** Where a hand-made pattern starts. */
export function starterPatternRecipe(palette: readonly BrandColor[], seed: number): PatternRecipe | null {
  return fallbackProposals(palette, 'en', seed)[0]?.recipe ?? null
}

/** The recipe's identity: another seed or symbol draws the same pattern again. */
export function patternRecipeKey(recipe: PatternRecipe): string {
  return JSON.stringify({ ...recipe, seed: undefined, logo: undefined })
}

function sameApartFromSeed(a: PatternRecipe, b: PatternRecipe): boolean {
  return JSON.stringify({ ...a, seed: 0 }) === JSON.stringify({ ...b, seed: 0 })
}

function text(value: unknown, max: number): string {
  return textStart(textOrEmpty(value).trim(), max)
}
