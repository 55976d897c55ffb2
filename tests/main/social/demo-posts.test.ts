import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { SocialPostAnswer } from '#bridge/social.ts'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { isSocialCreationRunning } from '#main/social/creation-runs.ts'
import { SOCIAL_COMPOSITIONS } from '#main/social/prompts/compositions.ts'
import { socialMediumLines } from '#main/social/prompts/medium-lines.ts'
import { getSocialCreation } from '#main/social/social-creations.ts'
import { alignAuthoredSocialTemplate } from '#shared/social/social-alignment.ts'
import { isSocialDisplayFormat, SOCIAL_FORMATS } from '#shared/social/social-formats.ts'
import { lintSocialTemplate } from '#shared/social/social-lint.ts'
import { socialImageLayers } from '#shared/social/social-pictures.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { readStage } from '#stand-ins/post-models/stage.ts'
import { buildStructure } from '#stand-ins/post-models/structures.ts'
import { readTokens } from '#stand-ins/post-models/tokens.ts'
import { seeded } from '#stand-ins/seeded.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { openBridge } from '../../support/bridge.ts'
import { until } from '../../support/until.ts'

await openBrandStudio()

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

test('the demo writes a post from a brief, lays it out anew and changes it', async () => {
  const { id: brandId } = createBrand({ name: 'Rye', industry: 'Bakery' })
  updateBrand(brandId, {
    colors: [
      { hex: '#f3ead8', name: '', role: 'dominant' },
      { hex: '#17324d', name: '', role: 'secondary' },
    ],
  })
  const { bridge } = openBridge()
  const atRest = async (answer: SocialPostAnswer) => {
    const { id } = answer.ok ? answer.creation : assert.fail(answer.error)
    await until(() => !isSocialCreationRunning(id))
    const post = getSocialCreation(id)
    return post?.run ? assert.fail(post.run.error ?? 'still running') : (post ?? assert.fail('gone'))
  }
  const headlineOf = (layout: SocialTemplate | undefined) =>
    layout?.layers.find((layer) => layer.type === 'text' && layer.role === 'headline')
  const written = await atRest(
    await bridge.socialCreate({ brandId, formats: ['portrait', 'ad-320x50'], brief: '"Back on track"' }),
  )
  assert.equal(written.name, 'Back on track')
  const { layouts } = await atRest(await bridge.socialApprove(written.id))
  assert.partialDeepStrictEqual(headlineOf(layouts['ad-320x50']), { text: 'Back on track' })
  const instruction = 'Change the headline to "Line 9 is back"'
  const changed = await atRest(await bridge.socialRefine({ id: written.id, format: 'portrait', instruction }))
  assert.partialDeepStrictEqual(headlineOf(changed.layouts['portrait']), { text: 'Line 9 is back' })
  assert.equal(changed.layouts['portrait']?.background, layouts['portrait']?.background)
})
