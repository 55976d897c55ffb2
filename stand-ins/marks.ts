/*
 * Plays both sides of logo design: it answers as the language model that proposes ideas, and draws
 * the mark that a prompt describes. The two sides share no state; the wording of an idea is the
 * link. A fixed mark is found again by its full sentence, while a mark of a thing is written as a
 * sentence and parsed back into thing, place and weight. Drawings are stacks of black and white
 * paths, in which later ones cover earlier ones, and a refinement wraps the finished stack in a
 * ring.
 */
import { readBrand } from './brand-models/known-brand.ts'
import { letteringOf } from './lettering.ts'
import type { Seeded } from './seeded.ts'
import { BACKGROUNDS, type MarkWeight, objectsIn, thingPath, thingsIn } from './things.ts'

/** Logos as a vector model returns them: black and white shapes on a white sheet, one over the other. */

export interface Mark {
  /** What a language model says when it has this mark in mind, and what the drawing is recognised by. */
  idea: string
  summary: string
  draw: (name: string) => string
  /** Some models answer with pixels. */
  isPicture?: boolean
}

type Concept = Pick<Mark, 'idea' | 'summary'>

const SIDE = 1024
const MIDDLE = SIDE / 2

/**
 * Each idea serves as a key that has to appear in the prompt word for word. If one is reworded,
 * prompts with the old sentence get a mark by chance. The order is that in which they are
 * proposed.
 */
export const MARKS: readonly Mark[] = [
  {
    idea: 'A solid disc stands half sunk behind three horizontal waves of equal height; the waves cut through its lower half and repeat below it as bars.',
    summary: 'A sun over calm water: steady, open and on time.',
    // The disc reaches from 170 to 710, so the white waves at 480, 590 and 700 cut into it; the
    // black one at 800 lies below.
    draw: () =>
      ink(disc(512, 440, 270)) +
      [0, 1, 2].map((row) => paper(wave(480 + row * 110))).join('') +
      ink(wave(800)),
  },
  {
    idea: 'The brand name as a wordmark of square block letters on one grid, all strokes one unit thick and one unit apart.',
    summary: 'Built from equal blocks: plain, exact and made to last.',
    draw: (name) => word(name, { x: 112, width: 800 }),
  },
  {
    idea: 'Three nested arches share one base line, black, white and black again; a small disc hangs in the innermost opening.',
    summary: 'A doorway with a light inside: a house that is open to everybody.',
    draw: () =>
      ink(arch(300)) + paper(arch(220)) + ink(arch(150)) + paper(arch(90)) + ink(disc(512, 600, 44)),
  },
  {
    idea: 'Two thick rings of the same size overlap by a third; where they cross, the right one passes in front with a thin white gap.',
    summary: 'Two that hold each other: partnership without a knot.',
    // The white disc is 20 larger in radius than the ring drawn after it. That leaves the gap and
    // clears the left ring out of the right one's opening.
    draw: () => ring(372) + paper(disc(652, 512, 280)) + ring(652),
  },
  {
    idea: 'One hand-drawn brush stroke bends into a bird in flight, thick in the body and thin at both wing tips.',
    summary: 'A bird in a single movement: light, quick and made by hand.',
    draw: () =>
      ink(
        'M150 420C270 330 400 380 500 560C560 400 700 280 890 300C760 350 660 450 590 640C560 720 470 720 430 650C370 530 280 430 150 420Z',
      ),
    isPicture: true,
  },
  {
    idea: 'The first letter of the name in white block strokes, cut out of a solid black tile with soft corners.',
    summary: 'A stamp with an initial: short, confident and easy to find.',
    draw: (name) =>
      ink(
        'M272 172H752A100 100 0 0 1 852 272V752A100 100 0 0 1 752 852H272A100 100 0 0 1 172 752V272A100 100 0 0 1 272 172Z',
      ) + word(name.slice(0, 1), { x: 392, width: 240 }, paper),
  },
  {
    idea: 'Six identical pointed leaves turn around one centre, each split by a white vein that stops before the tip.',
    summary: 'A blossom of leaves: growth that keeps its order.',
    draw: () => [0, 60, 120, 180, 240, 300].map(leaf).join(''),
  },
]

