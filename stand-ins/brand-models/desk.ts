/*
 * Plays an image desk: reads the numbered slots from the user prompt and the allowed types from
 * the system prompt, and answers with one picture prompt per slot. For each slot it picks a type,
 * decides whether a product is shown, and lets writePrompt join sentences about subject, light,
 * frame and colour. An owner's wish, if there is one, takes the place of the type's idea and
 * decides about the product. All of this rests on the exact wording of the two prompts, so the
 * patterns here must change together with them.
 */
import { type Seeded, seeded } from '../seeded.ts'
import { objectsIn } from '../things.ts'
import { type KnownBrand, lowerFirst, readBrand, withStop } from './known-brand.ts'
import type { Trade } from './trades.ts'

/** One prompt for each slot of the desk, on one of its own types. */
export function replyAsDesk(user: string, system: string): string {
  // The list ends at the first blank line. If the heading or that blank line is missing, there are
  // no types and each slot becomes 'custom' with a quiet scene.
  const list = /TYPES \(choose one per slot\):\n(.*?)\n\n/s.exec(system)?.[1] ?? ''
  const types = [...list.matchAll(/^- ([\w-]+): (.+)$/gm)]
  const brand = readBrand(user)
  const slots = [...user.matchAll(/^- (slot (\d+) · .+)$/gm)]
  const prompts = slots.map(([, line = '', number], index) => {
    const slot = Number(number)
    // Slot and position both grow, so neighbours lie two types apart: slots 1, 2 and 3 with five
    // types take entries 1, 3 and 0. Without types the remainder is NaN, which finds nothing and
    // leaves the defaults.
    const [, type = 'custom', idea = 'A quiet scene.'] = types[(slot + index) % types.length] ?? []
    const product = wantedProduct(user, line)
    // The length of the prompt shifts the titles, so neighbouring slots never share one: slot 3
    // with 1000 characters gives 1003 % 12 = 7, Second Shift. A picture shows either a product or
    // the logo, and product 0 means none.
    return {
      slot,
      type,
      title: TITLES[(slot + user.length) % TITLES.length]?.[brand.language],
      prompt: writePrompt({ idea, line, product, brand, user, system }, seeded(`${slot} ${user}`)),
      renderMode: renderMode(system),
      useLogo: !product,
      product: product?.number ?? 0,
    }
  })
  return JSON.stringify({ prompts })
}

/**
 * Any medium that is not named here counts as photo.
 */
function renderMode(system: string): string {
  if (system.includes('MEDIUM: ILLUSTRATION-LED')) return 'illustration'
  return system.includes('MEDIUM: PHOTO-LED HYBRID') ? 'hybrid' : 'photo'
}

interface Product {
  number: number
  name: string
}

/** A wish names its product itself; otherwise the slot says which one it shows. */
function wantedProduct(user: string, line: string): Product | null {
  // A product's name ends at its first full stop; whatever describes it after that is not compared
  // with the wish.
  const products = [...user.matchAll(/^- product (\d+): ([^.]*)\./gm)].map(([, number, name = '']) => ({
    number: Number(number),
    name,
  }))
  const wish = wishOf(user)?.toLowerCase()
  const proposed = products.find(({ number }) => line.includes(`product: ${number}`))
  if (wish === undefined) return proposed ?? null
  // One word of three letters or more is enough, also inside a longer one: "Oak Stool" is found in
  // "two stools by the sea". A Polish letter splits a word here, but the rest, as "wieca" from
  // "świeca", is still found in the same word of the wish.
  const named = products.find(({ name }) =>
    name
      .toLowerCase()
      .split(/\W+/)
      .some((word) => word.length > 2 && wish.includes(word)),
  )
  // Its photo may be described in other words than the owner uses.
  return named ?? (/\b(?:our|my|nasz|moj|mój)/.test(wish) ? (products[0] ?? null) : null)
}

interface Order {
  /**
   * What the chosen type suggests. It is used only when there is no wish.
   */
  idea: string
  /** The slot as the desk was given it. */
  line: string
  product: Product | null
  brand: KnownBrand
  user: string
  system: string
}

/** These build their pictures from shapes alone. */
const FLAT_DESKS =
  /^You are the (?:Wordmark and typography|Pattern and motif|Illustration system|Abstract graphic) desk/

/**
 * The space at the end matters, as the telling thing follows directly.
 */
export const FORMS_ONLY = 'Its shapes come from the work itself: '
export const TELLING_THING = 'One small thing tells where it happens: '

/** What the brief speaks of, as far as it names things, and something from the trade. */
function tellingThing({ industry, brief }: KnownBrand, known: Trade['forms'], chance: Seeded): string {
  // Only the first three things named count, so the trade and the start of the brief weigh most.
  // With none, the sentence holds the trade's own part alone.
  const [first, ...others] = objectsIn(`${industry} ${brief}`).slice(0, 3)
  const own = first && `${article(chance.pick([first, ...others]).name.replaceAll('-', ' '))}, and `
  return `${own ?? ''}${chance.pick(known)}.`
}

