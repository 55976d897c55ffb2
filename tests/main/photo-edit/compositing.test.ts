/*
 * Checks how a model's answer is blended into a photo, by building small pictures with known
 * colours and reading single pixels of the result. The first tests measure the masks that decide
 * where the answer may show; the others run the whole blending, for marked regions, for cut-outs
 * with transparency and for photos placed on a larger canvas. For the larger canvases a photo is
 * cut out of a generated scene, so the full scene tells what the surroundings should look like.
 * Regions and frames are given as fractions of the picture, while the pixels read are absolute.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import sharp from 'sharp'
import {
  blendMargin,
  createRegionMask,
  distanceToOutline,
  insidePolygon,
  regionBounds,
  smoothstep,
} from '#main/photo-edit/compositing/photo-edit-masks.ts'
import { expandPhotoEditBase } from '#main/photo-edit/photo-edit-media.ts'
import { compositePhotoEdit } from '#main/photo-edit/compositing/photo-edit-pixels.ts'
import type { LassoPoint, PhotoEditRegion } from '#shared/photo-edit/photo-edit.ts'

const marked = { instruction: 'Change it', group: 0 }
const left = { ...marked, x: 0, y: 0, w: 0.25, h: 1 }
const plain = (width: number, height: number, background: string) =>
  sharp({ create: { width, height, channels: 4, background } })
    .png()
    .toBuffer()

/** Something to recognise: a picture of waves, with a shade added to each colour. */
function scene(width: number, height: number, shade: (x: number, y: number) => number = () => 0) {
  const pixels = new Uint8Array(width * height * 3)
  // Runs over colour values, not pixels: three in a row share a position, and index % 3 shifts the
  // waves between the colours. Without a shade the values lie between 48 and 182, so the shades
  // used below are not clipped.
  for (const index of pixels.keys()) {
    const [x, y] = [Math.floor(index / 3) % width, Math.floor(index / 3 / width)]
    const waves = 12 * Math.sin(x / 5 + (index % 3)) * Math.sin(y / 7)
    pixels[index] = Math.min(
      255,
      Math.max(0, 60 + (80 * x) / width + (30 * y) / height + waves + shade(x, y)),
    )
  }
  return sharp(pixels, { raw: { width, height, channels: 3 } })
    .png()
    .toBuffer()
}

async function read(image: Uint8Array) {
  // Adds an alpha channel where there is none, so that a pixel is four bytes in every picture and
  // the offset below holds.
  const { data, info } = await sharp(image).ensureAlpha().raw().toBuffer({ resolveWithObject: true })
  return (x: number, y: number) => [...data.subarray((y * info.width + x) * 4, (y * info.width + x) * 4 + 4)]
}

test('the feather grows with a region, within the bounds that the photo sets', () => {
  // The divisors cancel the photo's size, which gives squares of 100, 400 and 700 pixels. The
  // middle margin of 60 is 15 percent of the side; the same share would be 15 and 105 for the
  // others, which the bounds turn into 24 and 80.
  const margins = [100, 400, 700].map((side) =>
    blendMargin(regionBounds({ x: 0, y: 0, w: side / 1000, h: side / 800 }, 1000, 800), 1000, 800),
  )
  assert.deepEqual(margins, [24, 60, 80])
})

