/*
 * Turns the raw answer of a desk into directions for the board's slots, with an error for each
 * slot that can't be used. The loop follows the slots that were ordered, not the answer, so
 * directions keep the slots' order and surplus entries are ignored. Prompts are strictly checked,
 * while a bad type, title, product or render mode is replaced by a usable value. Prompts get their
 * hex codes locked first, then a closing sentence and, unless it is a photo, a render mode line.
 */
import type { BrandMedium } from '#shared/brands/brand-medium.ts'
import type { BoardSlot } from '#shared/brands/brand-plan.ts'
import { isRecord, oneOf, textOrEmpty, textStart } from '#shared/records.ts'
import {
  type DepartmentDirection,
  type DirectionRun,
  RENDER_MODES,
  type RenderMode,
} from './direction-run.ts'
import { lockPromptHexes } from './palette-lock.ts'

export const CASE_STUDY_TAIL =
  'Top-tier brand case-study aesthetic; ownable, intentional, art-directed, emotionally alive; never stock; no watermarks, no UI chrome.'
export const CLEAN_TAIL = 'No logos, no text, no lettering, no labels, no watermarks.'

/** Wider than what the desks are asked for: a good prompt is not thrown away over a few words. */
const MIN_PROMPT_WORDS = 70
const MAX_PROMPT_WORDS = 210
const TITLE_MAX_CHARS = 80

/**
 * Without the g flag, `test` keeps no position between calls, so one shared pattern gives each
 * prompt the same verdict.
 */
const PLACEHOLDER_COPY = /\b(?:lorem ipsum|placeholder|dummy text|sample text|filler text)\b/i

export interface DepartmentResult {
  directions: DepartmentDirection[]
  /** An answer counts only without any. */
  errors: string[]
}

/** Reads what a desk wrote for its slots. `types` are the keys that the desk offers. */
export function validateDepartmentResult(
  answer: unknown,
  slots: readonly BoardSlot[],
  types: readonly string[],
  run: DirectionRun,
): DepartmentResult {
  const prompts = isRecord(answer) ? answer['prompts'] : null
  if (!Array.isArray(prompts)) return { directions: [], errors: ['"prompts" must be an array.'] }
  const items = itemsBySlot(prompts)
  const result: DepartmentResult = { directions: [], errors: [] }
  const used = new Set<string>()
  for (const slot of slots) {
    const item = items.get(slot.slot)
    // The texts are joined straight to the slot number, so they bring their own colon or space, as
    // in "slot 3 is missing." An empty string means the prompt passed.
    const error = item ? promptError(textOrEmpty(item['prompt']).trim()) : ' is missing.'
    if (!item || error) {
      result.errors.push(`slot ${slot.slot}${error}`)
      continue
    }
    const type = chooseType(textOrEmpty(item['type']).trim(), types, used)
    used.add(type)
    result.directions.push(readDirection(item, slot, type, run))
  }
  return result
}

/**
 * The first entry for a slot wins. A number written as a string, such as "3", is accepted;
 * fractions and text that isn't a number are dropped.
 */
function itemsBySlot(prompts: readonly unknown[]): Map<number, Record<string, unknown>> {
  const items = new Map<number, Record<string, unknown>>()
  for (const item of prompts.filter(isRecord)) {
    const slot = Number(item['slot'])
    if (Number.isInteger(slot) && !items.has(slot)) items.set(slot, item)
  }
  return items
}

function promptError(prompt: string): string {
  if (!prompt) return ': the prompt is empty.'
  // Counts correctly only for trimmed text, as a leading space would add an empty word. 70 words
  // pass and 69 don't.
  const words = prompt.split(/\s+/).length
  if (words < MIN_PROMPT_WORDS || words > MAX_PROMPT_WORDS) {
    return `: the prompt has ${words} words; write 90 to 170.`
  }
  return PLACEHOLDER_COPY.test(prompt)
    ? ': the prompt asks for placeholder copy; spell a real phrase or ask for no text.'
    : ''
}

/** Each type once, as long as there are enough of them. */
function chooseType(given: string, types: readonly string[], used: ReadonlySet<string>): string {
  // With the types a and b, three slots that all answer a get a, b and then a again, since nothing
  // is free for the third. A blank answer would become "custom" there.
  const free = types.filter((type) => !used.has(type))
  return free.find((type) => type === given) ?? free[0] ?? (given || 'custom')
}

/**
 * The logo needs both the slot's permission and a literal true; the string "true" doesn't count.
 */
function readDirection(
  item: Record<string, unknown>,
  slot: BoardSlot,
  type: string,
  run: DirectionRun,
): DepartmentDirection {
  const { brand, medium, request } = run
  const renderMode = chooseRenderMode(item['renderMode'], medium, request !== null)
  const product = chooseProduct(item['product'], slot, run)
  // A picture that shows a product is always applied, even in a clean slot, and so gets the
  // case-study tail instead of the one that forbids text and logos.
  const kind = product > 0 || slot.kind === 'product' ? 'applied' : slot.kind
  return {
    slot,
    type,
    title: textStart(textOrEmpty(item['title']).trim(), TITLE_MAX_CHARS) || type,
    prompt: finishPrompt(
      lockPromptHexes(textOrEmpty(item['prompt']).trim(), brand.colors),
      kind === 'clean' ? CLEAN_TAIL : CASE_STUDY_TAIL,
      renderMode,
    ),
    product,
    kind,
    renderMode,
    useLogo: slot.useLogoAllowed && item['useLogo'] === true,
  }
}

/** Only the desk knows which product a wish is about: the plan was made before anybody had read it closely. */
function chooseProduct(given: unknown, slot: BoardSlot, { request, shots }: DirectionRun): number {
  if (request === null) return slot.product
  // Products count from 1, so 2 means `shots[1]`. Zero, fractions, text and numbers past the end
  // find no shot and give 0, which stands for no product.
  return shots[Number(given) - 1] ? Number(given) : 0
}

/** Only a user's request may leave the brand's medium. */
function chooseRenderMode(given: unknown, { mode }: BrandMedium, requested: boolean): RenderMode {
  if (mode === 'photographic' && !requested) return 'photo'
  const usual = { photographic: 'photo', hybrid: 'hybrid', 'illustration-led': 'illustration' } as const
  const asked = oneOf(given, RENDER_MODES, usual[mode])
  // An illustration-led brand may still get a hybrid picture, but a photo only on request. An
  // unknown mode has already become the medium's usual one.
  return mode === 'illustration-led' && asked === 'photo' && !requested ? 'illustration' : asked
}

function finishPrompt(prompt: string, tail: string, renderMode: RenderMode): string {
  // A model that copied the tail word for word doesn't get it twice.
  const ended = prompt.includes(tail) ? prompt : `${prompt} ${tail}`
  return renderMode === 'photo' ? ended : `${ended}\n\nRENDER MODE: ${renderMode}.`
}
