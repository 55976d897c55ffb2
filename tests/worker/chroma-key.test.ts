/*
 * Checks colour keying on small painted scenes whose right answer is known to the pixel.
 * `paintFigure` supplies colours and a matte, a test paints its special case over them, and
 * `keyed` runs the keyer and reads single pixels of the result. The scene's arrays are changed in
 * place, so painting has to come before `keyed`. The last test checks the colour measure by
 * itself.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { alphaBounds } from '#main/media/subject-box.ts'
import { KEY_COLORS } from '#shared/generation/key-colors.ts'
import { chromaKey, keynessFn } from '#worker/chroma-key.ts'

type Channels = [number, number, number]

const WIDTH = 240
const HEIGHT = 200
const PLATE: Channels = [250, 8, 245]
const COAT: Channels = [40, 120, 60]

/** A figure in a green coat on a backdrop that is not quite magenta, with what usually goes wrong on it. */
function paintFigure(plate = PLATE) {
  const rgb = new Uint8Array(WIDTH * HEIGHT * 3)
  const matte = new Uint8Array(WIDTH * HEIGHT)
  // Without `alpha` only the colour changes and the matte keeps its value. That is how a test
  // paints something the matte knows nothing about.
  const fill = (
    left: number,
    top: number,
    width: number,
    height: number,
    color: Channels,
    alpha?: number,
  ) => {
    for (let y = top; y < top + height; y += 1) {
      for (let x = left; x < left + width; x += 1) {
        rgb.set(color, (y * WIDTH + x) * 3)
        if (alpha !== undefined) matte[y * WIDTH + x] = alpha
      }
    }
  }
  fill(0, 0, WIDTH, HEIGHT, plate)
  // The coat covers x from 40 to 199 and y from 30 to 169, painted over the plate. Outside it the
  // matte stays 0.
  fill(40, 30, 160, 140, COAT, 255)
  return { rgb, matte, fill }
}

/**
 * The keyer can answer null for the whole picture. The readers then give undefined or an empty
 * list instead of throwing.
 */
function keyed({ rgb, matte }: ReturnType<typeof paintFigure>, color = KEY_COLORS.magenta) {
  const result = chromaKey(rgb, WIDTH, HEIGHT, color, matte)
  const at = (x: number, y: number) => y * WIDTH + x
  return {
    result,
    alpha: (x: number, y: number) => result?.alpha[at(x, y)],
    color: (x: number, y: number) => [...(result?.rgb.subarray(at(x, y) * 3, at(x, y) * 3 + 3) ?? [])],
  }
}

test('the backdrop goes, the figure stays, and a magenta shirt is part of it', () => {
  const scene = paintFigure()
  // Pure key colour, but the matte still says 255 here, and the shirt touches no backdrop.
  scene.fill(90, 60, 50, 50, [255, 0, 255])
  const { result, alpha, color } = keyed(scene)
  // The plate is the backdrop's painted colour, not the pure key colour.
  assert.deepEqual(result?.plate, { r: 250, g: 8, b: 245 })
  assert.equal(alpha(5, 5), 0)
  assert.equal(alpha(60, 50), 255)
  assert.equal(alpha(115, 85), 255)
  assert.deepEqual(color(115, 85), [255, 0, 255])
})

test('a backdrop that was painted far from the key leaves no haze, whatever its grain', () => {
  const dull: Channels = [220, 52, 205]
  const scene = paintFigure(dull)
  for (let pixel = 0; pixel < WIDTH * HEIGHT; pixel += 1) {
    if (scene.matte[pixel]) continue
    // Darker towards the bottom, with the marks of a JPEG.
    const shade = Math.round((8 * pixel) / (WIDTH * HEIGHT))
    // The grain adds from -4 to 4 and the shade takes away up to 8, so the values stay between 40
    // and 224 and no byte wraps around.
    const grained = dull.map((value, channel) => value - shade + ((pixel * 7 + channel * 5) % 9) - 4)
    scene.rgb.set(grained, pixel * 3)
  }
  const half = COAT.map((value, channel) => Math.round((value + dull[channel]!) / 2)) as Channels
  // One column just right of the coat, half coat and half backdrop. It widens the expected bounds
  // from 160 to 161, while any haze left in the backdrop would stretch them further.
  scene.fill(200, 30, 1, 140, half, 128)
  const { result, alpha } = keyed(scene)
  const bounds = alphaBounds(result?.alpha ?? new Uint8Array(), WIDTH, HEIGHT)
  assert.deepEqual(bounds, { left: 40, top: 30, width: 161, height: 140 })
  assert.ok(alpha(200, 100)! > 100 && alpha(200, 100)! < 200)
})

test('a small gap inside the figure opens when the backdrop shows through it', () => {
  const scene = paintFigure()
  // The matte calls both patches solid, so only their colour can tell the gap from the pink
  // detail.
  scene.fill(60, 100, 7, 9, PLATE)
  // Of the same size, but in a pink of its own.
  scene.fill(160, 100, 7, 9, [240, 60, 200])
  const { alpha } = keyed(scene)
  assert.equal(alpha(63, 104), 0)
  assert.equal(alpha(163, 104), 255)
})

test('a soft edge loses the pink behind it, and a pink glow on solid parts is painted over', () => {
  const scene = paintFigure()
  // Halfway between coat and plate is 145, 64, 153. The lower of red and blue exceeds green by 81,
  // and 81 / 255 is about 0.32, just above the 0.3 asserted below.
  const half = COAT.map((value, channel) => Math.round((value + PLATE[channel]!) / 2)) as unknown as Channels
  scene.fill(200, 30, 1, 140, half, 128)
  // The same mixed colour well inside the coat, where the matte stays 255: here the colour must
  // change and the opacity must not.
  scene.fill(100, 100, 2, 2, half)
  const { alpha, color } = keyed(scene)
  const keyness = keynessFn(KEY_COLORS.magenta)
  const edge = color(200, 100) as unknown as Channels
  assert.ok(keyness(...half) > 0.3)
  assert.equal(keyness(...edge), 0)
  assert.ok(alpha(200, 100)! > 100 && alpha(200, 100)! < 200)
  assert.equal(alpha(100, 100), 255)
  assert.ok(keyness(...(color(100, 100) as unknown as Channels)) < 0.2)
})

test('a picture that fills its frame is not keyed', () => {
  const scene = paintFigure()
  // A coat-coloured band over the full width takes the backdrop away from the top edge and the
  // upper part of both sides.
  scene.fill(0, 0, WIDTH, 60, COAT)
  assert.equal(keyed(scene).result, null)
})

test('each key colour is told from its neighbours', () => {
  // The measure is how far the key's strong channels stand above its weak ones. For magenta that
  // is min(200, 180) - 50 = 130, for green 200 - max(90, 100) = 100. The last two rows are
  // neighbouring colours that share a channel with the key and must score 0.
  const cases: [keyof typeof KEY_COLORS, Channels, number][] = [
    ['magenta', [200, 50, 180], 130 / 255],
    ['green', [90, 200, 100], 100 / 255],
    ['blue', [90, 100, 200], 100 / 255],
    ['yellow', [200, 180, 50], 130 / 255],
    ['yellow', [0, 255, 0], 0],
    ['blue', [255, 0, 255], 0],
  ]
  for (const [name, color, expected] of cases) {
    assert.equal(
      keynessFn(KEY_COLORS[name])(...color).toFixed(6),
      expected.toFixed(6),
      `${name} ${color.join()}`,
    )
  }
})
