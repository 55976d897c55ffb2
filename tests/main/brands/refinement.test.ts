import assert from 'node:assert/strict'
import { before, mock, test } from 'node:test'
import sharp from 'sharp'
import { currentBrandEssence, resolveBrandEssence } from '#main/brands/brand-essence.ts'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { createBrand, getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { isBrandGenerationActive } from '#main/brands/generation/brand-tasks.ts'
import { listBrandLogos } from '#main/brands/logo-list.ts'
import { sanitizeRefinement } from '#main/brands/refinement/refinement-answer.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { CHAT_ROUTE, chatAnswer } from '#stand-ins/openrouter.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { moodImage } from '../../support/brands.ts'
import { openBridge } from '../../support/bridge.ts'
import { whileDiskRefuses } from '../../support/refusing-disk.ts'
import { until } from '../../support/until.ts'

const IMAGES_ROUTE = 'POST /api/v1/images'
const { openRouter, chats } = await openBrandStudio()
const { bridge } = openBridge()

// The pictures are 1000 pixels wide so that the reduction to 768 can be seen in the first test.
// Names such as gone.png are deliberately not written here, because tests use them for files that
// no longer exist.
before(async () => {
  mock.method(console, 'error', () => {})
  const picture = sharp({ create: { width: 1000, height: 500, channels: 3, background: '#808080' } })
  const bytes = await picture.png().toBuffer()
  for (const name of ['one.png', 'two.png', 'mark.png']) await writeGeneratedMediaFile(name, bytes)
})

/**
 * The hex values matter beyond their looks: the tests recognise a colour by its hex when the
 * user's preferred colours or new names have to follow it through a refinement.
 */
const COLORS = [
  { hex: '#f3ebdd', name: 'Linen', role: 'dominant' as const },
  { hex: '#33475b', name: 'Slate', role: 'secondary' as const },
  { hex: '#d9572b', name: 'Ember', role: 'accent' as const },
  { hex: '#14532d', name: 'Fern', role: 'additional' as const },
  { hex: '#6d2e7c', name: 'Elder', role: 'additional' as const },
]
const PLATFORM = {
  centralIdea: 'Bread by the hour.',
  signatureDevice: 'A straight edge.',
  photographicSignature: 'Hard light.',
  colorLogic: 'Linen leads.',
  typographyRole: 'One word.',
  humanEnergy: 'awake',
}
/**
 * Its changes equal what finishedBrand stores, so by itself this answer changes nothing. The
 * spaces around the reply are there to be trimmed.
 */
const ANSWER = {
  action: 'refine',
  reply: ' Done. ',
  changes: {
    creativePlatform: PLATFORM,
    description: 'Warm evenings.',
    brandSummary: 'We bake. For you. In linen.',
  },
}
const font = (family: string) => ({ family, category: 'serif', reason: 'It fits.' })

/** A brand as its owner left it. */
function finishedBrand(changes: Parameters<typeof updateBrand>[1] = {}): Brand {
  // Naming an archetype here counts as the owner's choice, so a refinement that moves the sliders
  // doesn't replace it. A test that wants the archetype to follow the sliders has to create its
  // brand without one.
  const { id } = createBrand({
    name: 'Salt',
    companyDescription: 'We bake bread for the harbour.',
    archetype: 'outlaw',
  })
  // The overrides are spread last, so a test can replace any of these defaults. They replace whole
  // fields: passing colors, for instance, drops all of COLORS.
  const brand = updateBrand(id, {
    colors: COLORS,
    creativePlatform: PLATFORM,
    description: 'Warm evenings.',
    brandSummary: 'We bake. For you. In linen.',
    ...changes,
  })
  return brand ?? assert.fail('no brand')
}

/**
 * Refines through the bridge and fails the test on a refusal, so tests that expect an error call
 * the bridge directly. After a change it also waits for the brand essence; otherwise that late
 * background call could take an answer queued for the next step or upset a count of chats. If
 * nothing changed, there is nothing to wait for.
 */
async function refine(id: string, instruction = 'Warmer colours') {
  const answer = await bridge.refineBrand(id, instruction)
  if (!answer.ok) assert.fail(answer.error)
  // It is written in the background, with one more call.
  if (answer.changedFields.length > 0) await until(() => currentBrandEssence(id) !== null)
  return answer
}

test('the model sees the board and then the logo, without files that are gone', async () => {
  // Four pictures, of which two can be sent: b has a name but no file, and c failed without a
  // name. With the logo that makes three attachments.
  const { id } = finishedBrand({
    logoFileName: 'mark.png',
    moodImages: [
      moodImage('a', { fileName: 'one.png', title: 'Crust', prompt: 'Loaves\n on a  shelf' }),
      moodImage('b', { fileName: 'gone.png' }),
      moodImage('c', { status: 'failed', fileName: null }),
      moodImage('d', { fileName: 'two.png', title: 'Steam' }),
    ],
  })
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer(ANSWER))
  const { reply, changedFields, regenerateSuggested } = await refine(id, '  Keep it up ')
  assert.deepEqual([reply, changedFields, regenerateSuggested], ['Done.', [], false])
  const { user, images } = chats()[0]!
  // The numbers run over the pictures that are really attached, so Steam is 2 although it stands
  // fourth in the list. The line break and double space in the prompt of Crust have become single
  // spaces, and the trimmed instruction closes the message.
  assert.match(
    user,
    /\(attachment order\):\n1\. Moodboard "Crust": Loaves on a shelf\n2\. Moodboard "Steam": A quiet table\n3\. Current logo: preserve the mark\.\n\nINSTRUCTION FROM THE USER:\nKeep it up$/,
  )
  assert.equal(images.length, 3)
  // The picture arrives as a data URL, so the part after the comma is decoded before its width is
  // measured.
  const { width } = await sharp(Buffer.from(images[0]!.split(',')[1]!, 'base64')).metadata()
  assert.equal(width, 768)
})

