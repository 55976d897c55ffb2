/*
 * Follows what a prompt box holds into the batches that are sent, their price and the room for
 * references. Prompts, brand and style meet in buildPromptSubmits, whose batches hold the words
 * for the model, the files to attach and the settings to restore side by side. The limit for
 * references comes from the model's own parameters and is then shared between the user's files and
 * what brand, style and character attach.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import type { AdminModel } from '#shared/maker/admin-models.ts'
import type { ReadyStyle } from '#shared/styles/styles.ts'
import { maxReferences, referenceRoom, referenceWarning } from '#interface/prompt/prompt-references.ts'
import {
  buildPromptSubmits,
  promptCostCents,
  type PromptInputs,
} from '#interface/prompt/prompt-submission.ts'

/**
 * The empty motif and the empty hint must leave no trace in the full prompt.
 */
const style = {
  id: 'noir',
  sheetFileName: 'sheet.png',
  dna: { type: 'photo', recurringMotifs: ['umbrellas', ''] },
  directive: 'High contrast.',
  compositionHint: '',
} as unknown as ReadyStyle

/**
 * A blank prompt, a trailing space and a style sheet that the user has attached as well are there
 * to be sorted out.
 */
const inputs: PromptInputs = {
  prompts: ['a red car', ' ', 'a blue car '],
  generations: 1,
  enriched: false,
  brandId: 'fern',
  style,
  characterId: null,
  ownReferences: ['sheet.png', 'own.png'],
  modelId: 'maker/model',
  aspectRatio: '1:1',
  resolution: '2K',
  quality: null,
  think: false,
  transparent: false,
  withSnapshot: true,
}

test("the style sheet goes last and once, the logo before it, and the snapshot holds the user's own", () => {
  const batches = buildPromptSubmits(inputs, { essence: 'Calm and green.', logoFileName: 'brand-logo-1.png' })
  assert.deepEqual(
    batches.map(({ prompt }) => prompt),
    ['a red car', 'a blue car'],
  )
  const [batch] = batches
  assert.deepEqual(batch?.referenceFileNames, ['own.png', 'brand-logo-1.png', 'sheet.png'])
  assert.deepEqual(batch?.promptBar, {
    referenceFileNames: ['own.png'],
    brandId: 'fern',
    attachBrandLogo: true,
    styleId: 'noir',
  })
  assert.match(
    batch?.fullPrompt ?? '',
    /^a red car\n\nCalm and green\.\n\nThe saved style decides .+\n\nSTYLE REFERENCE: .*surface, grain and light.*\nSTYLE: High contrast\.\nLeave out umbrellas unless the request asks for them\.$/,
  )
})

test('without brand and style the prompt goes alone', () => {
  const [batch] = buildPromptSubmits({ ...inputs, brandId: null, style: null, ownReferences: [] }, null)
  // The keys must be absent altogether; a key that holds undefined would fail here.
  assert.ok(batch && !('fullPrompt' in batch) && !('styleId' in batch) && !('quality' in batch))
  assert.deepEqual([batch.referenceFileNames, batch.brandIds], [[], []])
})

test('the price counts every run, and the references once', () => {
  const cost = (changes: object) =>
    promptCostCents({ priceCents: 4, runs: 4, hasReferences: true, checkedPrompts: 1, ...changes })
  // Four runs at 4 cents make 16. The references bring that to 21, not four times over, and the
  // check to 22.
  assert.equal(cost({}), 22)
  assert.equal(cost({ hasReferences: false }), 16)
  assert.equal(cost({ checkedPrompts: 0 }), 21)
  assert.equal(cost({ priceCents: 0 }), null)
})

test('a model takes as many references as it says, and the box tells what is too much', () => {
  const model = (parameters: object | null) => ({ supportedParameters: parameters }) as AdminModel
  assert.equal(maxReferences(null), 10)
  assert.equal(maxReferences(model(null)), 0)
  assert.equal(maxReferences(model({ input_references: {} })), 10)
  assert.equal(maxReferences(model({ input_references: { max: 3.7 } })), 3)
  assert.equal(maxReferences(model({ input_references: { max: 16 } })), 10)

  const attached = { brandLogo: true, styleSheet: true, character: true }
  const none = { brandLogo: false, styleSheet: false, character: false }
  // The three attachments take four places of ten; with a limit of three the room stops at 0
  // instead of going below.
  assert.equal(referenceRoom(10, attached), 6)
  assert.equal(referenceRoom(3, attached), 0)
  // Two own files and a character already exceed three, so a character counts for more than one
  // place.
  const cases = [
    [referenceWarning(0, 0, none), null],
    [referenceWarning(0, 0, attached), 'promptBox.styleUnsupported'],
    [referenceWarning(0, 0, { ...none, brandLogo: true }), 'promptBox.brandLogoUnsupported'],
    [referenceWarning(0, 1, none), 'promptBox.referencesUnsupported'],
    [referenceWarning(3, 3, none), null],
    [referenceWarning(3, 2, { ...none, character: true }), 'promptBox.referenceLimit'],
    [referenceWarning(3, 3, { ...none, brandLogo: true }), 'promptBox.brandLogoReferenceLimit'],
  ]
  for (const [warning, expected] of cases) assert.equal(warning, expected)
})

test('one bad setting does not cost the others', async () => {
  // An import at the top would run before this line, and the module would load without a window.
  Object.assign(globalThis, { window: {} })
  const { sanitizePromptBarSettings } = await import('#interface/prompt/prompt-bar-settings.ts')
  // think is a number, so it falls back to false, while the valid 4K stays.
  const stored = {
    modelId: 'maker/model',
    aspectRatio: '21:9',
    generationCount: 3,
    resolution: '4K',
    think: 1,
  }
  assert.deepEqual(sanitizePromptBarSettings(stored), {
    modelId: 'maker/model',
    aspectRatio: '1:1',
    generationCount: 1,
    resolution: '4K',
    quality: 'auto',
    think: false,
  })
})