test('a large lasso is open inside and fades outside like one measured pixel by pixel', () => {
  const [width, height] = [1300, 900]
  // Sixty points run around the centre, and the radius changes between 0.4 and 0.25 after every
  // five. The outline thus has six teeth with notches between them, where the nearest edge is
  // harder to find than on a round shape.
  const points = Array.from({ length: 60 }, (_, index): LassoPoint => {
    const [angle, radius] = [(index / 60) * 2 * Math.PI, index % 10 < 5 ? 0.4 : 0.25]
    return [0.5 + radius * Math.cos(angle), 0.5 + radius * Math.sin(angle)]
  })
  const region = { x: 0.1, y: 0.1, w: 0.8, h: 0.8, points }
  const mask = createRegionMask(width, height, [region])
  const outline = points.map(([x, y]): LassoPoint => [x * width, y * height])
  const margin = blendMargin(regionBounds(region, width, height), width, height)
  let largest = 0
  // Measuring each pixel against the outline would be slow, so every 37th is taken. As 37 does not
  // divide the width, the samples move across the columns from row to row.
  for (let index = 0; index < mask.length; index += 37) {
    // Distances are measured from the middle of a pixel, hence the half.
    const [x, y] = [(index % width) + 0.5, Math.floor(index / width) + 0.5]
    // The mask is 1 inside and falls to 0 at one margin from the outline. Halfway, smoothstep
    // gives 0.5.
    const faded = smoothstep(Math.max(0, 1 - distanceToOutline(x, y, outline) / margin))
    const exact = insidePolygon(x, y, outline) ? 1 : faded
    // A value missing from the mask becomes NaN, which stays the largest and fails the comparison
    // below.
    largest = Math.max(largest, Math.abs(exact - (mask[index] ?? NaN)))
  }
  assert.ok(largest < 0.05, `${largest}`)
})

test('an inverted region keeps its inside and opens the rest', async () => {
  const kept = { ...marked, x: 0.25, y: 0.25, w: 0.5, h: 0.5, invert: true as const }
  const { buffer } = await compositePhotoEdit(
    await plain(200, 200, '#ff0000'),
    await plain(200, 200, '#0000ff'),
    [kept],
    null,
  )
  const at = await read(buffer)
  // The kept square reaches from 50 to 150. Pixels just within its border equal the centre, so the
  // fade lies outside it; at 20, thirty pixels away, the answer shows fully.
  assert.deepEqual(
    [at(51, 51), at(148, 100), at(20, 100)],
    [at(100, 100), [255, 0, 0, 255], [0, 0, 255, 255]],
  )
})

test('a cut-out gets no dark rim where something new stands on nothing', async () => {
  const { buffer } = await compositePhotoEdit(
    await plain(200, 200, 'rgba(0, 0, 0, 0)'),
    await plain(200, 200, '#ffffff'),
    [left],
    null,
  )
  // The region ends at 50, so this pixel lies in its fade. It must be partly transparent yet pure
  // white: the black hidden in the photo's transparent pixels may not darken the colour.
  const [red, , , alpha = 0] = (await read(buffer))(55, 100)
  assert.ok(red === 255 && alpha > 20 && alpha < 235, `${red} ${alpha}`)
})