test('an answer changes only what is new in it, and the user’s own choices stay', async () => {
  // The first preferred colour matches Ember despite its capitals and the second matches Elder,
  // while the third is in no palette. Inter is the selected font and stands second of three, and
  // that position is what the new selection is checked against.
  const brand = finishedBrand({
    preferredColors: [
      { hex: '#D9572B', role: 'accent' },
      { hex: '#6d2e7c', role: 'other', label: 'Jam' },
      { hex: '#00ff00', role: 'primary' },
    ],
    fonts: [
      font('Lora'),
      { ...font('Inter'), selected: true as const, source: 'google' },
      font('Syne'),
    ] as Brand['fonts'],
  })
  const colors = COLORS.map((color) =>
    color.name === 'Ember'
      ? { ...color, hex: '#b3261e' }
      : color.name === 'Elder'
        ? { ...color, hex: '#7a3e48' }
        : color,
  )
  // The archetype is the one the brand already has, so it must not count as a change. Of the
  // sliders one needs rounding, from 79.6 to 80, and the other is no number, so it keeps its 50.
  const changes = {
    ...ANSWER.changes,
    archetype: 'outlaw',
    sliders: { calmBold: 79.6, playfulSerious: 'much' },
    colors,
    fonts: [font('Spectral'), font('Manrope'), font('Anton')],
    avoidList: ' wheat ears ',
  }
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ ...ANSWER, changes }))
  const { changedFields, regenerateSuggested, brand: refined } = await refine(brand.id)
  // The platform, description and summary were in the answer too, but equal to the stored ones, so
  // they aren't listed.
  assert.deepEqual(changedFields, ['personality', 'colors', 'fonts', 'avoid list'])
  assert.equal(regenerateSuggested, true)
  assert.deepEqual(refined, getBrand(brand.id))
  assert.deepEqual(
    [refined.sliders.calmBold, refined.sliders.playfulSerious, refined.archetype],
    [80, 50, 'outlaw'],
  )
  // The user's preferences follow their colours: #D9572B becomes #b3261e and #6d2e7c becomes
  // #7a3e48. The green one, which had no counterpart in the palette, is dropped.
  assert.deepEqual(
    refined.preferredColors.map(({ hex }) => hex),
    ['#b3261e', '#7a3e48'],
  )
  // The selection stays at its place in the list: Inter was second, and so is Manrope among the
  // new fonts.
  assert.equal(refined.fonts?.find(({ selected }) => selected)?.family, 'Manrope')
})

