/*
 * Turns the text of an image prompt into an SVG group that stands for the picture it asks for.
 * drawBrandPicture reads the palette and the numbered references out of the prompt, builds a Frame
 * from them and runs one Scene, which returns its drawing and the Place for a logo, product or
 * thing. Those are painted over the scene, the whole is zoomed a little, and a band of shadow goes
 * on top. Scenes work in Frame units, and one scale at the end makes pixels of them. Random
 * choices share the `chance` passed along, so an added or moved draw can change later ones.
 */
import { blendHex, perceivedLuminance } from '#shared/colors.ts'
import { cutOutProduct, type ProductCutout } from './product-photos.ts'
import type { Seeded } from './seeded.ts'
import { FORMS_ONLY, TELLING_THING } from './brand-models/desk.ts'
import { drawThing, objectsIn, type Thing, thingPath } from './things.ts'

/** A hundred units are the shorter side of the picture. */
interface Frame {
  /**
   * One side is 100 and the other at least that: 1536 by 1024 pixels become 150 by 100 units.
   */
  width: number
  height: number
  /** The palette of the brand: what lies on large surfaces, what answers it, what appears once. */
  ground: string
  answer: string
  accent: string
  /**
   * Chosen by luminance from all listed colours, so it may equal ground, answer or accent.
   */
  dark: string
  paper: string
}

/** Where something can stand. */
interface Place {
  /**
   * The left edge, as y is the top edge, in Frame units.
   */
  x: number
  y: number
  width: number
  height: number
}

/**
 * A scene, where in it the brand signs or shows its product, what a pattern covers where that is more, and the colour
 * behind, where that isn't the ground.
 */
type Scene = (frame: Frame) => { drawing: string; place: Place; surface?: Place; behind?: string }

/** Behind the words about a logo that only signs what somebody has typed. */
export const AS_SIGNATURE = ', as a signature.'

/**
 * A flat drawing of the scene that the prompt speaks of, in the colours of its brand and with the references where they
 * belong. Null for a prompt without a brand.
 */
