/*
 * Covers both ends of prompt enrichment: the system text built from a classification and its
 * context, and the model's reply turned into a summary followed by labelled lines. The context can
 * take parts away as well as add them, so several tests compare a variant with the plain brief.
 * Labels dropped from the brief for an isolated subject are dropped from the reply too, in case
 * the model sends them anyway.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { NEUTRAL_CLASSIFICATION, type PromptClassification } from '#shared/prompt/prompt-classification.ts'
import {
  assembleEnrichedPrompt,
  buildEnrichSystem,
  clip,
  type EnrichContext,
} from '#shared/prompt/prompt-enrich.ts'
import { FAMILY_GUIDANCE, getPromptProfile } from '#shared/prompt/prompt-profiles.ts'

const BARE: EnrichContext = { transparentBg: false, styled: false, modelId: null }
const ANNA = { name: 'Anna', outfit: 'grey coat; black boots' }

function classified(id: string, flags: Partial<PromptClassification['flags']> = {}): PromptClassification {
  const profile = getPromptProfile(id)
  assert.ok(profile)
  return {
    profile,
    family: profile.family,
    confidence: 1,
    flags: { ...NEUTRAL_CLASSIFICATION.flags, ...flags },
  }
}

function labels(system: string): string | undefined {
  // Gives undefined when the line is missing, so a comparison with a label list then fails.
  return /^Labels, in order: (.*)\.$/m.exec(system)?.[1]
}

test('a prompt is briefed by its type', () => {
  const system = buildEnrichSystem(classified('food'), BARE)
  assert.equal(labels(system), 'INGREDIENTS, PREPARATION, ARRANGEMENT, SURFACE, VIEW, LIGHT, FOCUS')
  assert.ok(system.includes(FAMILY_GUIDANCE.photo) && system.includes('steam only for food hot enough'))
  // The g flag collects every heading, so this also proves that a bare context adds no second
  // section.
  assert.equal(system.match(/^## .*$/gm)?.join(), '## Image type: Food photograph')
  assert.match(labels(buildEnrichSystem(classified('documentary'), BARE)) ?? '', /AVAILABLE LIGHT/)
})

test('an isolated subject gets no lines about its surroundings', () => {
  const system = buildEnrichSystem(classified('food'), { ...BARE, transparentBg: true })
  // SURFACE is gone from the list that the same profile has above.
  assert.equal(labels(system), 'INGREDIENTS, PREPARATION, ARRANGEMENT, VIEW, LIGHT, FOCUS')
  assert.match(system, /^## Isolated subject/m)

  const reply = JSON.stringify({
    summary: 'A pear.',
    fields: [
      { label: 'Surface', value: 'oak' },
      { label: 'view', value: 'close' },
    ],
  })
  assert.equal(assembleEnrichedPrompt(reply, { transparentBg: true }), 'A pear.\nVIEW: close')
  // Labels in plain text are filtered like JSON fields. When nothing is left the result is an
  // empty string, not an error.
  assert.equal(assembleEnrichedPrompt('SETTING: a beach\nSURFACE: sand', { transparentBg: true }), '')
})

test('a saved style decides how the image is made', () => {
  const style = { type: 'illustration', directive: 'Ink on newsprint.', compositionHint: '' }
  const system = buildEnrichSystem(classified('linocut'), { ...BARE, style })
  assert.match(system, /^## Image type: Illustration$/m)
  // The saved style replaces the linocut profile, so the labels cover just what is shown and leave
  // the technique to the directive.
  assert.equal(labels(system), 'SUBJECT, RELATIONSHIPS, COMPOSITION')
  assert.ok(!system.includes(FAMILY_GUIDANCE.illustration) && !system.includes('gouge'))
  assert.match(system, /A saved illustration style is attached .* at generation: Ink on newsprint\.$/m)

  // Here a style is known to be attached but its content is not given, so the brief can merely
  // mention it.
  const unread = buildEnrichSystem(NEUTRAL_CLASSIFICATION, { ...BARE, styled: true })
  assert.match(unread, /^## Image type: General image$/m)
  assert.match(unread, /^A saved style is attached/m)
})

test('people are cast, kept out or left to the attached character', () => {
  const casting = /cast them: an age range/
  const noPeople = /Add no people/
  const open = buildEnrichSystem(classified('portrait', { hasPeople: true }), BARE)
  const empty = buildEnrichSystem(classified('portrait'), BARE)
  const character = buildEnrichSystem(classified('portrait'), { ...BARE, character: ANNA })
  // The hasPeople flag switches between the two instructions. An attached character silences both,
  // even though the flag is false in that case.
  assert.deepEqual([casting.test(open), noPeople.test(open)], [true, false])
  assert.deepEqual([casting.test(empty), noPeople.test(empty)], [false, true])
  assert.deepEqual([casting.test(character), noPeople.test(character)], [false, false])
  assert.match(character, /Their reference outfit: grey coat; black boots\. Unless/)
})

test('every kind of reply becomes the same readable lines', () => {
  // The label has a colon of its own, the value has spare spaces, one field is empty and one is no
  // object. Just the first may survive, tidied.
  const fields = [{ label: 'idea:', value: ' one  red dot ' }, { label: 'LAYOUT', value: '' }, 'noise']
  const json = JSON.stringify({ summary: 'A poster.\n', fields })
  // JSON may come bare or fenced after some prose, and plain text may run its labels together on
  // one line. AVAILABLE LIGHT must stay one label and not break before LIGHT. A question mark
  // inside quotes does not make a reply a question.
  const cases: [reply: string, prompt: string][] = [
    [json, 'A poster.\nIDEA: one red dot'],
    [`Here it is:\n\`\`\`JSON\n${json}\n\`\`\``, 'A poster.\nIDEA: one red dot'],
    [
      'A market at noon. IDEA: shade AVAILABLE LIGHT: awnings glow',
      'A market at noon.\nIDEA: shade\nAVAILABLE LIGHT: awnings glow',
    ],
    ['AVAILABLE LIGHT: awnings', 'AVAILABLE LIGHT: awnings'],
    ['A poster that says "Hungry?" in red.', 'A poster that says "Hungry?" in red.'],
    ['A poster that says „Hungrig?“ in red.', 'A poster that says „Hungrig?“ in red.'],
  ]
  for (const [reply, prompt] of cases) {
    assert.equal(assembleEnrichedPrompt(reply, { transparentBg: false }), prompt)
  }
  // Broken JSON and a question back to the user must throw, or they would end up as the prompt.
  for (const reply of ['{"summary": "A post', 'Sorry, could you tell me more about it first?']) {
    assert.throws(
      () => assembleEnrichedPrompt(reply, { transparentBg: false }),
      /^Error: The enrichment reply was incomplete\. Try again\.$/,
    )
  }
})

test('a long text is cut between words', () => {
  // Whitespace is folded first: nine characters give 'one two t', which goes back to the last
  // space. The ellipsis comes on top of the limit.
  assert.equal(clip('one two\nthree', 9), 'one two…')
  assert.equal(clip('unbreakable', 4), 'unbr…')
  // The one space is at the start, and going back to it would lose nearly the whole text, so the
  // cut falls inside the long run: 6 + 100 = 106.
  assert.equal(clip(`Lunet ${'夜'.repeat(200)}`, 106), `Lunet ${'夜'.repeat(100)}…`)
  assert.equal(clip(' one  two ', 7), 'one two')
})
