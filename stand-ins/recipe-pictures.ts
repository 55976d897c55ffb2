/*
 * Turns a prompt and a reference picture into a sharp pipeline that shows which recipe the prompt
 * asked for. A scene in the prompt wins: the reference is laid on a drawn thing that stands in a
 * drawn setting. Without a scene the first fitting treatment applies, or else a tint in a colour
 * that the prompt names, and with none of these the caller gets null. The mockup takes its numbers
 * from the given chance in a fixed order, so the same seed repeats the same picture.
 */
import sharp, { type Sharp } from 'sharp'
import type { Seeded } from './seeded.ts'
import { drawSetting } from './settings.ts'
import { colorsIn } from './things.ts'

interface Size {
  width: number
  height: number
}

/** What the recipes of the canvas make of a picture, so that one sees which of them it went through. */
export async function drawRecipePicture(
  prompt: string,
  reference: Buffer,
  size: Size,
  chance: Seeded,
): Promise<Sharp | null> {
  const scene = sceneIn(prompt)
  if (scene) return photographMockup(scene, reference, size, chance)
  const [, treat] = TREATMENTS.find(([words]) => words.test(prompt)) ?? []
  // Colours count in the first sentence alone: "Make it teal. Keep the white background" gives
  // teal, and the white is never looked at.
  const [color] = colorsIn(prompt.split('. ')[0] ?? '')
  if (!treat && !color) return null
  // The picture is turned upright by its own orientation tag, cropped to fill the size, and laid
  // on white, so that treatments meet no transparent pixels.
  const picture = sharp(reference)
    .rotate()
    .resize({ ...size, fit: 'cover' })
    .flatten({ background: '#ffffff' })
  return treat ? treat(picture, size) : picture.tint(color ?? '')
}

/** By the words that ask for them, also in recipes that somebody has written: the first that fits. */
const TREATMENTS: readonly [words: RegExp, treat: (picture: Sharp, size: Size) => Sharp | Promise<Sharp>][] =
  [
    [/(?<!\p{L})(?:ink|line art|line drawing|outlines?|sketch|pencil|tusz|kresk|szkic|ołów)/iu, drawLines],
    [
      /(?<!\p{L})(?:pixel|mosaic|mozaik)/iu,
      async (picture, { width, height }) =>
        sharp(await picture.png().toBuffer())
          .resize(Math.round(width / 24), Math.round(height / 24))
          .png()
          .toBuffer()
          .then((small) => sharp(small).resize({ width, height, fit: 'fill', kernel: 'nearest' })),
    ],
    [
      /(?<!\p{L})(?:black[- ]and[- ]white|monochrome|greyscale|grayscale|czarno-?biał)/iu,
      (picture) => picture.greyscale(),
    ],
    [/(?<!\p{L})(?:vintage|sepia|film|retro|old photo)/iu, (picture) => picture.tint('#c49a6c')],
    [
      /(?<!\p{L})(?:paint|watercolou?r|oil|gouache|akwarel|malowan|obraz olejn)/iu,
      (picture) => picture.blur(3).modulate({ saturation: 1.6 }),
    ],
  ]

/** Black lines on white, wherever one surface ends and another begins. */
function drawLines(picture: Sharp): Sharp {
  // The weights add up to zero, so an even surface gives 0. The line step then makes 400 - 45 * 0,
  // which is clipped to white, while a difference of 9 gives -5, which is black.
  const around = [-1, -1, -1, -1, 8, -1, -1, -1, -1]
  return picture
    .greyscale()
    .blur(1.8)
    .convolve({ width: 3, height: 3, kernel: around, scale: 1 })
    .linear(-45, 400)
}

interface MockupScene {
  carrier: string
  place: string
}

/** What carries the picture, and where. */
function sceneIn(prompt: string): MockupScene | null {
  // The rest of such a line serves twice: its words pick the carrier and also the setting behind
  // it.
  const [, own] = /^SCENE DIRECTION \([^)]*\): (.+)/m.exec(prompt) ?? []
  if (own) return { carrier: own, place: own }
  // From "The reference artwork as a mug fills the frame. A wooden table" the carrier is "a mug"
  // and the place is what follows the first full stop. With nothing after that stop there is no
  // scene.
  const [, carrier, place] = /^The reference artwork as (.+?) fills[^.]*\.(.*)/m.exec(prompt) ?? []
  return carrier && place ? { carrier, place } : null
}

interface Carrier {
  /** Both in a square of a hundred units. */
  body: string
  print: { left: number; top: number } & Size
  /** It shines instead of being printed. */
  isScreen?: true
}