test('the archetype follows the sliders that an instruction moves, unless somebody had picked it', async () => {
  const sliders = { traditionInnovation: 100, calmBold: 100, communityIndividual: 100 }
  // Both brands get the same three sliders at 100, which point to outlaw. The brand without an
  // archetype takes it over, while the one created as sage remains sage.
  for (const [archetype, expected] of [
    [undefined, 'outlaw'],
    ['sage', 'sage'],
  ] as const) {
    const { id } = createBrand({ name: 'Salt', archetype })
    openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ ...ANSWER, changes: { ...ANSWER.changes, sliders } }))
    assert.equal((await refine(id, 'Louder')).brand.archetype, expected)
  }
})

test('an answer that is wrong in one place changes nothing', async () => {
  const { id } = finishedBrand({ illustrationLevel: 60 })
  // Replaces single fields of an otherwise valid answer, so each case built with it fails for that
  // one field and not for something else.
  const changes = (changed: object) => ({ ...ANSWER, changes: { ...ANSWER.changes, ...changed } })
  // One bad part refuses the whole answer. The palette case still holds the five valid colours,
  // and only its sixth entry, red, isn't a hex value; the font case offers two fonts instead of
  // three. A reply of blanks counts as no reply, even when the model advises against any change.
  const cases: [answer: unknown, error: string][] = [
    ['I would rather not.', 'The model returned an unreadable response.'],
    [[], 'The model did not return an updated creative direction.'],
    [{ action: 'no_change', reply: ' ' }, 'The model did not explain its recommendation.'],
    [changes({ description: 7 }), 'The model did not return an updated creative direction.'],
    [
      changes({ creativePlatform: { centralIdea: 'Alone' } }),
      'The model did not return a complete creative platform.',
    ],
    [changes({ brandSummary: '' }), 'The model did not return an updated brand summary.'],
    [changes({ colors: [...COLORS, { hex: 'red' }] }), 'The model returned an invalid palette.'],
    [changes({ fonts: [font('Lora'), font('Inter')] }), 'The model returned incomplete font options.'],
    [
      changes({ illustrationSystem: { formLogic: 'Arcs' } }),
      'The model returned incomplete illustration rules.',
    ],
  ]
  // Taken before the loop and compared once after it, so a trace left by any of the refused
  // answers would show, including a new updatedAt.
  const untouched = getBrand(id)
  for (const [answer, error] of cases) {
    openRouter.answerOnce(CHAT_ROUTE, chatAnswer(answer))
    assert.deepEqual(await bridge.refineBrand(id, 'Warmer'), { ok: false, error })
  }
  assert.deepEqual(getBrand(id), untouched)
})

test('a brand that turns to photography forgets its rules for drawing', () => {
  const illustrationSystem = {
    formLogic: 'a',
    lineLogic: 'b',
    colorLogic: 'c',
    textureLogic: 'd',
    spatialLogic: 'e',
    recurringAssets: 'f',
    photoRelationship: 'g',
  }
  const brand = finishedBrand({ illustrationLevel: 80, illustrationSystem })
  // Calls the check of the answer directly, without bridge or model. What comes back holds only
  // the differences from the brand, with the fields that depend on them filled in.
  const changed = (changes: object) =>
    sanitizeRefinement({ ...ANSWER, changes: { ...ANSWER.changes, ...changes } }, brand).changes
  // Level 3 makes the style photographic, and the drawing rules become null even though the answer
  // repeats them in full.
  assert.deepEqual(changed({ illustrationLevel: 3, illustrationSystem }), {
    illustrationLevel: 3,
    imageryStyle: 'photographic',
    illustrationSystem: null,
  })
  // Here the answer names only a style, so the level is derived from it: mixed brings 80 down to
  // 30. The drawing rules stay valid and equal the stored ones, so they are missing from the
  // changes.
  assert.deepEqual(changed({ imageryStyle: 'mixed', illustrationSystem }), {
    illustrationLevel: 30,
    imageryStyle: 'mixed',
  })
})

test('what an instruction asks for decides what happens', async () => {
  const { id } = finishedBrand({ logoFileName: 'mark.png', logoIdea: 'A ring' })
  const untouched = getBrand(id)
  const restart = await refine(id, 'Everything is wrong, start over')
  assert.deepEqual([restart.restartSuggested, restart.changedFields], [true, []])
  // A refinement draws no pictures, so the reply points to the Create image action and nothing in
  // the brand moves.
  const picture = await refine(id, 'Show a dog on the beach')
  assert.match(picture.reply, /Create image/)
  assert.deepEqual([picture.restartSuggested, getBrand(id)], [false, untouched])

  const warmer = await refine(id, 'Warmer colours, please')
  assert.ok(warmer.changedFields.includes('colors') && warmer.brand.colors?.length === COLORS.length)

  const logo = await refine(id, 'Make the logo rounder')
  assert.deepEqual([logo.changedFields, logo.logoError], [['logo'], null])
  assert.notEqual(logo.brand.logoFileName, 'mark.png')
  // The logo step sends more than one chat, so all of them are searched for the one that describes
  // the present logo by its stored idea.
  assert.ok(
    chats().some(({ user }) => /CURRENT LOGO: the last attached image, drawn from: A ring\./.test(user)),
  )
})

