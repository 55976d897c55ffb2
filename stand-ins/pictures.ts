/*
 * Draws a picture for an images request, with SVG markup as the usual source and sharp as the
 * renderer, and hands it back in base64. drawAnswer numbers the request, seeds its chance from
 * that number and the prompt, and sends logo wishes to drawMark; other requests go through
 * pictureSize and paint before they are encoded. paint tries the special kinds of picture first
 * and ends at a plain scene with things in it. The counter is the one state shared between
 * requests, while the chance is handed from helper to helper, so the order in which they draw from
 * it shapes the result.
 */
import sharp, { type Sharp } from 'sharp'
import { blendHex } from '#shared/colors.ts'
import { AS_SIGNATURE, drawBrandPicture } from './brand-pictures.ts'
import { asksForCharacterSheet, drawCharacterSheet } from './creator-models.ts'
import { type Cast, castOf, withoutCast } from './cast.ts'
import { asksForLogo, drawMark } from './marks.ts'
import { asksForPhotoEdit, drawPhotoEdit } from './photo-edits.ts'
import { drawRecipePicture } from './recipe-pictures.ts'
import { type Seeded, seeded } from './seeded.ts'
import { drawSetting } from './settings.ts'
import { asksForStyleSheet, drawStyleSheet } from './style-sheets.ts'
import { BACKGROUNDS, colorsIn, drawThing, naturalColor, type Thing, thingsIn } from './things.ts'

/** The members of an images request that the drawing follows. */
export interface PictureRequest {
  model: string
  prompt: string
  aspect_ratio?: string
  resolution?: string
  quality?: string
  output_format?: 'png' | 'jpeg'
  background?: 'transparent'
  input_references?: { image_url: { url: string } }[]
}

/**
 * b64_json holds bare base64 without a data URL prefix, so media_type is what tells the reader how
 * to decode it.
 */
export interface PictureAnswer {
  b64_json: string
  media_type: string
}

const LONG_SIDE: Record<string, number> = { '1K': 1024, '2K': 2048, '4K': 4096 }

/** Providers don't always keep to the format that was asked for. */
const WEBP_EVERY = 5

/** Each request for the same prompt gets another picture, as a real model would give. */
let drawn = 0

/** A picture of the asked shape, format and background. Vector models answer with a logo. */
export async function drawAnswer(request: PictureRequest): Promise<PictureAnswer> {
  // Counted before the first await, so requests that run side by side still get different numbers.
  // Logos count as well.
  const number = (drawn += 1)
  const chance = seeded(`${number} ${request.prompt}`)
  const drawsVectors = /vector/i.test(request.model)
  if (drawsVectors || asksForLogo(request.prompt)) {
    const mark = await drawMark(request.prompt, chance)
    const drawing = Buffer.from(mark.svg)
    // SVG leaves here just for a vector model whose mark isn't a picture; the other logos are
    // rendered to PNG.
    return mark.isPicture || !drawsVectors
      ? answer(await sharp(drawing).png().toBuffer(), 'image/png')
      : answer(drawing, 'image/svg+xml')
  }
  const { width, height } = pictureSize(request)
  const picture = await paint(request, { width, height }, chance)
  // Stands before the check of output_format, so requests 5, 10 and so on get WebP even when they
  // asked for JPEG, unless they ended as a logo above.
  if (number % WEBP_EVERY === 0) return answer(await picture.webp({ quality: 95 }).toBuffer(), 'image/webp')
  if (request.output_format === 'jpeg') {
    // JPEG has no alpha channel, so see-through parts are laid on white first.
    return answer(
      await picture.flatten({ background: '#ffffff' }).jpeg({ quality: 88 }).toBuffer(),
      'image/jpeg',
    )
  }
  return answer(await picture.png({ compressionLevel: 4 }).toBuffer(), 'image/png')
}

interface Size {
  width: number
  height: number
}

/**
 * The branches run from the most specific to the most general, and the first that fits wins. A
 * transparent background and a keyed colour come before the references are looked at, so such
 * pictures ignore them.
 */