/**
 * Stands in when no words of CARRIERS fit. The print keeps 5 units of paper free at the sides and
 * 6 above and below.
 */
const SHEET: Carrier = {
  body: '<rect x="12" y="3" width="76" height="94" fill="#2b2d33"/><rect x="14" y="5" width="72" height="90" fill="#fdfcf9"/>',
  print: { left: 19, top: 11, width: 62, height: 78 },
}
const CARRIERS: readonly [words: RegExp, carrier: Carrier][] = [
  [
    /mug|\bcup|kub[ek]/i,
    {
      body: '<path d="M74 34h6a15 15 0 0 1 0 36h-6" fill="none" stroke="#efe9de" stroke-width="7"/><rect x="14" y="16" width="62" height="80" rx="7" fill="#fbf8f2"/>',
      print: { left: 22, top: 28, width: 46, height: 56 },
    },
  ],
  [
    /tote|\bbag|pouch|torb/i,
    {
      body: '<path d="M34 26c0-32 32-32 32 0" fill="none" stroke="#d3c19b" stroke-width="4"/><rect x="12" y="24" width="76" height="73" rx="2" fill="#efe4cb"/>',
      print: { left: 25, top: 34, width: 50, height: 54 },
    },
  ],
  [
    /shirt|garment|koszul/i,
    {
      body: '<path d="M34 6L6 20l9 24 12-5v58h46V39l12 5 9-24L66 6c-4 13-28 13-32 0z" fill="#f6f3ec"/>',
      print: { left: 34, top: 32, width: 32, height: 42 },
    },
  ],
  [
    /phone|screen|telefon|ekran/i,
    {
      body: '<rect x="22" y="1" width="56" height="98" rx="8" fill="#202228"/>',
      print: { left: 25, top: 6, width: 50, height: 88 },
      isScreen: true,
    },
  ],
]

async function photographMockup(
  { carrier, place }: MockupScene,
  reference: Buffer,
  size: Size,
  chance: Seeded,
): Promise<Sharp> {
  const { width, height } = size
  const { body, print, isScreen } = CARRIERS.find(([words]) => words.test(carrier))?.[1] ?? SHEET
  // For 1000 by 800 and a drawn 0.7, a unit is 5.6 pixels: the thing is 560 wide, starts at 220
  // and 160, and stands at 720, nine tenths down.
  const unit = (Math.min(width, height) * chance.between(0.68, 0.78)) / 100
  const [left, top] = [(width - 100 * unit) / 2, height * 0.9 - 100 * unit]
  const box = { width: Math.round(print.width * unit), height: Math.round(print.height * unit) }
  // A screen is filled to its edges, while a print keeps the whole picture and gets white margins.
  // Multiplied onto the body below, that white leaves the body's own colour.
  const printed = await sharp(reference)
    .rotate()
    .resize({ ...box, fit: isScreen ? 'cover' : 'contain', background: '#ffffff' })
    .flatten({ background: '#ffffff' })
    .png({ compressionLevel: 1 })
    .toBuffer()
  // The body is repeated in one dark colour, a little aside. Only values that begin with # are
  // replaced, so a handle with fill="none" stays open.
  const shadow = `<ellipse cx="50" cy="98" rx="52" ry="3.5" fill="#14161c" opacity=".35"/><g opacity=".18" transform="translate(3 2)">${body.replaceAll(/(fill|stroke)="#\w+"/g, '$1="#14161c"')}</g>`
  const light = `<linearGradient id="light" x2="1" y2=".6"><stop stop-color="#fff" stop-opacity=".22"/><stop offset=".5" stop-color="#fff" stop-opacity="0"/><stop offset="1" stop-color="#14161c" stop-opacity=".3"/></linearGradient><rect width="${width}" height="${height}" fill="url(#light)"/>`
  const thing = `<g transform="translate(${left} ${top}) scale(${unit})">${shadow}${body}</g>`
  // The setting draws from chance after the unit above has, and swapping the two would change the
  // picture of a given seed. The light comes last, so that it falls on the print too.
  return sharp(svg(size, drawSetting(place, size, chance) + thing)).composite([
    {
      input: printed,
      left: Math.round(left + print.left * unit),
      top: Math.round(top + print.top * unit),
      blend: isScreen ? 'over' : 'multiply',
    },
    { input: svg(size, light) },
  ])
}

function svg({ width, height }: Size, content: string): Buffer {
  return Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${content}</svg>`,
  )
}
