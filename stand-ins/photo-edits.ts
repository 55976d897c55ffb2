/*
 * Paints the result of a photo edit without an image model, from the prompt, the photo and a map
 * on which regions are marked in colour. A known edit of a cut-out is tried first and ends the
 * work if it fits. Otherwise the photo is stretched to the wanted size, empty canvas is filled and
 * the light is changed. Then findRegions locates the marked boxes, wishFor reads the wish for each
 * from the prompt, and the altered parts are laid over the picture. All coordinates are pixels of
 * the wanted size.
 */
import sharp, { type Sharp } from 'sharp'
import { PHOTO_EDIT_COLORS } from '#shared/photo-edit/photo-edit.ts'
import { CUT_OUT_EDITS, drawCutOut } from './cut-out-edits.ts'
import { colorsIn, type Thing, thingsIn } from './things.ts'

interface Size {
  width: number
  height: number
}

interface Box extends Size {
  left: number
  top: number
}

interface Region {
  /** Of its colour on the map, from 0. */
  group: number
  /**
   * The smallest box around all marks of that colour, so two separate strokes in one colour become
   * one region that spans both.
   */
  box: Box
}

export function asksForPhotoEdit(prompt: string): boolean {
  return prompt.startsWith('Image 1 is the original to edit.')
}

/**
 * As image models do it: the whole photo is painted anew in slightly other light, each region shows what was asked of
 * it, and grey canvas is filled with more of the scene.
 */
export async function drawPhotoEdit(
  prompt: string,
  [photo, map]: readonly Buffer[],
  size: Size,
  drawThings: (things: readonly Thing[], size: Size) => Buffer,
): Promise<Sharp> {
  const known = photo && (await drawKnownEdit(prompt, photo, size))
  if (known) return known
  // From "flat grey area (left, right) is empty canvas" this takes "left, right". Without such a
  // sentence it stays undefined and no canvas is filled.
  const [, emptySides] = /flat grey area \(([^)]*)\) is empty canvas/.exec(prompt) ?? []
  // Stretching ignores the proportions, so that every pixel lies where findRegions, which
  // stretches the same way, expects it. Dropping alpha leaves three bytes per pixel, on which the
  // offsets in fillCanvas rely.
  const painted = sharp(photo)
    .resize({ ...size, fit: 'fill' })
    .flatten({ background: '#ffffff' })
    .removeAlpha()
  const scene = emptySides ? await fillCanvas(painted, emptySides.split(', '), size) : painted
  const relit = scene.modulate({
    brightness: emptySides ? 1.15 : 1.015,
    hue: prompt.includes('An inverted outline') ? 60 : 0,
  })
  const regions = map && photo ? await findRegions(photo, map, size) : []
  const isCutOut = prompt.includes(ON_GROUND)
  // Rendered once, because each region cuts its part from this same picture. Regions therefore
  // never see each other's edits; where boxes overlap, the later one covers the earlier.
  const before = await relit.png({ compressionLevel: 1 }).toBuffer()
  const edits = regions.map(async ({ group, box }) => {
    const wish = wishFor(group, prompt)
    // Removal is checked first: "remove the lamp" names a thing, but must not have one drawn.
    const things = REMOVING.test(wish) ? [] : thingsIn(wish)
    const input = things.length > 0 ? drawThings(things, box) : await changed(before, box, size, wish)
    const { left, top } = box
    return {
      input: isCutOut && things.length === 0 ? await aroundGround(input, before, box) : input,
      left,
      top,
    }
  })
  return sharp(before).composite(await Promise.all(edits))
}

/** Models paint all a little lighter in the middle, plain ground too. */
const STUDIO_LIGHT =
  '<radialGradient id="light"><stop offset="0" stop-color="#fff" stop-opacity=".09"/><stop offset=".6" stop-color="#808080" stop-opacity="0"/><stop offset="1" stop-opacity=".09"/></radialGradient><path d="M0 0h200v200H0z" fill="url(#light)"/>'

const ON_GROUND = 'The subject is cut out.'