/** What a brand is about, as marks: its idea names the thing and the weight, and the drawing reads them there. */
function thingMarks(user: string): Concept[] {
  const { brief, industry, language, look } = readBrand(user)
  const things = thingsIn(`${industry} ${brief}`).filter(({ name }) => !BACKGROUNDS.has(name))
  const sorts: readonly ThingMark[] = [
    { thing: '', place: 'alone', weight: look.weight },
    { thing: '', place: 'in white', weight: 'fill' },
    { thing: '', place: 'above', weight: 'bold' },
  ]
  // One mark per thing found, three at most. With a single thing there is just the one that stands
  // alone, and with none the fixed marks come first.
  return sorts.slice(0, things.length).map((sort, index) => {
    const thing = things[index]?.name.replaceAll('-', ' ') ?? ''
    const summary =
      language === 'pl' ? 'To, co marka robi, jednym znakiem.' : `What the brand does, in one sign: ${thing}.`
    return { idea: ideaOf({ ...sort, thing }), summary }
  })
}

interface ThingMark {
  thing: string
  place: 'alone' | 'in white' | 'above'
  weight: MarkWeight
}

/**
 * A leaf, alone and thin, gives: The leaf stands alone in the middle, drawn in a hairline. The
 * sentence must hold no full stop before its end, because the drawing side reads up to the first
 * one.
 */
function ideaOf({ thing, place, weight }: ThingMark): string {
  const places: Record<ThingMark['place'], string> = {
    alone: `alone in the middle, drawn ${WEIGHTS[weight]}`,
    'in white': `in white, drawn ${WEIGHTS[weight]}, cut out of a black disc`,
    above: `above the name in its own typeface, drawn ${WEIGHTS[weight]}`,
  }
  return `The ${thing} stands ${places[place]}.`
}

/**
 * The order from thin to fill is the scale on which a wish moves by one step. No phrase may be
 * contained in another, since the weight is recognised by searching for them.
 */
const WEIGHTS: Record<MarkWeight, string> = {
  thin: 'in a hairline',
  light: 'in a light line',
  regular: 'in an even line',
  bold: 'in a thick line',
  fill: 'as one solid shape',
}
/**
 * Has to fit the sentence that ideaOf writes. Open at the end, so it also reads an idea to which
 * the ring was added.
 */
const THING = /^The ([a-z -]+) stands (alone|in white|above)/

/** Null for an idea of another kind. */
function readIdea(idea: string): ThingMark | null {
  const [, thing, place] = THING.exec(idea) ?? []
  if (!thing || !place) return null
  const weight = (Object.keys(WEIGHTS) as MarkWeight[]).find((each) => idea.includes(WEIGHTS[each]))
  return { thing, place: place as ThingMark['place'], weight: weight ?? 'fill' }
}

async function drawThingMark({ thing, place, weight }: ThingMark, prompt: string): Promise<string> {
  const shape = thingPath(thing.replaceAll(' ', '-'), weight)
  // Each matrix puts the point 128,128 of the shape on the middle axis: 3.2 × 128 + 102 is 511.6,
  // and 2 × 128 + 256 is 512. Above a name it sits higher, at 2 × 128 + 96 = 352.
  if (place === 'alone') return ink(shape, 'matrix(3.2,0,0,3.2,102,102)')
  if (place === 'in white') return ink(disc(512, 512, 420)) + paper(shape, 'matrix(2,0,0,2,256,256)')
  const [, typeface = 'Inter'] = /fonts in the spirit of ([^.;,+]+)/.exec(prompt) ?? []
  const { letters, width, height } = await letteringOf(nameIn(prompt), typeface.trim())
  // The tighter limit decides. For a name 3000 wide with capitals 700 high, 760 / 3000 is 0.253
  // and 150 / 700 is 0.214, so it becomes 150 high and about 643 wide.
  const scale = Math.min(760 / width, 150 / height)
  const left = MIDDLE - (width * scale) / 2
  // The vertical scale is negative because the outlines count upwards and the sheet downwards; 840
  // is the line on which the letters stand.
  const name = letters.map(({ outline, x }) =>
    ink(
      outline,
      `matrix(${[scale, 0, 0, -scale, left + x * scale, 840].map((part) => part.toFixed(4)).join(',')})`,
    ),
  )
  return ink(shape, 'matrix(2,0,0,2,256,96)') + name.join('')
}