function writePrompt({ idea, line, product, brand, user, system }: Order, chance: Seeded): string {
  const { name, trade, audience } = brand
  const wish = wishOf(user)
  const flat = FLAT_DESKS.test(system)
  // A wish that names things has its subject already, so no further thing is added to the picture.
  const namesThing = wish && objectsIn(wish).length > 0
  const people = /people: (?:hands|full)/.test(line)
  // Parts that do not apply are false, null, undefined or empty, and the filter removes them
  // before the rest is joined with single spaces.
  return [
    wish ? `${withStop(wish)} ${chance.pick(VIEWS)}` : idea,
    product &&
      `The product from the reference image, ${article(product.name)}, is the sharpest thing in the picture, at its real size and with its label towards the viewer.`,
    !namesThing &&
      (flat
        ? FORMS_ONLY + tellingThing(brand, trade.forms, chance)
        : TELLING_THING + tellingThing(brand, trade.details, chance)),
    people &&
      audience &&
      `Whoever is in the picture could be one of those it is made for: ${lowerFirst(audience)}.`,
    signature(line, name, system),
    treatment(wish ?? idea, system, chance),
    COMPOSITIONS[/aspect (\S+)/.exec(line)?.[1] ?? ''] ?? COMPOSITIONS['1:1'],
    colours(user),
    `Every surface shows what it is made of and how often it has been used, and the mood is ${chance.pick(MOODS)}.`,
  ]
    .filter(Boolean)
    .join(' ')
}

function wishOf(user: string): string | undefined {
  // The wish may run over several lines and hold quotation marks; it ends at the first one that
  // closes a line.
  return /^USER REQUEST .*?: "([^]*?)"$/m.exec(user)?.[1]
}

function article(name: string): string {
  // Only the first letter is lowered: "Oak Stool" becomes "an oak Stool".
  return `${/^[aeiou]/i.test(name) ? 'an' : 'a'} ${lowerFirst(name)}`
}

/** The brand's way with line or light, which leaves alone what the idea has settled. */
function treatment(idea: string, system: string, chance: Seeded): string {
  if (system.includes('MEDIUM: ILLUSTRATION-LED')) {
    return 'Drawn in one even line with flat fills and exact edges, two planes deep, with a third of the ground empty.'
  }
  // The space belongs to the light, so that leaving it out does not leave a gap before the edge.
  const light = /light|lit\b|sun|lamp|dusk|dark|glow/i.test(idea) ? '' : `${chance.pick(LIGHTS)} `
  const edge = 'One straight edge of shadow crosses the frame, and the subject reaches a little way over it.'
  const seam = system.includes('MEDIUM: PHOTO-LED HYBRID')
    ? ' From that edge on a single drawn line in one ink takes up the outline of the subject and carries it on.'
    : ''
  return light + edge + seam
}

/** How the brand signs the picture, where it may. */
function signature(line: string, name: string, system: string): string {
  // The order of these checks counts: a clean slot or one with a product is never signed, the logo
  // goes before the name, and only an identity slot without a ban on readable text gets the name.
  // "product: 0" does not count as a product.
  if (/kind clean/.test(line) || /product: [1-9]/.test(line)) return ''
  if (line.includes('logo allowed: yes')) {
    return 'The logo sits once where a real piece would carry it, flat, in one colour and no wider than a hand.'
  }
  if (!line.includes('kind identity') || system.includes('no-readable-text')) return ''
  return `The name "${name}" is set once, small and hard against the edge.`
}

/** The palette that goes with every picture, by its hierarchy. */
function colours(user: string): string {
  const palette = /^PALETTE[^:]*: (.+)$/m.exec(user)?.[1] ?? ''
  // The role has to follow its hex after one space. From "#e4ede6 dominant, #f0a202 accent" come
  // the ground #e4ede6 and the accent #f0a202.
  const hex = (role: string) => new RegExp(`(#[\\da-f]{6}) (?:${role})`, 'i').exec(palette)?.[1]
  const [ground, accent] = [hex('dominant|base'), hex('accent')]
  // Without a ground the accent is not mentioned either.
  if (!ground) return 'One colour lies on the largest surface, and every material keeps its own tone.'
  return `${ground} lies on the largest surface behind the subject, wood, skin and stone keep their own tones${accent ? `, and ${accent} appears once, no larger than a hand` : ''}.`
}

const TITLES = [
  { en: 'Before the Bell', pl: 'Tuż przed' },
  { en: 'One More Turn', pl: 'Jeszcze raz' },
  { en: 'Left to Dry', pl: 'Niech schnie' },
  { en: 'The Other Half', pl: 'Druga połowa' },
  { en: 'Still Warm', pl: 'Jeszcze ciepłe' },
  { en: 'Edge of Noon', pl: 'Brzeg południa' },
  { en: 'Nobody Waits', pl: 'Nikt nie czeka' },
  { en: 'Second Shift', pl: 'Druga zmiana' },
  { en: 'By the Door', pl: 'Przy drzwiach' },
  { en: 'What Is Left', pl: 'To, co zostaje' },
  { en: 'Almost There', pl: 'Prawie' },
  { en: 'In Good Hands', pl: 'W dobrych rękach' },
]

const LIGHTS = [
  'Low sun comes in from the left, hard and warm.',
  'Grey daylight falls from a tall window on the right.',
  'A single lamp lights the scene from above and slightly behind.',
  'Late light comes through a half-open door at the back.',
]

/** How a wish is looked at, since it brings its own subject. */
const VIEWS = [
  'Seen from close by, so that it fills most of the frame.',
  'Seen from across the street, the place telling half of the story.',
  'Seen from above, everything in the order in which it is used.',
  'Seen through a doorway, as if in passing.',
]

/**
 * An aspect that is not listed here, such as 16:9, falls back to 1:1, so that entry has to stay.
 */
const COMPOSITIONS: Record<string, string> = {
  '1:1': 'The square frame keeps its weight low and to one side and leaves the upper third calm.',
  '2:3': 'The upright frame lets the eye climb from the foreground to a calm upper third.',
  '3:2': 'The wide frame holds the subject at one third and gives the rest of its width to the place.',
}

const MOODS = ['calm and expectant', 'quietly proud', 'warm and a little untidy', 'alert and cheerful']