/** What was wished for a cut-out of the table, on the ground that the photo shows. */
async function drawKnownEdit(prompt: string, photo: Buffer, size: Size): Promise<Sharp | null> {
  const small = { width: 32, height: 32 }
  const shown = await sharp(photo)
    .resize({ ...small, fit: 'fill' })
    .removeAlpha()
    .raw()
    .toBuffer()
  // A thing that was trimmed tightly leaves only the middle below it empty.
  const [r = 0, g = 0, b = 0] = shown.subarray(-3 * 16)
  // The bottom row has 32 pixels of three bytes; the last 16 begin at column 16, so the colour
  // comes from the middle of the bottom edge.
  const ground = `rgb(${r},${g},${b})`
  // Without the cut-out sentence the loop has nothing to go through, and null sends the caller on
  // to the general way.
  for (const { wish, cutOut, edited } of prompt.includes(ON_GROUND) ? CUT_OUT_EDITS : []) {
    if (!prompt.includes(`"${wish}"`)) continue
    const original = await sharp(drawCutOut(cutOut, small, ground))
      .removeAlpha()
      .raw()
      .toBuffer()
    // The known cut-out is drawn on the ground found in the photo, so the difference measures the
    // motif and not the ground. On average a level may be off by 8 of 255; beyond that, the photo
    // shows something else and the next entry is tried.
    const off = original.reduce((sum, level, at) => sum + Math.abs(level - (shown[at] ?? 0)), 0)
    if (off / original.length > 8) continue
    return sharp(drawCutOut(edited, size, ground))
      .composite([{ input: drawCutOut(STUDIO_LIGHT, size) }])
      .removeAlpha()
      .modulate({ brightness: 1.015 })
  }
  return null
}

/** Leaves the ground of a cut-out, which its first pixel shows, as it was. */
async function aroundGround(part: Buffer, photo: Buffer, box: Box): Promise<Buffer> {
  const [before, after, [ground = 0]] = await Promise.all([
    sharp(photo).extract(box).removeAlpha().raw().toBuffer(),
    sharp(part).ensureAlpha().raw().toBuffer(),
    sharp(photo).extract({ left: 0, top: 0, width: 1, height: 1 }).raw().toBuffer(),
  ])
  // The two buffers advance at different steps: four bytes per pixel with alpha, three without.
  // Where the photo showed ground, alpha becomes 0, and the picture underneath shows through when
  // the part is laid on it. The part must have exactly the size of the box.
  for (let at = 0, of = 0; at < after.length; at += 4, of += 3) {
    if (before.subarray(of, of + 3).every((level) => Math.abs(level - ground) <= 4)) after[at + 3] = 0
  }
  return sharp(after, { raw: { width: box.width, height: box.height, channels: 4 } })
    .png()
    .toBuffer()
}

/**
 * Looks for neighbouring letters instead of using `\b`, which doesn't count "ń" or "ż" as letters.
 * So "usuń" is found at the end of a wish, while "bez" inside a longer word isn't.
 */
const REMOVING =
  /(?<!\p{L})(?:remove|delete|erase|without|take (?:away|out)|get rid|usuń|usunąć|usun|skasuj|wymaż|bez)(?!\p{L})/iu

/** As the user typed it for the regions of one colour. */
function wishFor(group: number, prompt: string): string {
  // Groups count from 0 but the prompt counts from 1, so group 2 reads the line "R3 …" and the
  // feedback on the line below it. A missing entry gives an empty wish.
  const [, wish = ''] = new RegExp(`^R${group + 1} .*\\n- User feedback: "([^"]*)"`, 'm').exec(prompt) ?? []
  return wish
}

/** What is there in other colours or other light, or what stands beside it instead. */
async function changed(photo: Buffer, box: Box, size: Size, wish: string): Promise<Buffer> {
  if (REMOVING.test(wish)) {
    const right = box.left + box.width
    // Takes the strip to the right if it fits, else the one to the left. In a photo 400 wide, a
    // box at 100 with width 50 copies from 150; one at 340 would reach 440, so it copies from 290.
    // Mirroring the strip makes its near edge meet the box without a seam.
    const beside = right + box.width <= size.width ? right : Math.max(0, box.left - box.width)
    return sharp(photo)
      .extract({ ...box, left: beside })
      .flop()
      .png()
      .toBuffer()
  }
  const part = sharp(photo).extract(box)
  const [color] = colorsIn(wish)
  if (color) return part.tint(color).png().toBuffer()
  // The words also match inside longer ones, such as "darker" or "ciemniej". Any other wish
  // brightens the part, so that an edit shows even when the wish wasn't understood.
  const brightness = /dark|dim|night|ciemn|noc/i.test(wish) ? 0.6 : 1.3
  return part.modulate({ brightness }).png().toBuffer()
}