test('a logo that fails leaves the rest of the refinement standing', async () => {
  const { id } = finishedBrand({ logoFileName: 'mark.png' })
  // Queues an answer with both a text change and a logo request, then lets the image route refuse
  // with 402. Both answers are used up by one refinement, so they are queued anew for the second
  // call.
  const refineInVain = () => {
    const changes = { ...ANSWER.changes, avoidList: 'gulls' }
    openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ ...ANSWER, changes, logoRequest: 'Rounder' }))
    openRouter.answerOnce(IMAGES_ROUTE, { status: 402, body: { error: { message: 'Insufficient credits' } } })
    return refine(id)
  }
  // The text is kept, the old logo stays in place, and the failure is told in logoError with the
  // model in front. A logo that failed isn't listed among the changed fields.
  const { brand, logoError, changedFields } = await refineInVain()
  assert.deepEqual(
    [logoError, changedFields, brand.avoidList, brand.logoFileName],
    ['recraft/recraft-v4.1-vector: Insufficient credits', ['avoid list'], 'gulls', 'mark.png'],
  )
  // The avoid list already says gulls, so the second run changes nothing at all, and a failed logo
  // alone is no reason to suggest regenerating.
  const again = await refineInVain()
  assert.deepEqual([again.changedFields, again.regenerateSuggested], [[], false])
  // A failed logo must not leave the brand marked as busy, because a busy brand refuses further
  // refinements.
  assert.equal(isBrandGenerationActive(id), false)
})

test('a brand that changed while the model was thinking stays as its owner left it', async () => {
  const preferredFonts = { family: 'Lora', category: 'serif', source: 'google', reason: '' } as const
  // The chats of both rounds add up within one test, so round 0 waits for one and round 1 for two.
  // That works only because a refused refinement sends no further call for the essence.
  for (const [index, patch] of [{ avoidList: 'gulls' }, { preferredFonts }].entries()) {
    const { id } = finishedBrand()
    const release = openRouter.hold(CHAT_ROUTE)
    const refining = bridge.refineBrand(id, 'Warmer colours')
    // The edit has to come after the question was sent. Made earlier, it would be part of the
    // brand that the model is shown, and there would be no conflict.
    await until(() => chats().length === index + 1)
    updateBrand(id, patch)
    const edited = getBrand(id)
    release()
    assert.deepEqual(await refining, {
      ok: false,
      error: 'The brand changed while refining. Please try again with the latest version.',
    })
    assert.deepEqual(getBrand(id), edited)
  }
})

test('a picture that is disliked meanwhile stays so, and the refinement isn’t lost', async () => {
  // Unlike an edit of the brand's own fields, a dislike is no conflict: the refinement goes
  // through, and the picture list it was started with must not overwrite the newer one.
  const { id } = finishedBrand({ moodImages: [moodImage('a')] })
  const changes = { ...ANSWER.changes, avoidList: 'gulls' }
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ ...ANSWER, changes }))
  const release = openRouter.hold(CHAT_ROUTE)
  const refining = refine(id)
  await until(() => chats().length === 1)
  updateBrand(id, { moodImages: [moodImage('a', { disliked: true })] })
  release()
  const { brand } = await refining
  assert.deepEqual([brand.avoidList, brand.moodImages?.[0]?.disliked], ['gulls', true])
})