/** New ideas until all were shown; who asks for a change of the mark at hand gets that one changed. */
export function replyAsLogoDesigner(user: string, system: string): string {
  const concept = ({ idea, summary }: Concept) => ({ logoIdea: idea, logoSummary: summary })
  const marks = [...thingMarks(user), ...MARKS]
  // All marks follow once more after the unseen ones, so the list is never empty and routes can
  // still be filled when few are left, then with repeats.
  const unseen = [...marks.filter(({ idea }) => !user.includes(idea)), ...marks]
  const routes = Number(/exactly (\d+) genuinely distinct routes/.exec(system)?.[1] ?? 0)
  if (routes > 0) return JSON.stringify({ concepts: unseen.slice(0, routes).map(concept) })
  // Captures the idea without its last full stop, which is put back before the idea is changed. An
  // idea of several sentences is taken whole.
  const [, current] = /drawn from: (.+?)\. Preserve unmentioned/.exec(user) ?? []
  if (!current || /\b(?:new|another|different) (?:logo|mark|idea|concept)/i.test(wishIn(user))) {
    return JSON.stringify({ ...concept(unseen[0]!), intent: 'replace' })
  }
  return JSON.stringify({ ...changedMark(`${current}.`, wishIn(user)), intent: 'refine' })
}

/** What the stand-in understands of a wish. For all else it only knows its ring, and says so. */
function changedMark(idea: string, wish: string): { logoIdea: string; logoSummary: string } {
  const mark = readIdea(idea)
  const next = mark && { ...mark, ...changeFor(mark, wish) }
  // Compares the sentences, so a wish that changes nothing, such as thinner than a hairline, ends
  // in the ring. A real change writes the sentence anew and thereby drops an earlier ring.
  if (next && ideaOf(next) !== ideaOf(mark)) {
    return { logoIdea: ideaOf(next), logoSummary: `The ${next.thing}, ${WEIGHTS[next.weight]}.` }
  }
  return {
    logoIdea: `${idea} ${REFINEMENT}`,
    logoSummary:
      'The demo draws other things, heavier or lighter lines, a disc or the name. It got a ring instead.',
  }
}

/**
 * The first match wins: another thing, then thinner, thicker, plain, disc, name. A wish for bolder
 * and simpler thus gets a thicker line and keeps its place. An empty result means that nothing was
 * understood.
 */
function changeFor({ thing, weight }: ThingMark, wish: string): Partial<ThingMark> {
  const [named] = thingsIn(wish).filter(({ name }) => name !== thing.replaceAll(' ', '-'))
  if (named) return { thing: named.name.replaceAll('-', ' ') }
  const order = Object.keys(WEIGHTS) as MarkWeight[]
  // Past either end of the scale there is no entry, and the weight stays as it was.
  const step = (by: number) => ({ weight: order[order.indexOf(weight) + by] ?? weight })
  if (/thin|light|delicat|fine|cien|lekk|delikat/i.test(wish)) return step(-1)
  if (/thick|bold|heav|solid|grub|mocn/i.test(wish)) return step(1)
  if (/without|remove|only|simpl|bez |usuń|tylko|prost/i.test(wish)) return { place: 'alone', weight: 'fill' }
  if (/circle|disc|badge|stamp|round|soft|koł|okrąg|okręg|zaokr|łagodn/i.test(wish))
    return { place: 'in white' }
  return /name|letter|word|text|nazw|napis|liter/i.test(wish) ? { place: 'above' } : {}
}