test('what a model paints behind a cut-out stays away, and what is new gets clean edges', async () => {
  const thing = (color: string) => `<rect x="60" y="60" width="80" height="80" fill="${color}"/>`
  const draw = (content: string) =>
    sharp(Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200">${content}</svg>`))
      .png()
      .toBuffer()
  const hat = '<circle cx="100" cy="40" r="25.5" fill="#2040a0"/>'
  const { buffer, drift } = await compositePhotoEdit(
    await draw(thing('#a04020')),
    await draw(`<rect width="200" height="200" fill="#fdfdfd"/>${thing('#a04020')}${hat}`),
    [{ ...marked, x: 0.3, y: 0, w: 0.4, h: 0.4 }],
    null,
    { ratio: null, ground: 255 },
  )
  const at = await read(buffer)
  // Within the region the painted background becomes transparent again, while the old thing and
  // the new hat keep their exact colours.
  assert.deepEqual(
    [at(65, 10), at(100, 100), at(100, 30)],
    [
      [0, 0, 0, 0],
      [160, 64, 32, 255],
      [32, 64, 160, 255],
    ],
  )
  // The hat begins at 40 - 25.5 = 14.5, so it covers about half of row 14. That pixel should be
  // half transparent with the hat's own red of 32, without any of the bright background mixed in.
  const [red = 0, , , alpha = 0] = at(100, 14)
  assert.ok(alpha > 60 && alpha < 200 && red < 60, `${red} ${alpha}`)
  assert.equal(drift, false)
})

test('a new background behind a cut-out has no holes, and no gap where it meets the edge', async () => {
  const draw = (content: string) =>
    sharp(Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200">${content}</svg>`))
      .png()
      .toBuffer()
  const vase = '<circle cx="100" cy="110" r="50" fill="#a04020"/>'
  const rowsWithGaps = async (behind: string) => {
    const { buffer } = await compositePhotoEdit(
      await draw(vase),
      await draw(`<rect width="200" height="200" fill="#fff"/>${behind}${vase}`),
      [{ ...marked, x: 0, y: 0, w: 1, h: 1 }],
      null,
      { ratio: null, ground: 255 },
    )
    const alphas = await sharp(buffer).extractChannel(3).raw().toBuffer()
    // Collects the rows that have at least one pixel not fully opaque.
    return alphas.reduce(
      (rows, alpha, pixel) => (alpha < 255 ? rows.add(Math.floor(pixel / 200)) : rows),
      new Set(),
    )
  }
  // The cloud is as white as the ground but enclosed by blue sky, so it belongs to the picture and
  // must not become a hole.
  const cloud = '<circle cx="100" cy="30" r="15" fill="#fff"/>'
  assert.equal((await rowsWithGaps(`<rect width="200" height="200" fill="#60a0e0"/>${cloud}`)).size, 0)
  // The table begins at row 120. Above it the white reaches the edge of the picture and becomes
  // transparent; from there down not a single pixel may be open, not even along the vase.
  const aboveTable = await rowsWithGaps('<rect y="120" width="200" height="80" fill="#604020"/>')
  assert.deepEqual(
    [...aboveTable],
    Array.from({ length: 120 }, (_, row) => row),
  )
})

test('a cut-out can be edited where it is not quite opaque', async () => {
  const label = { input: await plain(40, 40, '#20c040'), left: 80, top: 80 }
  for (const opacity of [0.99, 0.8]) {
    const thing = await sharp(await plain(200, 200, '#0000'))
      .composite([{ input: await plain(120, 120, `rgba(160, 64, 32, ${opacity})`), left: 40, top: 40 }])
      .png()
      .toBuffer()
    // The model is shown the cut-out on white, and its answer is that picture with a green label
    // in the middle.
    const shown = await sharp(thing).flatten({ background: '#fff' }).png().toBuffer()
    const answer = await sharp(shown).composite([label]).png().toBuffer()
    const whole = { ...marked, x: 0, y: 0, w: 1, h: 1 }
    const ground = { ratio: null, ground: 255 }
    const { buffer } = await compositePhotoEdit(thing, answer, [whole], null, ground)
    const [red = 0, green = 0, , alpha = 0] = (await read(buffer))(100, 100)
    // At an opacity of 0.8 the alpha is 204, so the limit of 200 lets the label keep the
    // transparency of the thing beneath it.
    assert.ok(red < 40 && green > 170 && alpha > 200, `${opacity}: ${red} ${green} ${alpha}`)
  }
})

test('new surroundings go on behind a cut-out, unless only marked parts are to be filled', async () => {
  const thing = { input: await plain(40, 40, '#a04020'), left: 30, top: 30 }
  const photo = await sharp(await plain(100, 100, '#0000'))
    .composite([thing])
    .png()
    .toBuffer()
  const painted = await sharp(await plain(200, 100, '#60a0e0'))
    .composite([{ ...thing, left: 80 }])
    .png()
    .toBuffer()
  const [sky, brown] = [
    [96, 160, 224, 255],
    [160, 64, 32, 255],
  ]
  const kept = { ...marked, x: 0.2, y: 0.2, w: 0.6, h: 0.6, invert: true as const }
  // Cuts the middle out of the wide picture. The brown square moves from 80 to 30, exactly where
  // the photo has it.
  const behind = await sharp(painted).extract({ left: 50, top: 0, width: 100, height: 100 }).png().toBuffer()
  const around = await compositePhotoEdit(photo, behind, [kept], null, { ratio: null, ground: 255 })
  const inside = await read(around.buffer)
  // The second point lies within the kept region, but the photo is transparent there, so the new
  // sky still shows. The thing itself is left alone.
  assert.deepEqual([inside(5, 5), inside(25, 50), inside(50, 50)], [sky, sky, brown])

  const colors = async (fill: boolean) => {
    // On the canvas of 200 pixels the photo takes the columns from 50 to 150, which puts its brown
    // square at 80, as in the painted picture.
    const frame = { x: 0.25, y: 0, w: 0.5, h: 1, fill }
    const canvas = await expandPhotoEditBase({ buffer: photo, width: 100, height: 100 }, frame)
    const at = await read((await compositePhotoEdit(canvas.buffer, painted, [], frame)).buffer)
    return [at(10, 50), at(100, 10), at(100, 50)]
  }
  assert.deepEqual(await colors(true), [sky, sky, brown])
  // Without filling and without a region nothing of the answer is let in: the new canvas and the
  // transparent parts of the photo both stay empty.
  assert.deepEqual(await colors(false), [[0, 0, 0, 0], [0, 0, 0, 0], brown])
})

test('what a model takes away from a cut-out leaves nothing, and edges stay free of the ground', async () => {
  // Returns the sharp pipeline and not a finished picture, unlike the helpers of the same name
  // above; callers still have to encode it.
  const draw = (content: string) =>
    sharp(Buffer.from(`<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200">${content}</svg>`))
  const cup = '<rect x="60" y="60" width="80" height="80" fill="#f0e0d0"/>'
  const handle = '<rect x="140" y="80" width="30" height="40" fill="#f0e0d0"/>'
  const answer = await draw(`<rect width="200" height="200" fill="#111"/>${cup}`).png().toBuffer()
  const { buffer } = await compositePhotoEdit(
    await draw(cup + handle)
      .png()
      .toBuffer(),
    await sharp(answer).blur(0.8).png().toBuffer(),
    [{ ...marked, x: 0.1, y: 0.1, w: 0.8, h: 0.8 }],
    null,
    { ratio: null, ground: 17 },
  )
  const at = await read(buffer)
  // The handle is gone from the answer and must vanish from the result. The other two pixels are
  // the first column and the last row of the cup, where the dark ground would show if it were not
  // removed.
  assert.deepEqual(
    [at(155, 100)[3], at(60, 100), at(100, 139)],
    [0, [240, 224, 208, 255], [240, 224, 208, 255]],
  )
})

test('it is noticed when a model changes what it should keep, or answers in another shape', async () => {
  const photo = await scene(512, 384)
  const negative = await sharp(photo).negate().png().toBuffer()
  const square = await sharp(photo).resize({ width: 300, height: 300, fit: 'fill' }).png().toBuffer()
  // Four rows more than the photo, a difference of about one percent, which is to be accepted as
  // the same shape.
  const nearly = await sharp(photo).resize({ width: 512, height: 388, fit: 'fill' }).png().toBuffer()
  // Covers 0.9 × 0.9 = 81 percent, so less than a fifth of the photo remains outside the region
  // for comparing.
  const whole = { ...marked, x: 0.05, y: 0.05, w: 0.9, h: 0.9 }
  const compare = async (generated: Buffer, region: PhotoEditRegion, ratio: number | null = null) => {
    const { drift, composited } = await compositePhotoEdit(photo, generated, [region], null, {
      ratio,
      ground: null,
    })
    return [drift, composited]
  }
  assert.deepEqual(await compare(nearly, left), [false, true])
  assert.deepEqual(await compare(negative, left), [true, true])
  // Even the unchanged photo is reported here: with so little to compare, drift cannot be ruled
  // out.
  assert.deepEqual(await compare(photo, whole), [true, true], 'too little is left to compare')
  // An answer of another shape is not blended at all, unless the ratio passed in says that the
  // photo was shown in that shape.
  assert.deepEqual(await compare(square, left), [true, false])
  assert.deepEqual(await compare(square, left, 1), [false, true], 'it had been shown as a square')
})

const [WIDTH, HEIGHT] = [900, 600]
const frame = { x: 0.25, y: 0.2, w: 0.5, h: 0.6, fill: true }
/**
 * The frame in pixels of the 900 by 600 scene, for example 0.25 × 900 = 225. Both have to be
 * changed together.
 */
const place = { left: 225, top: 120, width: 450, height: 360 }
const isPhoto = (x: number, y: number) =>
  x >= place.left && x < place.left + place.width && y >= place.top && y < place.top + place.height

const answers = {
  'one that fits': () => 0,
  'one that is too bright': () => 45,
  'one with other light from each side': (x: number) => 50 - x / 9,
  'an untouched photo in bright surroundings': (x: number, y: number) => (isPhoto(x, y) ? 0 : 45),
}
for (const [name, shade] of Object.entries(answers)) {
  test(`new surroundings meet the photo without a step: ${name}`, async () => {
    const world = await scene(WIDTH, HEIGHT)
    const photo = { buffer: await sharp(world).extract(place).png().toBuffer(), width: 450, height: 360 }
    const canvas = await expandPhotoEditBase(photo, frame)
    const { buffer } = await compositePhotoEdit(canvas.buffer, await scene(WIDTH, HEIGHT, shade), [], frame)
    const [now, truth] = [await read(buffer), await read(world)]
    // Takes points in the fourth pixel outside the photo along all four sides, where a step in
    // brightness would be seen first. The runs of 300 stay clear of the corners.
    const edges = Array.from({ length: 300 }, (_, index) => [
      [225 - 4, 150 + index],
      [675 + 3, 150 + index],
      [300 + index, 120 - 4],
      [300 + index, 480 + 3],
    ])
    const off = edges.flat().map(([x = 0, y = 0]) => (now(x, y)[0] ?? 0) - (truth(x, y)[0] ?? 0))
    const mean = off.reduce((sum, level) => sum + Math.abs(level), 0) / off.length
    // Without an adjustment the answer that is too bright would be off by about 45 here.
    assert.ok(mean < 3, `${mean}`)
    // The inside of the photo has to stay exactly as it was.
    assert.deepEqual(now(450, 300), truth(450, 300))
  })
}

test('a region far from the new canvas gets the light that the photo has around it', async () => {
  const world = await scene(WIDTH, HEIGHT)
  const whole = await sharp(world).extract({ left: 0, top: 0, width: WIDTH, height: 480 }).png().toBuffer()
  // The photo fills the upper 480 of 600 rows, and the new canvas below it is not to be filled.
  const below = { x: 0, y: 0, w: 1, h: 0.8, fill: false }
  const canvas = await expandPhotoEditBase({ buffer: whole, width: WIDTH, height: 480 }, below)
  const region = { ...marked, x: 0.4, y: 0.1, w: 0.2, h: 0.2 }
  // The extra light fades downwards: about 39 at row 70 and 30 at row 169, where the region is
  // measured, but hardly more than 1 at the photo's lower end. A correction taken from there would
  // leave the region far too bright.
  const lit = await scene(WIDTH, HEIGHT, (_x, y) => 45 - y / 11)
  const { buffer } = await compositePhotoEdit(canvas.buffer, lit, [region], below)
  const [now, truth] = [await read(buffer), await read(world)]
  const off = Array.from({ length: 100 }, (_, index) => {
    const [x, y] = [400 + index, 70 + index]
    return Math.abs((now(x, y)[0] ?? 0) - (truth(x, y)[0] ?? 0))
  })
  assert.ok(Math.max(...off) < 8, `${Math.max(...off)}`)
})

test('a line that a model draws where the photo ended is covered', async () => {
  const world = await scene(WIDTH, HEIGHT)
  const photo = { buffer: await sharp(world).extract(place).png().toBuffer(), width: 450, height: 360 }
  const canvas = await expandPhotoEditBase(photo, frame)
  // True for the photo's first row and first column, which gives a line one pixel wide along its
  // top and left sides.
  const isBorder = (x: number, y: number) => isPhoto(x, y) !== (isPhoto(x - 1, y) && isPhoto(x, y - 1))
  const answer = await scene(WIDTH, HEIGHT, (x, y) => (isBorder(x, y) ? -40 : 0))
  const { buffer } = await compositePhotoEdit(canvas.buffer, answer, [], frame)
  const [now, truth] = [await read(buffer), await read(world)]
  const off = Array.from({ length: 200 }, (_, index) => {
    const [x, y] = [300 + index, place.top]
    // Keeps the sign, so that scattered differences cancel out while a dark line of 40 levels
    // would pull the mean down.
    return (now(x, y)[0] ?? 0) - (truth(x, y)[0] ?? 0)
  })
  const mean = off.reduce((sum, level) => sum + level, 0) / off.length
  assert.ok(Math.abs(mean) < 4, `${mean}`)
})