/** Mirrors the scene at the edges of the photo. */
async function fillCanvas(canvas: Sharp, emptySides: readonly string[], size: Size): Promise<Sharp> {
  const { width, height } = size
  // Works on a clone, since `canvas` itself is still needed for the crop below.
  const pixels = await canvas.clone().raw().toBuffer()
  const isGrey = (x: number, y: number) => {
    const at = (y * width + x) * 3
    return pixels.subarray(at, at + 3).every((level) => Math.abs(level - 0x80) <= 4)
  }
  // Tests 64 evenly spread points instead of a whole line: at a width of 640 these are x = 5, 15
  // and so on up to 635.
  const steps = Array.from({ length: 64 }, (_, step) => (step + 0.5) / 64)
  const greyRow = (y: number) => steps.every((step) => isGrey(Math.floor(step * width), y))
  const greyColumn = (x: number) => steps.every((step) => isGrey(x, Math.floor(step * height)))
  const count = (side: string, length: number, isEmpty: (depth: number) => boolean) => {
    let depth = 0
    // Walks inwards from the edge until a line isn't grey. A side that the prompt doesn't name
    // stays at 0, even if the photo is grey there.
    while (emptySides.includes(side) && depth < length && isEmpty(depth)) depth += 1
    // The first lines of the photo are mixed with grey.
    return depth > 0 ? depth + 4 : 0
  }
  const top = count('top', height, greyRow)
  const bottom = count('bottom', height, (depth) => greyRow(height - 1 - depth))
  const left = count('left', width, greyColumn)
  const right = count('right', width, (depth) => greyColumn(width - 1 - depth))
  const scene = { left, top, width: width - left - right, height: height - top - bottom }
  // If everything is grey, the sides add up to more than the canvas and nothing is left to mirror,
  // so the canvas goes back unchanged.
  if (scene.width < 2 || scene.height < 2) return canvas
  const photo = await canvas.extract(scene).png({ compressionLevel: 1 }).toBuffer()
  const extended = sharp(photo).extend({ top, bottom, left, right, extendWith: 'mirror' })
  return sharp(await extended.png({ compressionLevel: 1 }).toBuffer())
}

/** Where the map shows the colours of the regions and the photo doesn't. */
async function findRegions(photo: Buffer, map: Buffer, size: Size): Promise<Region[]> {
  const [before, after] = await Promise.all(
    [photo, map].map((image) =>
      sharp(image)
        .resize({ ...size, fit: 'fill' })
        .flatten({ background: '#ffffff' })
        .removeAlpha()
        .raw()
        .toBuffer(),
    ),
  )
  const colors = PHOTO_EDIT_COLORS.map(({ hex }) => [...Buffer.from(hex.slice(1), 'hex')])
  // An empty box starts inside out, so that the first pixel sets all four sides. A colour that
  // never occurs keeps a width of minus infinity and falls to the filter at the end.
  const bounds = colors.map(() => ({ left: Infinity, top: Infinity, right: -1, bottom: -1 }))
  for (let pixel = 0; pixel < size.width * size.height; pixel += 1) {
    const at = pixel * 3
    const drawn = [after?.[at] ?? 0, after?.[at + 1] ?? 0, after?.[at + 2] ?? 0]
    // A pixel that hardly differs from the photo wasn't drawn on, so something in the photo that
    // happens to have a region's colour doesn't count as a mark.
    if (
      Math.abs((before?.[at] ?? 0) - (drawn[0] ?? 0)) + Math.abs((before?.[at + 2] ?? 0) - (drawn[2] ?? 0)) <
      40
    )
      continue
    // Allows for marks whose colour shifted slightly through scaling or compression. With no match
    // the index is -1, which finds no box, and the pixel is skipped.
    const color = colors.findIndex((levels) =>
      levels.every((level, channel) => Math.abs(level - (drawn[channel] ?? 0)) < 24),
    )
    const box = bounds[color]
    if (!box) continue
    const [x, y] = [pixel % size.width, Math.floor(pixel / size.width)]
    box.left = Math.min(box.left, x)
    box.top = Math.min(box.top, y)
    // Right and bottom lie one past the last pixel: marks from x = 10 to 19 give 10 and 20, a
    // width of 10.
    box.right = Math.max(box.right, x + 1)
    box.bottom = Math.max(box.bottom, y + 1)
  }
  // Numbers the groups before filtering. The other way round, a dropped colour would shift the
  // later ones, and wishFor would read the wrong wish. Boxes under 8 pixels either way are dropped
  // as stray specks.
  return bounds
    .map(({ left, top, right, bottom }, group) => {
      return { group, box: { left, top, width: right - left, height: bottom - top } }
    })
    .filter(({ box }) => box.width >= 8 && box.height >= 8)
}