function wishIn(user: string): string {
  // May span several lines and contain quotes; it ends at the first quote that closes a line.
  // Without such a passage the wish is empty.
  return /^USER REQUEST FOR THE LOGO[^"\n]*"([^]*?)"$/m.exec(user)?.[1] ?? ''
}

/** A refined mark is the old one inside this ring. */
export const REFINEMENT = 'The whole mark now stands smaller inside one thin ring.'

/** The mark that the prompt describes, else any. */
export async function drawMark(prompt: string, chance: Seeded): Promise<{ svg: string; isPicture: boolean }> {
  const [described = thingOfRecipe(prompt)] =
    /(?<=\s)The [a-z -]+ stands (?:alone|in white|above)[^.]*\./.exec(prompt) ?? []
  // Counts only if no thing is described; a thing takes precedence over it.
  const mark = MARKS.find(({ idea }) => prompt.includes(idea)) ?? chance.pick(MARKS)
  const thing = readIdea(described)
  const drawing = thing ? await drawThingMark(thing, prompt) : mark.draw(nameIn(prompt))
  // The two discs leave a ring 30 thick. It is drawn first, so that its white inside does not
  // cover the mark.
  const body = prompt.includes(REFINEMENT)
    ? ink(disc(512, 512, 480)) + paper(disc(512, 512, 450)) + smaller(drawing)
    : drawing
  const sheet = paper(`M0 0H${SIDE}V${SIDE}H0Z`)
  return {
    svg: `<svg xmlns="http://www.w3.org/2000/svg" width="${SIDE}" height="${SIDE}" viewBox="0 0 ${SIDE} ${SIDE}" preserveAspectRatio="none">${sheet}${body}</svg>`,
    isPicture: (!thing && mark.isPicture) ?? false,
  }
}

/** The canvas has a recipe for logos, at whose end stands what somebody has in mind. */
export function asksForLogo(prompt: string): boolean {
  return /^Design (?:one|an) original (?:vector )?logo/.test(prompt)
}

/**
 * Looks at the last paragraph alone. An empty answer is no readable idea, so the caller falls back
 * on the fixed marks.
 */
function thingOfRecipe(prompt: string): string {
  const [thing] = asksForLogo(prompt) ? objectsIn(prompt.split('\n\n').at(-1) ?? '') : []
  return thing ? ideaOf({ thing: thing.name.replaceAll('-', ' '), place: 'alone', weight: 'fill' }) : ''
}

function nameIn(prompt: string): string {
  return /final logo artwork for "([^"]*)"/.exec(prompt)?.[1] ?? ''
}

type Fill = (d: string, transform?: string) => string

/**
 * The transform is written even when it does nothing, because shrinking a drawing works by
 * rewriting transforms; a path without one would keep its full size.
 */
const ink: Fill = (d, transform = 'translate(0,0)') =>
  `<path d="${d}" fill="rgb(0,0,0)" transform="${transform}"/>`
const paper: Fill = (d, transform = 'translate(0,0)') =>
  `<path d="${d}" fill="rgb(254,254,254)" transform="${transform}"/>`

function smaller(drawing: string): string {
  return drawing.replaceAll(/transform="(\w+)\(([^)]*)\)"/g, (_match, kind: string, list: string) => {
    const numbers = list.split(',').map(Number)
    const [a = 1, b = 0, c = 0, d = 1, x = 0, y = 0] = kind === 'matrix' ? numbers : [1, 0, 0, 1, ...numbers]
    // Shrinks towards the middle of the sheet: 512 × 0.7 is 358.4, and the added 0.3 × 512 = 153.6
    // brings it back to 512. A plain translate is first read as a matrix without scaling.
    const scaled = [a, b, c, d, x, y].map((number) => number * 0.7)
    return `transform="matrix(${scaled[0]},${scaled[1]},${scaled[2]},${scaled[3]},${scaled[4]! + 0.3 * MIDDLE},${scaled[5]! + 0.3 * MIDDLE})"`
  })
}

