/*
 * Draws the scenery behind a picture as a piece of SVG without its outer tag, from the words of a
 * wish. Those words choose three things separately: the palette by weather, the drawing function
 * by place, and the colour of a surface by the word before it. The drawing functions return shapes
 * from back to front, since later shapes cover earlier ones, and take their measures as shares of
 * the size. Chance is used for a palette that nothing else decides and for the stars.
 */
import { blendHex } from '#shared/colors.ts'
import type { Seeded } from './seeded.ts'
import { colorsIn } from './things.ts'

interface Size {
  width: number
  height: number
}

/** From the darkest to the lightest. */
type Palette = readonly [dark: string, far: string, near: string, light: string, sky: string]

const PALETTES: readonly Palette[] = [
  ['#1b2a49', '#e8a87c', '#c38d9e', '#41b3a3', '#fbeec1'],
  ['#22223b', '#4a4e69', '#9a8c98', '#c9ada7', '#f2e9e4'],
  ['#264653', '#2a9d8f', '#e9c46a', '#f4a261', '#e76f51'],
  ['#10243f', '#335c81', '#65afff', '#b8d8ff', '#ffd9a0'],
  ['#3d2c2e', '#7a4b4b', '#d9846b', '#f0c987', '#fff4dd'],
  ['#0b3d2e', '#2f6f4f', '#8fb573', '#dde5b6', '#f7f3d7'],
]
/**
 * Night is recognised by this very array, so its entry in WEATHERS must point here and not to a
 * copy with equal colours.
 */
const NIGHT: Palette = ['#0b1026', '#1c2450', '#2f3a75', '#171e45', '#3a4690']

/** Times and weathers that have colours of their own. */
const WEATHERS: readonly [words: RegExp, palette: Palette][] = [
  [/(?<!\p{L})(?:night|midnight|moon|stars|space|neon|noc|księżyc|gwiazd|kosmos)/iu, NIGHT],
  [
    /(?<!\p{L})(?:snow|winter|ice(?!\p{L})|frost|śnieg|śnież|zim(?:a|ą|ow))/iu,
    ['#9fb8cc', '#c6d7e4', '#f4f8fb', '#a8c3da', '#e9f1f7'],
  ],
  [
    /(?<!\p{L})(?:storm|rain|fog|burz|deszcz|mgl|mgł)/iu,
    ['#1f2b38', '#48596a', '#2f3e4e', '#4d5c6b', '#a3afb8'],
  ],
  [
    /(?<!\p{L})(?:sunset|sunrise|dusk|dawn|golden hour|zachod|zachód|wschod|wschód|zmierzch|świt(?!\p{L}))/iu,
    ['#4a2545', '#a0435a', '#d96c5f', '#f2a65a', '#fde0a6'],
  ],
  [/(?<!\p{L})(?:desert|dune|pusty|wydm)/iu, ['#a65f36', '#e3b778', '#d09350', '#8fc7d9', '#fbeecb']],
]

/** Where a picture plays, by the words that give it away; anywhere else there are hills. */
const PLACES: readonly [
  words: RegExp,
  draw: (size: Size, palette: Palette, surface?: string, behind?: string) => string,
][] = [
  [/\p{L}+ (?:background|backdrop)(?!\p{L})|na \p{L}+ tle(?!\p{L})/iu, drawBackdrop],
  [
    /(?<!\p{L})(?:tables?|desk|counter|shelf|kitchen|room|sofa|couch|armchair|chair|window|indoors|breakfast|lunch|dinner|flat lay|still life|śniadan|obiad|kolacj|studio|wall|bakery|caf[eé]|stoł|stole|stół|biurk|kuchni|pokoj|sof[yieęą]|ścian|fotel|krzes|okn)/iu,
    drawRoom,
  ],
  [
    /(?<!\p{L})(?:sea|ocean|beach|lighthouse|latarni|harbou?r|lake|river|boat|sail|morz|morsk|plaż|jezior|rzek|port(?!r))/iu,
    drawSea,
  ],
  [/(?<!\p{L})(?:city|street|skyline|town|urban|downtown|neon|miast|ulic)/iu, drawCity],
]