test('colours may get other names meanwhile: these stay where their colours do', async () => {
  const { id } = finishedBrand()
  const [linen, slate, ember, ...others] = COLORS
  // The answer gives Ember a new hex and a new name, while the owner renames Linen to Flour and
  // Ember to Coal. Linen keeps its hex, so Flour stays; the hex of Ember is replaced, so Coal goes
  // with it and Dark ember takes its place.
  const colors = [linen, slate, { ...ember, hex: '#b3401a', name: 'Dark ember' }, ...others]
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ ...ANSWER, changes: { ...ANSWER.changes, colors } }))
  const release = openRouter.hold(CHAT_ROUTE)
  const refining = refine(id)
  await until(() => chats().length === 1)
  const named = [{ ...linen, name: 'Flour' }, slate, { ...ember, name: 'Coal' }, ...others]
  updateBrand(id, { colors: named })
  release()
  const { brand } = await refining
  assert.deepEqual(
    brand.colors?.map(({ name }) => name),
    ['Flour', 'Slate', 'Dark ember', 'Fern', 'Elder'],
  )
})

test('a refinement reaches the brand also when the disk takes nothing for a while', async () => {
  const { id } = finishedBrand()
  const changes = { ...ANSWER.changes, avoidList: 'gulls' }
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ ...ANSWER, changes }))
  const release = openRouter.hold(CHAT_ROUTE)
  const refining = refine(id)
  await until(() => chats().length === 1)
  // The answer is let go while writes are refused, so the first attempt to save it fails. It has
  // to be saved once the disk takes writes again, without a second instruction from the user.
  await whileDiskRefuses(release)
  assert.equal((await refining).brand.avoidList, 'gulls')
})

/**
 * Changes text, sliders, level, colours, fonts and logo at once, which gives an undo something to
 * restore in every kind of field. Each hex has its last digit set to 0, for example #33475b to
 * #334750; none of the five ends in 0 already, so all of them differ.
 */
const LOUDER = {
  ...ANSWER,
  changes: {
    creativePlatform: { ...PLATFORM, humanEnergy: 'loud' },
    description: 'Loud mornings.',
    brandSummary: 'We shout.',
    sliders: { traditionInnovation: 100, calmBold: 100, communityIndividual: 100 },
    illustrationLevel: 40,
    colors: COLORS.map((color) => ({ ...color, hex: color.hex.replace(/.$/, '0') })),
    fonts: [font('Spectral'), font('Manrope'), font('Anton')],
    avoidList: 'gulls',
  },
  logoRequest: 'Rounder',
}

/**
 * Hands back the change that a refinement returned, which tells the bridge which refinement to
 * take back.
 */
async function undo(id: string, { change }: Awaited<ReturnType<typeof refine>>): Promise<Brand> {
  const answer = await bridge.undoBrandRefinement(id, change)
  return answer.ok ? answer.brand : assert.fail(answer.error)
}

test('an undone refinement leaves the brand as it was, its new logo can still be chosen, and nothing is ordered', async () => {
  const original = finishedBrand({
    logoFileName: 'mark.png',
    logoIdea: 'A ring',
    logoSummary: 'Round',
    logoVariants: { negative: 'white.svg' },
    preferredColors: [{ hex: '#d9572b', role: 'accent' }],
    preferredFonts: { family: 'Lora', category: 'serif', source: 'google', reason: '' },
    fonts: [font('Lora'), font('Inter'), font('Syne')] as Brand['fonts'],
  })
  const { id } = original
  // The essence must exist before the first refinement, so that the end of the test can show the
  // same one in force again without a new call.
  await resolveBrandEssence(original)
  const essence = currentBrandEssence(id)

  openRouter.answerOnce(CHAT_ROUTE, chatAnswer(LOUDER))
  const louder = await refine(id, 'Louder, with a rounder logo')
  // Besides adding rain, this answer carries the original platform, description and summary, so
  // the second refinement also turns the loud texts back. Its undo therefore has to bring the loud
  // ones in again.
  openRouter.answerOnce(
    CHAT_ROUTE,
    chatAnswer({ ...ANSWER, changes: { ...ANSWER.changes, avoidList: 'rain' } }),
  )
  const dry = await refine(id, 'No rain')
  const calls = chats().length
  // The newest step is undone first, and each result is compared with the whole brand as it stood
  // before that step. Only updatedAt may differ, because undoing is a write of its own.
  for (const [step, earlier] of [
    [dry, louder.brand],
    [louder, original],
  ] as const) {
    const undone = await undo(id, step)
    assert.deepEqual(undone, { ...earlier, updatedAt: undone.updatedAt })
  }
  assert.equal(currentBrandEssence(id), essence)
  assert.equal(chats().length, calls)
  const logos = await listBrandLogos(id)
  assert.ok(logos.some(({ fileName }) => fileName === louder.brand.logoFileName))
})

