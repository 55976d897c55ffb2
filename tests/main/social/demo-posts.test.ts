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
import { readBrand } from '#stand-ins/brand-models/known-brand.ts'
import { writeCopy } from '#stand-ins/post-models/post-copy.ts'
import { readStage } from '#stand-ins/post-models/stage.ts'
import { buildStructure } from '#stand-ins/post-models/structures.ts'
import { readTokens } from '#stand-ins/post-models/tokens.ts'
import { seeded } from '#stand-ins/seeded.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { openBridge } from '../../support/bridge.ts'
import { until } from '../../support/until.ts'

await openBrandStudio()

/**
 * The index of a role picks its colour: 0 to 3 come from the palette, 4 is white for paper and 5
 * is near black for ink.
 */
const PALETTES = [
  ['#f3ead8', '#17324d', '#e4572e', '#8fb8a8'],
  ['#2f5d50', '#f6e7c8', '#f0a202', '#c8553d'],
].map((hexes) =>
  ['dominant', 'secondary', 'accent', 'supporting', 'paper', 'ink'].map((role, index) => ({
    role,
    hex: [...hexes, '#ffffff', '#111111'][index] ?? '',
  })),
)
/**
 * The headlines run from one word to a long Polish sentence, so that both spare room and tight
 * room are tried.
 */
const COPIES = [
  { headline: 'Open', line: 'Come before the shelf is empty.', facts: '' },
  { headline: 'Bring your own dough', line: 'Bake it in our oven.', facts: 'Saturday, 14 June, 5 pm · Free' },
  {
    headline: 'Wczorajszy chleb wraca na półkę po osiemnastej',
    line: '',
    facts: 'W sobotę od 18:00 · 4,50 zł',
  },
]

/** What the checks for layouts find in the demo's posts, on one canvas. */
function faultsOn(format: string): string[] {
  const stage = readStage(socialMediumLines(format).join('\n'))
  // Each structure is tried with its smallest number of pictures and its largest, capped at 6: one
  // for 1 to 10 pictures gets 1 and 6. Two counts, two palettes, two marks and three copies make
  // 24 cases for a structure. Where both counts are equal, the same cases run twice.
  const cases = SOCIAL_COMPOSITIONS.flatMap(({ key, min, max }) =>
    [min, Math.min(max, 6)].flatMap((count) =>
      PALETTES.flatMap((colors) =>
        [1, 4].flatMap((mark) => COPIES.map((copy) => ({ key, count, colors, mark, copy }))),
      ),
    ),
  )
  return cases.flatMap(({ key, count, colors, mark, copy: { headline, line, facts } }) => {
    // The chance is seeded with the structure and the headline, so a fault found here comes back
    // on the next run.
    const built = buildStructure(key, {
      stage,
      tokens: readTokens(colors.map(({ role, hex }) => `  ${role}: ${hex}`).join('\n')),
      copy: {
        headline,
        line: `${line}\n${facts}`.trim(),
        cta: 'Come early',
        label: 'Today',
        hero: '5',
      },
      pictures: Array.from({ length: count }, (_, slot) => ({ slot, aspect: 1, isCutout: slot === 1 })),
      mark,
      name: 'Rye',
      chance: seeded(`${key} ${headline}`),
    })
    // The linter has to see the layout after sanitising and aligning, since both can change what
    // the structure built.
    const written = sanitizeSocialTemplate({ ...built, format }, '', false)
    const layout = alignAuthoredSocialTemplate(written, mark)
    // Display formats may leave pictures out. Elsewhere the distinct slots are counted, because
    // one picture can fill several layers and would hide a missing one.
    const isComplete =
      isSocialDisplayFormat(format) ||
      new Set(socialImageLayers(layout).map(({ slot }) => slot)).size === count
    const isTold = layout.layers.some((layer) => layer.type === 'text' && layer.text.includes(facts))
    // Findings of other levels are let through; an error is what makes the layout unsound.
    const faults = lintSocialTemplate(layout, colors).filter(({ level }) => level === 'error')
    const name = `${key} with ${count} pictures, a mark of ${mark}, "${headline}"`
    return [
      ...(isComplete ? [] : [`${name}: a picture is missing`]),
      ...(isTold ? [] : [`${name}: nobody learns when it is and what it costs`]),
      ...faults.map(({ message }) => `${name}: ${message}`),
    ]
  })
}

test("the demo's posts are sound on every canvas, with all of their pictures, dates and prices", () => {
  // An empty list is compared instead of a count, so a failure prints the structure, pictures,
  // mark and headline at fault.
  for (const { id } of SOCIAL_FORMATS) assert.deepEqual(faultsOn(id), [], id)
})

test('a post of the demo says what its brief says, with dates, times, prices and offers below', () => {
  const brand = readBrand('Brand: Rye · Bakery')
  // A quoted phrase wins as the headline, wherever it stands in the brief. Dates and prices move
  // to the line below, with their first letter raised where they open it. "Feel free" must not be
  // taken for a price.
  for (const [brief, headline, line] of [
    [
      'Saturday, 14 June, 5 pm: bring your own dough and bake it in our oven. Free.',
      'Bring your own dough',
      'Bake it in our oven\nSaturday, 14 June, 5 pm · Free',
    ],
    [
      'Our loaf is back on Friday from 6 am. "Back on track". 4.50 a loaf.',
      'Back on track',
      'Friday from 6 am · 4.50 a loaf',
    ],
    [
      'Zrób post: warsztaty w sobotę o 18:00, 120 zł za osobę',
      'Warsztaty',
      'W sobotę o 18:00, 120 zł za osobę',
    ],
    [
      'Winter check for your bike: 35 € until 30 November, every day from 7 am to 7 pm.',
      'Winter check for your bike',
      '35 € until 30 November, every day from 7 am to 7 pm',
    ],
    ['Feel free to ask', 'Feel free to ask', undefined],
  ] as const) {
    const copy = writeCopy(brand, brief)
    assert.equal(copy.headline, headline)
    // The last brief has no expected line, so its line isn't compared.
    if (line) assert.equal(copy.line, line)
  }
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
  // A finished run is removed from the post. One that is still there after the wait has failed,
  // and its error becomes the message of the test.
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
  // Approval starts another run, and the layout for the small banner is read after it.
  const { layouts } = await atRest(await bridge.socialApprove(written.id))
  assert.partialDeepStrictEqual(headlineOf(layouts['ad-320x50']), { text: 'Back on track' })
  const instruction = 'Change the headline to "Line 9 is back"'
  const changed = await atRest(await bridge.socialRefine({ id: written.id, format: 'portrait', instruction }))
  assert.partialDeepStrictEqual(headlineOf(changed.layouts['portrait']), { text: 'Line 9 is back' })
  // The instruction names the headline alone, so the background has to come through the refinement
  // unchanged.
  assert.equal(changed.layouts['portrait']?.background, layouts['portrait']?.background)
})