/** `colors` are those of a saved style, from the darkest to the lightest. */
export function drawSetting(
  wish: string,
  size: Size,
  chance: Seeded,
  colors: readonly string[] = [],
): string {
  // The first entry that fits wins: a "snowy night" is a night.
  const [, weather] = WEATHERS.find(([words]) => words.test(wish)) ?? []
  const isNight = weather === NIGHT
  // Saved colours go before the weather. Chance is asked only when both are missing, so a wish
  // that names a weather uses up no number here.
  const palette = paletteOf(colors) ?? weather ?? chance.pick(PALETTES)
  // The order of PLACES decides between several: "a kitchen table by the sea" becomes a room.
  const [, draw = drawHills] = PLACES.find(([words]) => words.test(wish)) ?? []
  // Takes the noun with the one word before it: "wooden table" gives brown, while "white marble
  // table" gives "marble table" and no colour. The undefined colour then lets the drawing function
  // use its default.
  const surface =
    /(?:\p{L}+ )(?:table|desk|counter|wall|background|backdrop|stole|biurku|ścianie|tle)/iu.exec(wish)?.[0]
  const [color] = colorsIn(surface ?? '')
  // Up to two more letters may follow, for endings, so "mountaineer" brings no mountains. Hills
  // and sea put the peaks behind themselves; the other drawings ignore them.
  const behind = /(?<!\p{L})(?:mountains?|alps|peaks?|gór|góry|tatr)(?!\p{L}{3})/iu.test(wish)
    ? drawPeaks(size, palette)
    : ''
  // Night is judged by the words, so stars also appear over the colours of a saved style, though
  // not in a room.
  return draw(size, palette, color, behind) + (isNight && draw !== drawRoom ? stars(size, chance) : '')
}

/**
 * Needs at least three colours, or gives null. With three, the last also serves as light and sky;
 * with four, the last is light and sky; beyond five the rest is ignored.
 */
function paletteOf([dark, far, near, ...lighter]: readonly string[]): Palette | null {
  const [light = near, sky = light] = lighter
  return dark && far && near && light && sky ? [dark, far, near, light, sky] : null
}

/** Sky, sun and hills. */
function drawHills(
  size: Size,
  [dark, far, near, light, sky]: Palette,
  _surface?: string,
  behind = '',
): string {
  const { width, height } = size
  const hills = [far, near, dark].map((color, layer) => {
    // The ridges lie around 50, 64 and 78 percent of the height, and the nearer ones are drawn
    // later, over the farther.
    const top = height * (0.5 + layer * 0.14)
    const points = Array.from({ length: 41 }, (_, step) => {
      // At a height of 1000 the first ridge starts at 500 and swings by 70 at most. The layer
      // shifts and tightens the wave, so that the ridges don't run in parallel.
      const y = top - Math.sin((step / 40) * (1.6 + layer * 0.5) * Math.PI + layer * 2) * height * 0.07
      return `${((width * step) / 40).toFixed(1)},${y.toFixed(1)}`
    })
    return `<polygon points="0,${height} ${points.join(' ')} ${width},${height}" fill="${color}"/>`
  })
  // The peaks end at 75 percent of the height, and the second hill never dips below 71, so their
  // straight feet stay hidden.
  return `${air(size, light, sky)}${sun(size)}${behind}${hills.join('')}`
}

function drawBackdrop({ width, height }: Size, _palette: Palette, color = '#f1f0ee'): string {
  return `<rect width="${width}" height="${height}" fill="${color}"/>`
}

function drawRoom(size: Size, [dark, far, , light, sky]: Palette, surface = far): string {
  const { width, height } = size
  const edge = height * 0.72
  // A slanted band of light, from the top edge down to where the table begins.
  const pane = `<path d="M${width * 0.08} ${edge}L${width * 0.3} 0H${width * 0.52}L${width * 0.34} ${edge}z" fill="#fff" opacity=".16"/>`
  return `${air(size, light, sky)}${pane}<rect y="${edge}" width="${width}" height="${height - edge}" fill="${surface}"/>
    <rect y="${edge}" width="${width}" height="${height * 0.012}" fill="${dark}" opacity=".35"/>`
}