test('an undone refinement leaves what was changed since', async () => {
  const { id, sliders } = finishedBrand({ logoFileName: 'mark.png' })
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer(LOUDER))
  // The texts are saved before the logo is drawn. Holding the image route opens that gap, and the
  // wait for gulls proves that the first part has been stored before the owner edits it.
  const release = openRouter.hold(IMAGES_ROUTE)
  const refining = refine(id, 'Louder, with a rounder logo')
  await until(() => getBrand(id)?.avoidList === 'gulls')
  // While the logo is being drawn.
  updateBrand(id, { avoidList: 'gulls and cats' })
  release()
  const louder = await refining
  const [linen, ...others] = louder.brand.colors ?? []
  const own = { ...linen!, hex: '#ffffff' }
  // One colour, one slider, the archetype and the logo are changed after the refinement. The undo
  // has to tell these apart from the values that are still the refinement's own.
  updateBrand(id, {
    colors: [own, ...others],
    sliders: { ...louder.brand.sliders, calmBold: 10 },
    archetype: 'sage',
    logoFileName: 'one.png',
  })
  const undone = await undo(id, louder)
  assert.deepEqual(
    [undone.avoidList, undone.archetype, undone.logoFileName, undone.description],
    ['gulls and cats', 'sage', 'one.png', 'Warm evenings.'],
  )
  // Colours are taken back one by one: the white the owner set stays first, and the other four
  // return to their old hex. Sliders work the same way, so calmBold keeps its 10.
  assert.deepEqual(undone.colors, [own, ...COLORS.slice(1)])
  assert.deepEqual(undone.sliders, { ...sliders, calmBold: 10 })
})

test('a new build ends the way back to the brand before it, unless that returns', async () => {
  const { id, sliders } = finishedBrand({ moodImages: [moodImage('old')] })
  updateBrand(id, { companyDescription: 'We bake bread for the harbour. '.repeat(20) })
  setBrandStatus(id, 'done')
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer(LOUDER))
  const louder = await refine(id)
  // Runs a build and tries the undo in the middle of it. The held chat keeps the build going for
  // that long, and the undo is accepted but must leave the sliders as they are.
  const build = async () => {
    const release = openRouter.hold(CHAT_ROUTE)
    assert.ok((await bridge.generateBrand(id)).ok)
    assert.deepEqual((await undo(id, louder)).sliders, louder.brand.sliders)
    release()
    await until(() => !isBrandGenerationActive(id))
  }

  // A palette without colours lets this build come to nothing, so the earlier brand is back and
  // its undo works again.
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer({ colors: [] }))
  await build()
  assert.deepEqual((await undo(id, louder)).sliders, sliders)
  // The undo has just reset the sliders. They are made loud again, since otherwise the last check
  // could not tell an undo that did nothing from one that worked.
  updateBrand(id, { sliders: louder.brand.sliders })
  await build()
  assert.equal(getBrand(id)?.buildState?.stage, 'palette_review')
  assert.deepEqual((await undo(id, louder)).sliders, louder.brand.sliders)
})

test('an earlier logo whose files are gone takes nobody’s place', async () => {
  // The file of this logo was never written. Undoing would point the brand at a missing picture,
  // so the new logo stays while the avoid list returns to empty.
  const { id } = finishedBrand({ logoFileName: 'gone.png' })
  openRouter.answerOnce(CHAT_ROUTE, chatAnswer(LOUDER))
  const louder = await refine(id)
  const { logoFileName, avoidList } = await undo(id, louder)
  assert.deepEqual([logoFileName, avoidList], [louder.brand.logoFileName, ''])
})

test('a refinement that cannot begin asks no model', async () => {
  // A single picture in processing is enough for the brand to count as being generated. The blank
  // instruction is tried on this same brand, which shows that the instruction is checked before
  // the running work.
  const drawing = finishedBrand({ moodImages: [moodImage('a', { status: 'processing', fileName: null })] })
  const cases: [id: string, instruction: string, error: string][] = [
    ['', 'Warmer', 'Invalid id.'],
    [drawing.id, ' ', 'An instruction is required.'],
    ['nobody', 'Warmer', 'Brand not found.'],
    [drawing.id, 'Warmer', 'Wait for brand generation to finish before refining.'],
  ]
  for (const [id, instruction, error] of cases) {
    assert.deepEqual(await bridge.refineBrand(id, instruction), { ok: false, error })
  }
  assert.equal(chats().length, 0)
})
