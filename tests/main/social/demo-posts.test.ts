import assert from 'node:assert/strict'
import { test } from 'node:test'
import { SOCIAL_COMPOSITIONS } from '#main/social/prompts/compositions.ts'
import { socialMediumLines } from '#main/social/prompts/medium-lines.ts'
import { alignAuthoredSocialTemplate } from '#shared/social/social-alignment.ts'
import { isSocialDisplayFormat, SOCIAL_FORMATS } from '#shared/social/social-formats.ts'
import { lintSocialTemplate } from '#shared/social/social-lint.ts'
import { socialImageLayers } from '#shared/social/social-pictures.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import { readStage } from '#stand-ins/post-models/stage.ts'
import { buildStructure } from '#stand-ins/post-models/structures.ts'
import { readTokens } from '#stand-ins/post-models/tokens.ts'
import { seeded } from '#stand-ins/seeded.ts'

const PALETTES = [
  ['#f3ead8', '#17324d', '#e4572e', '#8fb8a8'],
  ['#2f5d50', '#f6e7c8', '#f0a202', '#c8553d'],
].map((hexes) =>
  ['dominant', 'secondary', 'accent', 'supporting', 'paper', 'ink'].map((role, index) => ({
    role,
    hex: [...hexes, '#ffffff', '#111111'][index] ?? '',
  })),
)
const HEADLINES = ['Open', 'Wczorajszy chleb za pół ceny po osiemnastej']

/** What the checks for layouts find in the demo's posts, on one canvas. */
function faultsOn(format: string): string[] {
  const stage = readStage(socialMediumLines(format).join('\n'))
  const cases = SOCIAL_COMPOSITIONS.flatMap(({ key, min, max }) =>
    [min, Math.min(max, 6)].flatMap((count) =>
      PALETTES.flatMap((colors) =>
        [1, 4].flatMap((mark) => HEADLINES.map((text) => ({ key, count, colors, mark, text }))),
      ),
    ),
  )
  return cases.flatMap(({ key, count, colors, mark, text }) => {
    const built = buildStructure(key, {
      stage,
      tokens: readTokens(colors.map(({ role, hex }) => `  ${role}: ${hex}`).join('\n')),
      copy: {
        headline: text,
        line: 'Come before the shelf is empty.',
        cta: 'Come early',
        label: 'Today',
        hero: '5',
      },
      pictures: Array.from({ length: count }, (_, slot) => ({ slot, aspect: 1, isCutout: slot === 1 })),
      mark,
      name: 'Rye',
      chance: seeded(`${key} ${text}`),
    })
    const written = sanitizeSocialTemplate({ ...built, format }, '', false)
    const layout = alignAuthoredSocialTemplate(written, mark)
    const isComplete =
      isSocialDisplayFormat(format) ||
      new Set(socialImageLayers(layout).map(({ slot }) => slot)).size === count
    const faults = lintSocialTemplate(layout, colors).filter(({ level }) => level === 'error')
    const name = `${key} with ${count} pictures, a mark of ${mark}, "${text}"`
    return [
      ...(isComplete ? [] : [`${name}: a picture is missing`]),
      ...faults.map(({ message }) => `${name}: ${message}`),
    ]
  })
}

test("the demo's posts are sound on every canvas and show all of their pictures", () => {
  for (const { id } of SOCIAL_FORMATS) assert.deepEqual(faultsOn(id), [], id)
})