export async function drawBrandPicture(
  prompt: string,
  references: readonly string[],
  size: { width: number; height: number },
  chance: Seeded,
): Promise<string | null> {
  // Takes the six-digit colours from the first line that starts with PALETTE and has a colon and a
  // space before its list. Their order matters, since it gives them their roles. Without such a
  // line the list is empty.
  const listed = /^PALETTE[^:\n]*: (.+)$/m.exec(prompt)?.[1]?.match(/#[\da-f]{6}/gi) ?? []
  // A short palette repeats itself: one colour takes all three roles, and of two the second is
  // also the accent.
  const [ground, answer = ground, accent = answer] = listed
  // An empty list leaves all three undefined. Once there is a ground, the defaults have filled the
  // other two.
  if (!ground || !answer || !accent) return null
  // Sorted into a copy, as `listed` has to keep the order of the roles.
  const byLight = listed.toSorted((a, b) => perceivedLuminance(a) - perceivedLuminance(b))
  const unit = Math.min(size.width, size.height) / 100
  // Now and then the second colour leads, so that a board has a rhythm.
  const surfaces = chance.number() < 0.3 ? [answer, ground] : [ground, answer]
  const frame: Frame = {
    width: size.width / unit,
    height: size.height / unit,
    ground: surfaces[0] ?? ground,
    answer: surfaces[1] ?? answer,
    accent,
    dark: byLight[0] ?? answer,
    paper: blendHex('#ffffff', 0.6, byLight.at(-1) ?? ground),
  }
  // References are numbered from 1 in the prompt, so "INPUT REFERENCE 2 is the brand's logo" gives
  // references[1]. A missing line makes the index NaN, which yields undefined. The words go into
  // the pattern unescaped and must hold no special characters.
  const reference = (thing: string) => {
    const number = new RegExp(`^INPUT REFERENCE (\\d+) is ${thing}`, 'm').exec(prompt)?.[1]
    return references[Number(number) - 1]
  }
  const [logo, product, pattern] = ["the brand's logo", 'a photo of', "the brand's own repeat"].map(reference)
  // Bags, posters and shop signs are there for the mark. A picture without one shows what it speaks of.
  const isSignature = prompt.includes(AS_SIGNATURE)
  // A thing is looked for where there is no product and no pattern, and where the logo is absent
  // or merely signs.
  const thing = product || (logo && !isSignature) || pattern ? undefined : thingIn(prompt)
  const isFlat = prompt.includes(FORMS_ONLY)
  // Products and modelled things need a stage to stand on. A flat thing still runs a scene here,
  // but the sheet that motifs lays over the frame covers it.
  const scene = product || (thing && !isFlat) ? chance.pick(STAGES) : sceneOf(prompt, chance)
  const { drawing, place, surface = place, behind = frame.ground } = scene(frame)
  // The order is the order of painting: the pattern lies lowest and the logo on top. A logo goes
  // to the lower right of a patterned surface, to the corner beside a thing, and otherwise to the
  // place that the scene keeps for it.
  const shown = [
    pattern && picture(pattern, surface, 'xMidYMid slice'),
    product && standing(await cutOutProduct(product), place, frame),
    thing && (isFlat ? motifs(thing, frame, chance) : drawnThing(thing, place, frame, behind)),
    logo && signed(logo, pattern ? smaller(surface) : thing ? CORNER : place, frame),
  ]
  const whole = { x: 0, y: 0, width: frame.width, height: frame.height }
  // Empty entries are dropped first, or "undefined" would end up in the markup. With a logo the
  // zoom centres on the scene's place, without one on the middle of the frame.
  const near = closer(`${drawing}${shown.filter(Boolean).join('')}`, logo ? place : whole, chance)
  // The shadow stays outside the zoom, so its shape still ends exactly at the edges of the frame.
  return `<g transform="scale(${unit})">${near}${shadow(frame, chance)}</g>`
}

/**
 * For a logo that signs the picture of a thing, whose own place is taken by that thing.
 */
const CORNER: Place = { x: 12, y: 12, width: 16, height: 16 }

/** No two pictures of a scene are taken from the same distance. */
function closer(drawing: string, { x, y, width, height }: Place, chance: Seeded): string {
  // Read from the right, the transform moves the centre of the place to the origin, scales there
  // and moves it back, so that point stays where it was. A zoom below 1 would pull the scene's
  // edges into view.
  const [middle, centre, zoom] = [x + width / 2, y + height / 2, chance.between(1, 1.2)]
  return `<g transform="translate(${middle} ${centre}) scale(${zoom}) translate(${-middle} ${-centre})">${drawing}</g>`
}

/** What the picture is about, or the one thing that tells where it happens. People and shops have scenes of their own. */
function thingIn(prompt: string): Thing | undefined {
  const [subject = ''] = prompt.split('. ')
  const [, form] = prompt.split(FORMS_ONLY)
  // Undefined leaves the choice to sceneOf, which then finds people or a shopfront for the same
  // subject.
  if (!form && LIVELY.some(([words]) => words.test(subject))) return undefined
  // The words after FORMS_ONLY come first, then those after TELLING_THING. Where neither marker is
  // there, the split has no second part and the subject itself is searched.
  const [, telling = subject] = form ? [null, form] : prompt.split(TELLING_THING)
  return objectsIn(telling.split('. ')[0] ?? '')[0]
}

function sceneOf(prompt: string, chance: Seeded): Scene {
  const [subject = ''] = prompt.split('. ')
  // The pick runs when no pattern matches, so a subject with a scene of its own takes nothing from
  // `chance` here.
  const [, scene] = SCENES.find(([words]) => words.test(subject)) ?? [null, chance.pick(QUIET)]
  return scene
}

/**
 * `more` is put in as raw attributes. Scenes often pass the full width or height for a shape that
 * starts further in, and let it run past the frame.
 */
const rect = (x: number, y: number, width: number, height: number, fill: string, more = '') =>
  `<rect x="${x}" y="${y}" width="${width}" height="${height}" fill="${fill}" ${more}/>`
const disc = (x: number, y: number, radius: number, fill: string) =>
  `<circle cx="${x}" cy="${y}" r="${radius}" fill="${fill}"/>`
const shape = (d: string, fill: string, more = '') => `<path d="${d}" fill="${fill}" ${more}/>`

/**
 * The inner svg sets the position and cuts off what a "slice" fit leaves outside the place, while
 * "meet" keeps the whole image inside it.
 */
function picture(url: string, { x, y, width, height }: Place, fit: string, more = ''): string {
  return `<svg x="${x}" y="${y}" width="${width}" height="${height}"><image href="${url}" width="${width}" height="${height}" preserveAspectRatio="${fit}" ${more}/></svg>`
}

/** One that can't be cut out of its photo shows the photo, as a print that leans there. */
function standing({ url, isCutOut }: ProductCutout, place: Place, { dark }: Frame): string {
  // The fit aligns the cutout with the bottom of its place, where the shadow lies, so it doesn't
  // float when it is less tall than the place.
  if (isCutOut) return shadowBelow(place, dark) + picture(url, place, 'xMidYMax meet')
  return picture(url, place, 'xMidYMid slice')
}

function drawnThing({ name, color }: Thing, place: Place, frame: Frame, behind: string): string {
  const { accent, dark, paper } = frame
  const { x, y, width, height } = place
  // Slightly larger than the place allows: one of 44 by 50 gives 50.6, and the drawing then ends
  // about 6 units below the place to make up for the air.
  const side = Math.min(width, height) * 1.15
  // Icons have some air below them.
  const top = y + height - side * 0.88
  // The lines turn to paper on a dark background, where the dark colour would vanish.
  const drawing = drawThing(name, {
    body: color ?? accent,
    line: perceivedLuminance(behind) < 0.25 ? paper : dark,
  })
  return `${shadowBelow(place, dark)}<g transform="translate(${x + (width - side) / 2} ${top}) scale(${side / 256})">${drawing}</g>`
}

/** A sheet of one thing's outline, one of them in the accent, or a single one that leaves the frame. */
function motifs({ name }: Thing, { width, height, ground, answer, accent }: Frame, chance: Seeded): string {
  const path = thingPath(name)
  const at = (x: number, y: number, side: number, fill: string) =>
    shape(path, fill, `transform="translate(${x} ${y}) scale(${side / 256})"`)
  const sheet = rect(0, 0, width, height, ground)
  // The single outline is as long as the longer side but starts a little inside, so it runs out at
  // the right and at the bottom.
  if (chance.number() < 0.4) return sheet + at(width * 0.1, height * 0.08, Math.max(width, height), answer)
  const side = chance.pick([20, 25, 34])
  const columns = Math.ceil(width / side)
  // Falls in the second or third row: 5 columns give an index from 5 to 14. The sheet has at least
  // three rows, as the height is 100 or more and a cell at most 34.
  const loud = Math.floor(chance.number() * columns * 2) + columns
  const marks = Array.from({ length: columns * Math.ceil(height / side) }, (_, index) =>
    at(
      (index % columns) * side + side * 0.1,
      Math.floor(index / columns) * side + side * 0.1,
      side * 0.8,
      index === loud ? accent : answer,
    ),
  )
  return sheet + marks.join('')
}

/** The shadow below whatever stands there. */
function shadowBelow({ x, y, width, height }: Place, color: string): string {
  // Centred on the lower edge of the place. Callers paint it before the object, which then covers
  // its upper half.
  return `<ellipse cx="${x + width / 2}" cy="${y + height}" rx="${width * 0.46}" ry="1.8" fill="${color}" opacity=".28"/>`
}

/** On paper, so that the mark can be read on every brand. */
function signed(url: string, place: Place, { paper }: Frame): string {
  const { x, y, width, height } = place
  // The same margin on all four sides, taken from the width: 26 wide leaves about 17.7 for the
  // mark.
  const margin = width * 0.16
  const mark = { x: x + margin, y: y + margin, width: width - 2 * margin, height: height - 2 * margin }
  // Multiplying turns the white around a logo into the paper below it, so no white box shows.
  const style = 'style="mix-blend-mode:multiply"'
  return rect(x, y, width, height, paper, 'rx="1"') + picture(url, mark, 'xMidYMid meet', style)
}

function smaller({ x, y, width, height }: Place): Place {
  // A square whose sides both come from the width. It ends at 88 percent of the width, which
  // leaves a margin at the right.
  return { x: x + width * 0.62, y: y + height * 0.66, width: width * 0.26, height: width * 0.26 }
}

/** The straight edge of shadow that crosses every picture. */
function shadow({ width, height, dark }: Frame, chance: Seeded): string {
  // The two ranges don't overlap, so the edge always leans the same way, and the dark part lies to
  // its right.
  const [top, bottom] = [chance.between(0.55, 0.95), chance.between(0.1, 0.5)]
  return shape(`M${width * top} 0H${width}V${height}H${width * bottom}Z`, dark, 'opacity=".1"')
}

/**
 * A square in the middle of the width with its top at y. Scenes that need another height overwrite
 * it after the spread.
 */
const centred = ({ width }: Frame, y: number, side: number): Place => ({
  x: (width - side) / 2,
  y,
  width: side,
  height: side,
})

/** Where a product stands. */
const STAGES: readonly Scene[] = [
  (frame) => {
    const { width, height, ground, answer, accent, dark } = frame
    const shelf = height * 0.8
    const drawing =
      rect(0, 0, width, height, ground) +
      rect(0, shelf, width, 5, answer) +
      shape(`M${width * 0.06} ${shelf - 12}h20a10 12 0 0 1-20 0z`, accent) +
      rect(width * 0.06 + 6, shelf - 1.5, 8, 1.5, dark)
    // Ends exactly on the shelf: at a height of 100 the shelf is at 80 and the place runs from 30
    // to 80.
    return { drawing, place: { ...centred(frame, shelf - 50, 44), height: 50 } }
  },
  (frame) => {
    const { width, height, ground, answer, paper } = frame
    const floor = height * 0.72
    const drawing =
      rect(0, 0, width, height, answer) +
      rect(0, floor, width, height, ground) +
      disc(width * 0.74, height * 0.24, 14, paper) +
      rect(width / 2 - 30, height * 0.76, 60, height, paper)
    // The place ends on top of the plinth at 76 percent. The wall is in the answer colour, which
    // `behind` has to tell, or the lines of a thing would be chosen for the ground.
    return { drawing, place: { ...centred(frame, height * 0.76 - 52, 42), height: 52 }, behind: answer }
  },
  (frame) => {
    const { width, height, ground, answer, accent, paper } = frame
    const table = height * 0.66
    const drawing =
      rect(0, 0, width, height, ground) +
      rect(width * 0.08, height * 0.08, 26, 34, paper) +
      rect(width * 0.08 + 12, height * 0.08, 2, 34, ground) +
      rect(0, table, width, height, answer) +
      disc(width * 0.84, table + 4, 7, accent)
    // Reaches 8 units below the table's far edge, so that what stands there is on the table and
    // not behind it.
    return { drawing, place: { x: width * 0.42, y: table - 40, width: 36, height: 48 } }
  },
]

const parcel: Scene = (frame) => {
  const { width, height, ground, answer, accent, dark } = frame
  const place = centred(frame, height * 0.4, 44)
  const { x, y } = place
  const drawing =
    rect(0, 0, width, height, ground) +
    rect(0, height * 0.74, width, height, blendHex(dark, 0.12, ground)) +
    shape(`M${x} ${y}l12-12h44l-12 12z`, blendHex('#ffffff', 0.25, answer)) +
    shape(`M${x + 44} ${y}l12-12v44l-12 12z`, blendHex(dark, 0.35, answer)) +
    rect(x, y, 44, 44, answer) +
    rect(x, y + 34, 44, 3, accent)
  // The mark ends at y + 31, above the accent stripe at y + 34, while a pattern covers the whole
  // front.
  return { drawing, place: { x: x + 9, y: y + 5, width: 26, height: 26 }, surface: place }
}

const bag: Scene = (frame) => {
  const { width, height, ground, answer, accent, paper } = frame
  // The whole front of the bag. It is drawn in paper, so the sheet below a logo can't be told from
  // the bag.
  const place = { ...centred(frame, height * 0.36, 48), height: 54 }
  const handle = `fill="none" stroke="${answer}" stroke-width="2.4"`
  const drawing =
    rect(0, 0, width, height, ground) +
    disc(width * 0.18, height * 0.2, 9, accent) +
    `<path d="M${width / 2 - 13} ${place.y}c0-34 26-34 26 0" ${handle}/>` +
    rect(place.x, place.y, place.width, place.height, paper, 'rx="1"')
  return { drawing, place }
}

const shopfront: Scene = (frame) => {
  const { width, height, ground, answer, accent, dark, paper } = frame
  // Rounded up to cover the width: 100 units take 12 stripes, and the last one runs over the edge.
  const stripes = Array.from({ length: Math.ceil(width / 9) }, (_, index) =>
    shape(`M${index * 9} ${height * 0.36}h9v9a4.5 4.5 0 0 1-9 0z`, index % 2 ? paper : accent),
  )
  const drawing =
    rect(0, 0, width, height, ground) +
    rect(width * 0.08, height * 0.42, width * 0.5, height * 0.42, answer) +
    rect(width * 0.68, height * 0.42, width * 0.22, height * 0.52, dark) +
    disc(width * 0.33, height * 0.62, 8, blendHex(accent, 0.6, paper)) +
    stripes.join('') +
    rect(0, height * 0.94, width, height, blendHex(dark, 0.5, answer))
  return { drawing, place: { ...centred(frame, height * 0.06, 26) } }
}

const people: Scene = ({ width, height, ground, answer, accent, dark, paper }) => {
  // The origin is the middle of the head, and the coat reaches 76 units below it before scaling.
  const person = (x: number, y: number, scale: number, coat: string, skin: string) =>
    `<g transform="translate(${x} ${y}) scale(${scale})">${shape('M-28 76c0-42 8-60 28-60s28 18 28 60z', coat)}${rect(-5, 6, 10, 13, skin)}${disc(0, 0, 13, skin)}${shape('M-14 0a14 14 0 0 1 28 0c-6-7-20-7-28 0z', dark)}</g>`
  const drawing =
    rect(0, 0, width, height, ground) +
    rect(width * 0.56, 0, width, height, blendHex(answer, 0.25, ground)) +
    person(width * 0.34, height * 0.42, 1, answer, '#c68e6c') +
    person(width * 0.7, height * 0.52, 0.86, accent, '#8d5a3e') +
    rect(0, height * 0.86, width, height, dark)
  return {
    drawing: drawing + rect(width * 0.46, height * 0.8, 9, 6, paper),
    place: { x: width * 0.08, y: height * 0.08, width: 16, height: 16 },
  }
}

const poster: Scene = (frame) => {
  const { width, height, ground, answer, accent, paper, dark } = frame
  const place = centred(frame, height * 0.3, 34)
  const drawing =
    rect(0, 0, width, height, answer) +
    disc(width * 0.12, height * 0.86, 40, ground) +
    rect(place.x - 6, place.y - 14, 48, 66, dark, 'opacity=".25" transform="translate(2 2)"') +
    rect(place.x - 6, place.y - 14, 46, 64, paper) +
    rect(place.x - 6, place.y + 40, 46, 10, accent)
  // Raised by 8 so that the mark has 6 units of sheet above it, as at its sides, and stays clear
  // of the accent band.
  return { drawing, place: { ...place, y: place.y - 8 } }
}

const phone: Scene = (frame) => {
  const { width, height, ground, answer, accent, dark, paper } = frame
  const drawing =
    rect(0, 0, width, height, ground) +
    disc(width * 0.2, height * 0.76, 15, paper) +
    disc(width * 0.2, height * 0.76, 11, answer) +
    rect(width / 2 - 17, height / 2 - 33, 34, 66, dark, 'rx="5"') +
    rect(width / 2 - 15, height / 2 - 30, 30, 60, paper, 'rx="3"') +
    rect(width / 2 - 11, height / 2 + 14, 22, 8, accent, 'rx="4"')
  return { drawing, place: centred(frame, height / 2 - 22, 20) }
}

/**
 * Used twice: thingIn draws no thing for these words, and SCENES takes its scenes from here.
 * People come first, so a person in a shop gives people.
 */
const LIVELY: readonly [words: RegExp, scene: Scene][] = [
  [/somebody|people|person|figure|hands|laugh|portrait|gathering|owner/i, people],
  [/shop|sign\b|street\b|booth|facade|\bvan\b|reception|market|caf[eé]/i, shopfront],
]

/** The first that speaks of the prompt's subject is drawn. */
const SCENES: readonly [words: RegExp, scene: Scene][] = [
  [/tote|\bbag|apron|garment|\bcap\b|knit|patch|uniform/i, bag],
  [/phone|screen|laptop|\bapp\b|watch/i, phone],
  [/parcel|\bbox|\bpack|case|label|sachet|seal|gift|refill|can\b|cup\b/i, parcel],
  ...LIVELY,
  [/poster|\bname|wordmark|\bcard|letterhead|initials|presentation|frame cut/i, poster],
]

/** Pictures without a subject of their own. */
const QUIET: readonly Scene[] = [
  (frame) => {
    const { width, height, ground, answer, accent } = frame
    // Two legs that rise to 55 percent of the height with a half circle on them. At 100 the outer
    // arch peaks at 19, the inner one at 33.
    const arch = (side: number, fill: string) =>
      shape(
        `M${width / 2 - side} ${height}V${height * 0.55}a${side} ${side} 0 0 1 ${2 * side} 0V${height}z`,
        fill,
      )
    const drawing =
      rect(0, 0, width, height, ground) + arch(36, answer) + arch(22, blendHex(accent, 0.8, ground))
    return { drawing, place: centred(frame, height * 0.08, 16) }
  },
  (frame) => {
    const { width, height, ground, answer, accent } = frame
    // Each wave is filled down to the bottom edge and the next covers it, so a band of each
    // remains. Reversing the order would leave just the first.
    const waves = Array.from({ length: 9 }, (_, index) => {
      const y = (height / 8) * index
      const fill = index === 3 ? accent : index % 2 ? answer : blendHex(answer, 0.35, ground)
      return shape(`M0 ${y}q${width / 4}-14 ${width / 2} 0t${width / 2} 0V${height}H0z`, fill)
    })
    return {
      drawing: rect(0, 0, width, height, ground) + waves.join(''),
      place: centred(frame, height * 0.4, 22),
    }
  },
  (frame) => {
    const { width, height, ground, answer, accent, dark, paper } = frame
    const table = height * 0.7
    // Both discs end 2 units below the table's edge, which makes them lie on it.
    const drawing =
      rect(0, 0, width, height, ground) +
      shape(`M${width * 0.1} 0h18l22 ${table}h-18z`, paper, 'opacity=".7"') +
      rect(0, table, width, height, answer) +
      shape(`M${width * 0.56} ${table}c-16-4-14-34-4-38v-8h12v8c10 4 12 34-4 38z`, dark) +
      disc(width * 0.36, table - 6, 8, accent) +
      disc(width * 0.27, table - 4, 6, blendHex(accent, 0.6, paper))
    return { drawing, place: centred(frame, height * 0.1, 18) }
  },
]