function disc(x: number, y: number, radius: number): string {
  // Two half circles, since an SVG arc that ends where it starts draws nothing.
  const arc = `A${radius} ${radius} 0 0 1`
  return `M${x - radius} ${y}${arc} ${x + radius} ${y}${arc} ${x - radius} ${y}Z`
}

function ring(x: number): string {
  return ink(disc(x, 512, 260)) + paper(disc(x, 512, 170))
}

function wave(y: number): string {
  // Four bows of 160 from 192 to 832, up and down in turn. The last one bends down, so the way
  // back starts downwards too, which keeps the strip 50 high throughout.
  return `M192 ${y}q80 -50 160 0t160 0t160 0t160 0v50q-80 50 -160 0t-160 0t-160 0t-160 0Z`
}

function arch(radius: number): string {
  return `M${MIDDLE - radius} 800V500A${radius} ${radius} 0 0 1 ${MIDDLE + radius} 500V800Z`
}

function leaf(degrees: number): string {
  const [cos, sin] = [Math.cos((degrees * Math.PI) / 180), Math.sin((degrees * Math.PI) / 180)]
  // Turns around the origin, then moves to the middle. The fixed decimals turn rounding leftovers,
  // such as the sine of 180 degrees, into plain zeros.
  const turn = `matrix(${[cos, sin, -sin, cos, MIDDLE, MIDDLE].map((number) => number.toFixed(4)).join(',')})`
  return (
    ink('M0 -40C110 -150 110 -280 0 -400C-110 -280 -110 -150 0 -40Z', turn) +
    paper('M-9 -40H9L4 -300H-4Z', turn)
  )
}

/** Letters three blocks wide and five high: each digit is a row, its bits are the blocks. */
const LETTERS: Record<string, string> = {
  ' ': '00000',
  A: '25755',
  B: '65656',
  C: '34443',
  D: '65556',
  E: '74647',
  F: '74644',
  G: '34553',
  H: '55755',
  I: '72227',
  J: '11152',
  K: '55655',
  L: '44447',
  M: '57755',
  N: '65555',
  O: '75557',
  P: '65644',
  Q: '75571',
  R: '65655',
  S: '34216',
  T: '72222',
  U: '55557',
  V: '55552',
  W: '55775',
  X: '55255',
  Y: '55222',
  Z: '71247',
  '&': '25253',
  '0': '75557',
  '1': '26227',
  '2': '71747',
  '3': '71717',
  '4': '55711',
  '5': '74717',
  '6': '74757',
  '7': '71122',
  '8': '75757',
  '9': '75717',
}

function word(name: string, { x, width }: { x: number; width: number }, fill: Fill = ink): string {
  // Accents are split off and dropped, so é is drawn as E. Signs without a pattern vanish, and a
  // name of which nothing remains gets the pattern of the O.
  const letters = name
    .normalize('NFD')
    .toUpperCase()
    .split('')
    .flatMap((letter) => LETTERS[letter] ?? [])
  const shown = letters.length > 0 ? letters : ['75557']
  // A letter takes three blocks and a gap, with no gap after the last: five letters in 800 make 19
  // blocks of about 42.
  const block = width / (shown.length * 4 - 1)
  return shown
    .map((rows, index) => {
      // The bits 4, 2 and 1 are the columns from left to right: the A, 25755, starts with 2, a
      // block in the middle, then 5, one at either side.
      const blocks = rows.split('').flatMap((row, y) =>
        [4, 2, 1].flatMap((bit, column) =>
          // A little larger, so that no hairline shows between them.
          Number(row) & bit
            ? `M${column * block} ${y * block}h${block + 0.5}v${block + 0.5}h-${block + 0.5}z`
            : [],
        ),
      )
      return fill(blocks.join(''), `translate(${x + index * 4 * block},${MIDDLE - 2.5 * block})`)
    })
    .join('')
}
