/*
 * Finds the backdrop colour for an image that will be cut out by chroma key, by having a model
 * decide which of the four colours its subject contains least. Orders come in through
 * `keyColorForOrder`, which shares one choice between equal requests and leaves the asking to
 * `chooseKeyColor`. An answer that can't be used leads to magenta and not to an error. What was
 * answered and which colour was taken travel along as JSON.
 */
import { decide, type DecisionRecord } from '#main/spending/models/decisions.ts'
import type { DecisionAnswers } from '#shared/account/decisions.ts'
import { DEDUPE_WINDOW_MS } from '#shared/account/spend-limits.ts'
import type { GenerationSource } from '#shared/generation/generation-records.ts'
import { isKeyColorName, type KeyColorName } from '#shared/generation/key-colors.ts'
import { isRecord } from '#shared/records.ts'

const TIMEOUT_MS = 8_000
const FALLBACK: KeyColorName = 'magenta'

/**
 * Sent to the model as the description of each choice. The `Record` type demands a text for every
 * `KeyColorName`, so a new colour doesn't compile without one.
 */
const CRITERIA: Record<KeyColorName, string> = {
  magenta:
    'Magenta (#FF00FF). Safe unless the subject contains pink, magenta, fuchsia, purple, violet, lilac or hot red-pink tones. The default for people, skin, food, wood, greenery and most products.',
  green:
    'Chroma green (#00FF00). Safe unless the subject contains green, lime, olive, mint, teal, foliage, plants or yellow-green tones. Best when the subject is pink, purple, magenta, red or blue.',
  blue: 'Blue (#0000FF). Safe unless the subject contains blue, navy, denim, cobalt, violet, sky or water tones. Best when the subject has both pink or purple and green.',
  yellow:
    'Yellow (#FFFF00). Safe unless the subject contains yellow, gold, orange, amber, blonde hair, skin tones, wood or beige. Best when the subject has pink or purple together with green or blue.',
}

const INSTRUCTIONS =
  'The subject described in image_prompt will be generated on a flat backdrop of one colour and then cut out by chroma key. Which backdrop colour is least present in the subject itself (clothing, materials, hair, skin, product and brand colours), so that the key removes only the backdrop?'

export interface KeyColorChoice {
  color: KeyColorName
  /** How it was chosen, as readable JSON for the generation record. */
  decision: string
}

export interface KeyColorRequest {
  prompt: string
  source: GenerationSource
  brandIds?: string[] | undefined
}

/** The background colour that the subject of a prompt wears least. Without a usable answer it is magenta. */
export async function chooseKeyColor(request: KeyColorRequest): Promise<KeyColorChoice> {
  const prompt = request.prompt.trim()
  if (!prompt) return choice(FALLBACK, { error: 'Empty prompt.' })
  const decision = await decide({
    state: { image_prompt: prompt },
    questions: { key: { type: 'choice', instructions: INSTRUCTIONS, criteria: CRITERIA } },
    taskLabel: 'Transparent background key colour',
    source: request.source,
    prompt,
    brandIds: request.brandIds,
    forImage: true,
    timeoutMs: TIMEOUT_MS,
    // Null means valid. The check reads the answer just as the code below does, so both agree on
    // what is usable.
    validate: (answers) => (chosenColor(answers) ? null : 'Decision response had no usable choice.'),
  })
  // Kept for a failed decision too, if it has a raw answer, so that the record shows the answer
  // next to the error.
  const detail = decision.raw ? detailOf(decision.raw) : {}
  const color = decision.ok ? chosenColor(decision.answers) : null
  if (color) return choice(color, detail)
  const error = decision.ok ? '' : decision.error
  console.warn('[key-color]', error, 'Keying against magenta.')
  return choice(FALLBACK, { ...detail, error })
}

/**
 * Holds promises and not finished colours, so a second order that arrives during the choice waits
 * for the same one.
 */
const recentChoices = new Map<string, Promise<KeyColorChoice>>()

/**
 * The colour for an order of images. As long as a repeated order counts as the same one, it gets the same colour:
 * with another colour the second click would be a second order, and paid.
 */
export function keyColorForOrder(request: KeyColorRequest): Promise<KeyColorChoice> {
  // Brand ids count in their given order, so `['a','b']` and `['b','a']` are two entries. The
  // source isn't part of the key.
  const key = JSON.stringify([request.prompt.trim(), request.brandIds ?? []])
  const earlier = recentChoices.get(key)
  if (earlier) return earlier
  const choosing = chooseKeyColor(request)
  recentChoices.set(key, choosing)
  // The window starts once the choice has settled, not when it was asked for. Passed for both
  // outcomes, so a rejected choice doesn't stay in the map, and `unref` lets the process end
  // before the timer fires.
  const forgetLater = () => void setTimeout(() => recentChoices.delete(key), DEDUPE_WINDOW_MS).unref()
  choosing.then(forgetLater, forgetLater)
  return choosing
}

function chosenColor(answers: DecisionAnswers): KeyColorName | null {
  const chosen = answers['key']?.choice
  return isKeyColorName(chosen) ? chosen : null
}

function detailOf({ model, answers, usage }: DecisionRecord): object {
  return { model, answer: (isRecord(answers) && answers['key']) || null, usage }
}

/**
 * `used` can differ from `answer` in the same JSON, namely when the fallback stepped in.
 */
function choice(color: KeyColorName, detail: object): KeyColorChoice {
  return { color, decision: JSON.stringify({ ...detail, used: color }, null, 2) }
}
