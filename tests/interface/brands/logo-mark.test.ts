import assert from 'node:assert/strict'
import { test } from 'node:test'
import sharp from 'sharp'
import { findInk, type Ink } from '#interface/brands/logo-mark/ink-pieces.ts'
import { composeLockup, lockupArrangement } from '#interface/brands/logo-mark/lockup-layout.ts'
import { logoLockups } from '#interface/brands/logo-mark/logo-lockups.ts'
import type { Box, LogoSilhouette } from '#interface/brands/logo-mark/logo-mark.ts'
import { capLetterBox, findWordmark, splitSymbolWordmark } from '#interface/brands/logo-mark/wordmark.ts'
import { tintSvgSilhouette } from '#interface/brands/logo-silhouette.ts'
import { SAMPLE_LOGOS } from '#interface/dev/sample-logos.ts'

async function inkOf(svg: string): Promise<Ink> {
  const { data, info } = await sharp(Buffer.from(tintSvgSilhouette(svg, '#000000', 'luminance')))
    .trim()
    .resize(1024, 1024, { fit: 'inside' })
    .ensureAlpha()
    .raw()
    .toBuffer({ resolveWithObject: true })
  return findInk(new Uint8ClampedArray(data), info.width, info.height)
}

test('a name keeps its accents, dots and descenders when the symbol is taken off', async () => {
  const cases: [keyof typeof SAMPLE_LOGOS, symbol: number, wordmark: number][] = [
    ['symbolBeside', 3, 7],
    ['symbolAbove', 1, 8],
    ['accentsAndDescenders', 1, 14],
  ]
  for (const [name, symbol, wordmark] of cases) {
    const parts = splitSymbolWordmark(await inkOf(SAMPLE_LOGOS[name]))
    assert.deepEqual([parts?.symbol.length, parts?.wordmark.length], [symbol, wordmark], name)
  }
  assert.equal(
    splitSymbolWordmark(await inkOf(SAMPLE_LOGOS.lettersOnly)),
    null,
    'O and e stand a little lower',
  )
})

/** Plain blocks in place of letters and symbol. */
function blocks(boxes: [x: number, y: number, w: number, h: number][], w: number, h: number) {
  const pixels = new Uint8ClampedArray(w * h * 4)
  for (const [left, top, width, height] of boxes) {
    for (let y = top; y < top + height; y += 1) {
      for (let x = left; x < left + width; x += 1) pixels[(y * w + x) * 4 + 3] = 255
    }
  }
  const ink = findInk(pixels, w, h)
  const d = boxes.map(([x, y, width, height]) => `M${x} ${y}h${width}v${height}h-${width}Z`).join('')
  const box: Box = { x: 0, y: 0, w, h }
  const mark: LogoSilhouette = {
    kind: 'vector',
    d,
    fillRule: 'nonzero',
    box,
    ink,
    capLetter: capLetterBox(ink),
  }
  return { ink, mark }
}

test('a name has at least three letters on one line', () => {
  const letter = (x: number, y = 10, h = 20): [number, number, number, number] => [x, y, 12, h]
  const lettersIn = (...boxes: [number, number, number, number][]) =>
    findWordmark(blocks(boxes, 200, 60).ink).length
  assert.equal(lettersIn(letter(0), letter(20)), 0)
  assert.equal(lettersIn(letter(0), letter(20), letter(40, 14, 16)), 3)
  assert.equal(lettersIn(letter(0), letter(20), letter(40, 30)), 0, 'one stands lower')
  assert.equal(
    lettersIn([0, 0, 30, 30], letter(40, 18, 12), letter(60, 18, 12), letter(80, 18, 12)),
    3,
    'a tall symbol',
  )
  const { ink } = blocks([letter(0, 20, 10), letter(20), letter(40)], 200, 60)
  assert.deepEqual(capLetterBox(ink), { x: 20 / 200, y: 10 / 60, w: 12 / 200, h: 20 / 60 })
})

test('the other arrangement has the stated proportions', async () => {
  const word: [number, number, number, number][] = [0, 1, 2, 3].map((place) => [100 + place * 40, 40, 30, 20])
  const beside = blocks([[0, 20, 60, 60], ...word], 250, 80)
  const stacked = await logoLockups(beside.mark)
  assert.deepEqual(boxOf(stacked?.stacked), { x: 100, y: -40, w: 150, h: 100 }, 'one cap letter apart')
  assert.equal(stacked?.horizontal, beside.mark)
  assert.deepEqual(boxOf(stacked?.symbol), { x: 0, y: 20, w: 60, h: 60 })
  assert.deepEqual(boxOf(stacked?.wordmark), { x: 100, y: 40, w: 150, h: 20 })

  const cap = { x: 100, y: 40, w: 30, h: 20 }
  const name = { x: 100, y: 40, w: 150, h: 20 }
  const cases: [from: 'side' | 'stacked', symbol: Box, placed: Partial<Box>][] = [
    ['side', { x: 0, y: 40, w: 20, h: 20 }, { x: 150, y: -30, w: 50, h: 50 }],
    ['side', { x: 0, y: 40, w: 90, h: 20 }, { w: 150 }],
    ['stacked', { x: 150, y: 0, w: 10, h: 20 }, { x: 75, y: 35, w: 15, h: 30 }],
    ['stacked', { x: 100, y: -200, w: 100, h: 200 }, { x: 65, y: 25, w: 25, h: 50 }],
  ]
  for (const [from, symbol, placed] of cases) {
    const { scale, dx, dy } = composeLockup(from, symbol, name, cap)
    const at = {
      x: scale * symbol.x + dx,
      y: scale * symbol.y + dy,
      w: scale * symbol.w,
      h: scale * symbol.h,
    }
    for (const [side, length] of Object.entries(placed)) {
      assert.ok(
        Math.abs(at[side as keyof Box] - length) < 1e-9,
        `${JSON.stringify(symbol)} ${JSON.stringify(at)}`,
      )
    }
  }
})

test('a symbol is rearranged when it is half as high as the name and stands clear of it', () => {
  const name = { x: 100, y: 40, w: 150, h: 20 }
  assert.equal(lockupArrangement({ x: 0, y: 40, w: 20, h: 10 }, name), 'side')
  assert.equal(lockupArrangement({ x: 0, y: 40, w: 20, h: 9 }, name), null)
  assert.equal(lockupArrangement({ x: 120, y: 0, w: 20, h: 40 }, name), 'stacked')
  assert.equal(lockupArrangement({ x: 120, y: 0, w: 20, h: 45 }, name), null)
})

function boxOf(mark: LogoSilhouette | undefined): Box | undefined {
  return mark?.kind === 'vector' ? mark.box : undefined
}
