import type { BrandWorldKey, HowUsed } from '#shared/brands/brand-plan.ts'
import { type Trade, tradeOf } from './brand-models/trades.ts'
import { seeded } from './seeded.ts'

export interface DecisionRequest {
  model: string
  state: unknown
  questions: Record<
    string,
    { type: string; instructions: string; criteria: Record<string, string> | string[] }
  >
}

/** The kind of business that a trade is. */
const BUSINESSES: Record<Trade['name'], { world: BrandWorldKey; howUsed: HowUsed }> = {
  food: { world: 'food_drink', howUsed: 'consumed' },
  care: { world: 'packaged_product', howUsed: 'held' },
  clothes: { world: 'worn_product', howUsed: 'worn' },
  software: { world: 'digital_product', howUsed: 'on_screen' },
  places: { world: 'place', howUsed: 'experienced_in_place' },
  building: { world: 'field_service', howUsed: 'used_in_space' },
  advice: { world: 'people_service', howUsed: 'none' },
  making: { world: 'object_product', howUsed: 'held' },
}

/** A yes must be this many words nearer to the facts than a no. */
const CLEAR_YES = 2

/** Decides for what shares the most words with the facts. Where these say nothing, a score is good but not the best. */
export function replyToDecisions({ state, questions }: DecisionRequest): Record<string, unknown> {
  const { request, post, brand } = state as {
    request?: string
    post?: { brief: string }
    brand?: { industry?: string; brief?: string }
  }
  const business = brand && BUSINESSES[tradeOf(brand.brief ?? '', brand.industry).name]
  // What the brand is like would give all of its posts the same looks.
  const facts = new Set(wordsOf(textsIn(post ?? state)))
  const likeness = (text: string) => wordsOf(text).filter((word) => facts.has(word)).length
  const answers = Object.entries(questions).map(([id, { type, instructions, criteria }]) => {
    if (request !== undefined) return [id, replyToWish(request, id, instructions)]
    if (instructions.includes('the prompt for slot '))
      return [id, { noul: failsGate(instructions, state) ? 0.9 : 0.1 }]
    if (business && (id === 'world' || id === 'howUsed')) {
      return [id, { choice: business[id], confidence: 0.9, probabilities: { [business[id]]: 0.9 } }]
    }
    const options = Object.entries(criteria).map(([key, text]) => ({
      key,
      likeness: post && id === 'structure' ? seeded(post.brief + key).number() : likeness(`${key} ${text}`),
    }))
    if (type === 'noul') {
      const [yes = 0, no = 0] = ['true', 'false'].map(
        (key) => options.find((option) => option.key === key)?.likeness,
      )
      return [id, { noul: yes - no >= CLEAR_YES ? 0.9 : 0.1 }]
    }
    const total = options.reduce((sum, option) => sum + Math.exp(option.likeness), 0)
    const probabilities = Object.fromEntries(
      options.map((option) => [option.key, Math.exp(option.likeness) / total]),
    )
    const [best, next] = options.toSorted((a, b) => b.likeness - a.likeness)
    const confidence = probabilities[best?.key ?? ''] ?? 0
    if (type === 'choice') return [id, { choice: best?.key, confidence, probabilities }]
    const undecided = best?.likeness === next?.likeness
    return [id, { score: undecided ? Math.floor(options.length / 2) : Number(best?.key), confidence }]
  })
  return Object.fromEntries(answers)
}

/** A user's wish for more pictures of a brand is read by its own words, whatever the brand is like. */
function replyToWish(request: string, id: string, instructions: string): Record<string, unknown> {
  if (id === 'wantsLogo') return { noul: /logo/i.test(request) ? 0.9 : 0.1 }
  if (id === 'count') {
    const amount = ['one', 'two', 'three'].findIndex((word) =>
      request.toLowerCase().split(' ').includes(word),
    )
    return { score: amount === -1 ? 3 : amount }
  }
  const [, family = ''] = instructions.split('? ')
  const asked = wordsOf(request)
  return { score: wordsOf(family).some((word) => asked.includes(word)) ? 3 : 0 }
}

/** Prompts are fine unless one asks for what nobody wants to read. */
function failsGate(question: string, state: unknown): boolean {
  const slot = Number(/the prompt for slot (\d+)/.exec(question)?.[1])
  const { prompts } = state as { prompts: { slot: number; prompt: string }[] }
  const prompt = prompts.find((each) => each.slot === slot)?.prompt ?? ''
  return question.endsWith('ask for placeholder text?') && /lorem ipsum/i.test(prompt)
}

/** What the facts say, without the names of their fields. */
function textsIn(facts: unknown): string {
  if (typeof facts === 'object' && facts !== null) return Object.values(facts).map(textsIn).join(' ')
  return typeof facts === 'string' ? facts : ''
}

/** The beginnings of the longer words, so that a bakery is like a baker. */
function wordsOf(text: string): string[] {
  return [...new Set(text.toLowerCase().match(/\p{L}{5,}/gu))].map((word) => word.slice(0, 5))
}