async function paint(request: PictureRequest, size: Size, chance: Seeded): Promise<Sharp> {
  const wish = wishIn(request.prompt)
  const things = thingsIn(wish)
  const isAbstract = things.length === 0 && ABSTRACT.test(wish)
  // Takes its numbers from the chance even if a later branch drops the subject, so moving this
  // line changes what those branches draw.
  const subject = isAbstract ? drawForms(colorsIn(wish), size, chance) : drawSubjects(things, size, chance)
  if (request.background === 'transparent') return sharp(svg(size, subject))
  // Captures the hex colour alone: "exact RGB 0, 255, 0 (#00FF00)" gives "#00FF00", which then
  // fills the canvas behind the subject.
  const keyed = /exact RGB \d+, \d+, \d+ \((#[0-9A-F]{6})\)/i.exec(request.prompt)?.[1]
  if (keyed)
    return sharp(svg(size, `<rect width="${size.width}" height="${size.height}" fill="${keyed}"/>${subject}`))
  const references = (request.input_references ?? []).map(({ image_url: { url } }) => url)
  if (asksForStyleSheet(request.prompt)) {
    return sharp(await drawStyleSheet(request.prompt, references.map(bytesOf), size.width))
  }
  if (asksForCharacterSheet(request.prompt)) {
    return sharp(svg(size, drawCharacterSheet(request.prompt, size)))
  }
  if (asksForPhotoEdit(request.prompt)) {
    // Passed on as a callback, so that the photo edit can have things drawn in a box of its own
    // size with the same chance.
    const drawWanted = (wanted: readonly Thing[], box: Size) => svg(box, drawSubjects(wanted, box, chance))
    return drawPhotoEdit(request.prompt, references.map(bytesOf), size, drawWanted)
  }
  const cast = await castOf(request.prompt, references)
  const { logo, others } = cast
  const [reference] = others
  const namesReferences = /^INPUT REFERENCE 1 /m.test(request.prompt)
  // Reference numbers in a prompt begin at 1, hence the + 1: a logo that is second in the list
  // becomes INPUT REFERENCE 2. The leading line break gives the sentence a line of its own.
  const signed = logo
    ? `\nINPUT REFERENCE ${references.indexOf(logo) + 1} is the brand's logo${AS_SIGNATURE}`
    : ''
  // A lone reference that the prompt doesn't name skips this and is left for the recipe or the
  // repaint below. A cast with a figure skips it too, as drawCast has to place that figure.
  const forBrand =
    (namesReferences || !reference) &&
    !cast.figure &&
    (await drawBrandPicture(request.prompt + signed, references, size, chance))
  if (forBrand) return sharp(svg(size, forBrand))
  const scene = drawSetting(wish, size, chance, cast.colors)
  // With named references but no others left besides the logo, the list is empty and the scene
  // comes back with nothing put into it.
  if (namesReferences || others.length > 1) return putIntoScene(others, size, scene)
  if (reference) {
    const ofRecipe = await drawRecipePicture(withoutCast(request.prompt), bytesOf(reference), size, chance)
    return ofRecipe ?? repaint(reference, size, chance)
  }
  // The forms begin with a rect over the whole canvas, so for an abstract wish they cover the
  // scene.
  return sharp(svg(size, scene + (isAbstract ? subject : drawCast(cast, things, size, chance))))
}

/**
 * The lookbehind keeps "tło" from matching inside "światło". The end is left open, so "textured"
 * and "backgrounds" fit as well.
 */
const ABSTRACT = /(?<!\p{L})(?:abstract|gradient|background|texture|wallpaper|abstrak|tapet|tekstur|tło)/iu

/** Large overlapping discs, for pictures of nothing. */
function drawForms([color]: readonly string[], { width, height }: Size, chance: Seeded): string {
  const base = color ?? chance.pick(BODIES)
  // The discs go from large to small, so later ones aren't hidden: on a square of 1024 the radius
  // falls from 563 to 236 while the centre moves down from 205 to 1024.
  const discs = [0.9, 0.7, 0.5, 0.3, 0.15].map((light, index) => {
    const [x, y] = [chance.number() * width, height * (0.2 + index * 0.2)]
    return `<circle cx="${x}" cy="${y}" r="${Math.max(width, height) * (0.55 - index * 0.08)}" fill="${blendHex('#ffffff', light, base)}"/>`
  })
  return `<rect width="${width}" height="${height}" fill="${blendHex('#ffffff', 0.5, base)}"/>${discs.join('')}`
}

/** Whoever is in the picture stands beside what else it is about. */
function drawCast({ figure, colors }: Cast, things: readonly Thing[], size: Size, chance: Seeded): string {
  // Drops the first and last colour of the cast. With two or fewer nothing would be left to pick
  // from, so the fixed bodies step in.
  const bodies = colors.length > 2 ? colors.slice(1, -1) : BODIES
  if (!figure) return drawSubjects(things, size, chance, bodies)
  const { width, height } = size
  // The figure already stands for the person, so a drawn one is left out.
  const others = things.filter(({ name }) => !BACKGROUNDS.has(name) && !name.startsWith('person'))
  // The figure's box is half the canvas wide: from 4% to 54% beside other things, from 25% to 75%
  // alone. It ends at 96% of the height.
  const [left, top, tall] = [others.length > 0 ? width * 0.04 : width * 0.25, height * 0.2, height * 0.76]
  // The check for an empty list matters, because drawSubjects would answer it with a vessel, a
  // fruit or a tree.
  const beside = others.length > 0 ? drawSubjects(others.slice(0, 2), size, chance, bodies) : ''
  return `<g transform="translate(${width * 0.32} ${height * 0.27}) scale(0.7)">${beside}</g>
    <ellipse cx="${left + width * 0.25}" cy="${top + tall}" rx="${tall * 0.17}" ry="${tall * 0.02}" opacity=".3"/>
    <image href="${figure}" x="${left}" y="${top}" width="${width / 2}" height="${tall}" preserveAspectRatio="xMidYMax meet"/>`
}

/** What somebody typed; the studio adds rules of its own in paragraphs behind it. */
function wishIn(prompt: string): string {
  return withoutCast(prompt).split('\n\n').slice(0, 2).join(' ')
}

/** References that shall appear in the picture stand side by side in its scene. */
async function putIntoScene(dataUrls: readonly string[], size: Size, scene: string): Promise<Sharp> {
  // Two references on 1024 by 1024 get min(614, 410) = 410 pixels a side and gaps of 68, so they
  // start at 68 and 546.
  const side = Math.round(Math.min(size.height * 0.6, (size.width * 0.8) / dataUrls.length))
  const gap = (size.width - side * dataUrls.length) / (dataUrls.length + 1)
  // rotate() without an angle applies the EXIF orientation, which has to happen before the crop to
  // a square.
  const things = dataUrls.map(async (dataUrl, index) => ({
    input: await sharp(bytesOf(dataUrl))
      .rotate()
      .resize({ width: side, height: side, fit: 'cover' })
      .png()
      .toBuffer(),
    left: Math.round(gap + index * (side + gap)),
    top: Math.round(size.height * 0.9 - side),
  }))
  return sharp(svg(size, scene)).composite(await Promise.all(things))
}

/** With references the picture resembles the first one, so that an edit looks like an edit. */
async function repaint(dataUrl: string, size: Size, chance: Seeded): Promise<Sharp> {
  // The base is brought to exactly the asked size, because sharp refuses an overlay larger than
  // its base and the light below is drawn at that size.
  const base = await sharp(bytesOf(dataUrl))
    .rotate()
    .resize({ ...size, fit: 'cover' })
    .flatten({ background: '#ffffff' })
    .modulate({ hue: Math.round(chance.between(10, 60)), brightness: 1.05 })
    .png({ compressionLevel: 1 })
    .toBuffer()
  const { width, height } = size
  const light = `<radialGradient id="light"><stop stop-color="#fff" stop-opacity=".55"/><stop offset="1" stop-color="#fff" stop-opacity="0"/></radialGradient>
    <circle cx="${chance.number() * width}" cy="${chance.number() * height * 0.5}" r="${width * 0.35}" fill="url(#light)"/>`
  return sharp(base).composite([{ input: svg(size, light) }])
}

function bytesOf(dataUrl: string): Buffer {
  // Without a comma indexOf gives -1, so the slice starts at 0 and the whole string is decoded.
  return Buffer.from(dataUrl.slice(dataUrl.indexOf(',') + 1), 'base64')
}

function pictureSize(request: PictureRequest): Size {
  const [across = 1, down = 1] = (request.aspect_ratio ?? '1:1').split(':').map(Number)
  // A ratio that can't be read, such as "auto", gives NaN and falls back to a square. "16:9" at 1K
  // becomes 1024 by 576, and "2:3" becomes 683 by 1024.
  const ratio = across / down || 1
  const long = LONG_SIDE[request.resolution ?? '1K'] ?? 1024
  const [width, height] = ratio >= 1 ? [long, long / ratio] : [long * ratio, long]
  return { width: Math.round(width), height: Math.round(height) }
}

const LINE = '#2b2d33'
const BODIES = ['#e76f51', '#2a9d8f', '#6c5ce7', '#e9c46a', '#335c81', '#c8553d'] as const
/**
 * Tied to the three offsets in drawSubjects: a fourth thing would find no offset there and get NaN
 * as its position.
 */
const MOST_THINGS = 3

/** The first thing stands large in the middle, others smaller at its sides. */
function drawSubjects(
  things: readonly Thing[],
  size: Size,
  chance: Seeded,
  bodies: readonly string[] = BODIES,
): string {
  if (things.length === 0) return drawSubject(size, chance)
  const objects = things.filter(({ name }) => !BACKGROUNDS.has(name))
  const side = Math.min(size.width, size.height)
  // Backgrounds are drawn as things just when there is nothing else. The list is reversed after
  // the mapping, since SVG paints later elements on top and the first thing belongs in front.
  return (objects.length > 0 ? objects : things)
    .slice(0, MOST_THINGS)
    .map(({ name, color }, index) => {
      const share = index === 0 ? 0.56 : 0.26
      // The cap of 1.3 short sides keeps the others near the middle of a wide canvas: at 1024 by
      // 576 they stand 262 pixels off it, not 358.
      const across = [0, 0.35, -0.35][index]! * Math.min(size.width, side * 1.3)
      const [x, y] = [size.width / 2 + across, size.height * (index === 0 ? 0.55 : 0.7)]
      const turn = chance.between(-4, 4).toFixed(1)
      // A colour from the wish wins over the thing's natural one, and the chance decides last.
      const drawing = drawThing(name, {
        body: color ?? naturalColor(name) ?? chance.pick(bodies),
        line: LINE,
      })
      // Transforms apply from right to left: the drawing's point (128, 128) moves to the origin,
      // is scaled and turned there, and then goes to its place. On a square of 1024 the first
      // thing is scaled by 2.24.
      return `<g transform="translate(${x} ${y}) rotate(${turn}) scale(${(side * share) / 256}) translate(-128 -128)">${drawing}</g>`
    })
    .toReversed()
    .join('')
}

/** One thing in the middle with a margin on all sides: a vessel, a fruit or a tree. */
function drawSubject({ width, height }: Size, chance: Seeded): string {
  const [dark, light] = [LINE, '#f4e4c8']
  const color = chance.pick(BODIES)
  const shape = chance.pick([
    `<path d="M-22-60h44v26c34 12 42 40 42 62 0 34-24 52-64 52s-64-18-64-52c0-22 8-50 42-62z" fill="${color}"/><path d="M-30-70h60v16h-60z" fill="${dark}"/><path d="M-44 10c4-20 14-30 26-36" stroke="${light}" stroke-width="8" fill="none" stroke-linecap="round"/>`,
    `<circle r="62" cy="14" fill="${color}"/><path d="M0-46c0-18 8-28 20-34" stroke="${dark}" stroke-width="8" fill="none" stroke-linecap="round"/><path d="M4-56c18-22 42-18 52-10-14 18-36 22-52 10z" fill="#4f8a4b"/><ellipse cx="-24" cy="-10" rx="14" ry="20" fill="#fff" opacity=".35"/>`,
    `<path d="M-9 10h18v70h-18z" fill="${dark}"/><circle r="46" cy="-26" fill="${color}"/><circle r="32" cx="-36" cy="4" fill="${color}"/><circle r="34" cx="36" cy="0" fill="${color}"/><circle r="16" cx="-14" cy="-44" fill="${light}" opacity=".5"/>`,
  ])
  // The shapes are drawn around the origin in a space of about 200 units, so 1024 pixels give a
  // scale between 4.1 and 5.4.
  const scale = (Math.min(width, height) / 200) * chance.between(0.8, 1.05)
  const turn = chance.between(-6, 6).toFixed(1)
  return `<g transform="translate(${width / 2} ${height * 0.54}) scale(${scale.toFixed(2)}) rotate(${turn})">${shape}</g>`
}

function svg({ width, height }: Size, content: string): Buffer {
  // There is no viewBox, so one unit of the content is one pixel of the canvas.
  return Buffer.from(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">${content}</svg>`,
  )
}

function answer(bytes: Buffer, mediaType: string): PictureAnswer {
  return { b64_json: bytes.toString('base64'), media_type: mediaType }
}