/** With snow on their tops. */
function drawPeaks({ width, height }: Size, [, far, , light]: Palette): string {
  // Shares of the width and of the height. The highest peak is last, so it stands in front of the
  // other two.
  const peaks: readonly [x: number, top: number][] = [
    [0.16, 0.3],
    [0.86, 0.26],
    [0.5, 0.16],
  ]
  return peaks
    .map(([x, top]) => {
      const [middle, summit, foot] = [width * x, height * top, height * 0.75]
      const half = (foot - summit) * 0.72
      const cap = (foot - summit) * 0.24
      // The snow falls by 1 for every 0.72 aside, the same slope as the flanks, and its zigzag
      // steps add up to twice 0.72 across, so both its ends meet the flanks exactly.
      return `<path d="M${middle - half} ${foot}L${middle} ${summit}L${middle + half} ${foot}z" fill="${blendHex(far, 0.7, light)}"/>
        <path d="M${middle} ${summit}l${-cap * 0.72} ${cap}l${cap * 0.4} ${-cap * 0.25}l${cap * 0.32} ${cap * 0.3}l${cap * 0.32} ${-cap * 0.3}l${cap * 0.4} ${cap * 0.25}z" fill="#f7fafc"/>`
    })
    .join('')
}

function drawSea(size: Size, [dark, far, near, light, sky]: Palette, _surface?: string, behind = ''): string {
  const { width, height } = size
  const waves = [far, near, dark].map((color, row) => {
    const [top, step] = [height * (0.6 + row * 0.13), width / 8]
    // Nine crests for eight widths: the last row starts two thirds of a crest left of the picture
    // and still reaches past its right edge.
    const crests = Array.from({ length: 9 }, () => `q${step / 2} ${-step / 4} ${step} 0`).join('')
    return `<path d="M${(-row * step) / 3} ${top}${crests}V${height}H0z" fill="${color}"/>`
  })
  return `${air(size, light, sky)}${sun(size)}${behind}${waves.join('')}`
}

function drawCity(size: Size, [dark, far, near, light, sky]: Palette): string {
  const { width, height } = size
  const houses = Array.from({ length: 12 }, (_, at) => {
    // The remainder makes the roofs uneven without chance: the first three start at 30, 50 and
    // about 37 percent of the height.
    const [left, top] = [(width * at) / 12, height * (0.3 + ((at * 37) % 23) / 70)]
    const windows = [0.25, 0.6].flatMap((across) =>
      [0.12, 0.24, 0.36].map(
        (down) =>
          `<rect x="${left + (width * across) / 12}" y="${top + height * down * 0.8}" width="${width / 70}" height="${height / 45}" fill="#ffe9a8" opacity=".8"/>`,
      ),
    )
    // The extra pixel overlaps the next house, so that no sky shows through a seam. Each house
    // runs past the bottom, and the street drawn last covers its foot.
    return `<rect x="${left}" y="${top}" width="${width / 12 + 1}" height="${height}" fill="${at % 2 ? far : near}"/>${windows.join('')}`
  })
  return `${air(size, light, sky)}${houses.join('')}<rect y="${height * 0.8}" width="${width}" height="${height * 0.2}" fill="${dark}"/>`
}

/**
 * The gradient is found by its id, so a setting may call this once. The lower colour is reached at
 * 70 percent and stays from there.
 */
function air({ width, height }: Size, above: string, below: string): string {
  return `<linearGradient id="sky" x2="0" y2="1"><stop stop-color="${above}"/><stop offset=".7" stop-color="${below}"/></linearGradient>
    <rect width="${width}" height="${height}" fill="url(#sky)"/>`
}

function sun({ width, height }: Size): string {
  return `<circle cx="${width * 0.78}" cy="${height * 0.24}" r="${Math.min(width, height) * 0.09}" fill="#fffbe8"/>`
}

/**
 * Each star takes two numbers from chance, and all stay in the upper 30 percent.
 */
function stars({ width, height }: Size, chance: Seeded): string {
  return Array.from(
    { length: 24 },
    () =>
      `<circle cx="${chance.number() * width}" cy="${chance.number() * height * 0.3}" r="${width / 400}" fill="#fff"/>`,
  ).join('')
}
