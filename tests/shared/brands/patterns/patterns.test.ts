/*
 * Builds pattern tiles and repeat units from variations of one plain recipe and checks their
 * sizes, their markup and their pixels. Numbers and SVG text are compared directly where the
 * result is exact. Where only the look counts, the SVG is rendered to grey bytes and neighbouring
 * columns or whole pictures are compared within a tolerance. One test ties the drawings to the
 * generator's version through a digest.
 */
import assert from 'node:assert/strict'
import { createHash } from 'node:crypto'
import { test } from 'node:test'
import sharp from 'sharp'
import { geometry } from '#shared/brands/patterns/pattern-geometry.ts'
import { mulberry32 } from '#shared/brands/patterns/pattern-noise.ts'
import { fallbackPatternObjects, patternObject } from '#shared/brands/patterns/pattern-objects.ts'
import {
  PATTERN_GENERATOR_VERSION,
  PATTERN_MOTIFS,
  type PatternRecipe,
} from '#shared/brands/patterns/pattern-recipes.ts'
import { patternRepeatFrame, patternRepeatSvg } from '#shared/brands/patterns/pattern-repeat.ts'
import { buildPatternTile, patternSvg } from '#shared/brands/patterns/pattern-tile.ts'

/**
 * The tests spread their changes over this recipe. Its step is size × (1 + gap) = 28 × 1.6 = 44.8,
 * the number behind most expected sizes. With organic at 0 and random off, positions can be worked
 * out by hand.
 */
const plain: PatternRecipe = {
  motif: 'dots',
  layout: 'grid',
  size: 28,
  gap: 0.6,
  weight: 0.3,
  rotate: 0,
  organic: 0,
  sides: 0,
  lineShape: 'straight',
  random: false,
  seed: 7,
  background: '#ffffff',
  colors: ['#102040'],
  logo: { d: 'M0 0H9V9Z', fillRule: 'nonzero', box: { x: 0, y: 0, w: 9, h: 9 } },
}
const inks = ['#102040', '#e76f51', '#2a9d8f']

test('the random source gives the published numbers', () => {
  // The order of the draws matters as much as the numbers: a drawing made from a seed changes if
  // one draw is added or left out before the others.
  const random = mulberry32(1)
  assert.deepEqual([random(), random()], [0.6270739405881613, 0.002735721180215478])
})

test('a tile holds whole turns of the layout, the inks and the angle', () => {
  // With a step of 44.8, a half-drop needs two columns, 89.6. Dashes repeat after half a step,
  // 22.4, until they are turned. Three inks on turned lines need 9 × 44.8 = 403.2. In the fifth
  // case the step is 20 × 2.2 = 44, and the tile holds eight of them, 352.
  const cases: [Partial<PatternRecipe>, number, number][] = [
    [{}, 44.8, 44.8],
    [{ layout: 'half-drop', rotate: 45 }, 89.6, 89.6],
    [{ motif: 'dashes' }, 44.8, 22.4],
    [{ motif: 'dashes', rotate: 20 }, 44.8, 44.8],
    [{ size: 20, gap: 1.2, layout: 'half-drop', organic: 0.2 }, 352, 352],
    [{ motif: 'lines', colors: inks, rotate: 30 }, 403.2, 403.2],
  ]
  for (const [change, width, height] of cases) {
    const { W, H } = geometry({ ...plain, ...change })
    assert.deepEqual(
      [W, H].map((side) => Number(side.toFixed(4))),
      [width, height],
      JSON.stringify(change),
    )
  }
})

test('an exact pattern is drawn exactly, and the same recipe always alike', () => {
  // The step is 28 × 2.2 = 61.6, so the dot sits in the middle at 30.8 with half the size, 14, as
  // its radius.
  assert.equal(
    buildPatternTile({ ...plain, gap: 1.2 }).body,
    '<circle cx="30.8" cy="30.8" r="14" fill="#102040"/>',
  )
  const wild = { ...plain, organic: 1.4, random: true, colors: inks }
  // The clone shows that likeness comes from the recipe's values and not from passing the same
  // object twice.
  assert.equal(patternSvg(wild, 200, 100), patternSvg(structuredClone(wild), 200, 100))
  assert.notEqual(patternSvg(wild, 200, 100), patternSvg({ ...wild, seed: 8 }, 200, 100))
  assert.equal(buildPatternTile({ ...plain, motif: 'logo', logo: null }).body, '')
  // Its rules run exactly through the places where the field is sampled.
  const grid = buildPatternTile({ ...plain, motif: 'grid', size: 8, gap: 0, weight: 0.24 })
  // The letters allowed are M and L alone, so a NaN or a number with an exponent in this first
  // path fails the match.
  assert.match(grid.body, /^<path d="[ML\d. -]+"/)
  assert.ok(!patternSvg(plain, 10, 10, 1, '"><script>').includes('<script>'))
})

test('a stored pattern keeps its look while the generator keeps its version', () => {
  // Three drawings for each motif: exact, slightly organic, and wild with random on. The digest
  // covers their JSON, so a changed digit or another order of the motifs changes it too.
  const drawn = PATTERN_MOTIFS.flatMap((motif) =>
    [0, 0.4, 2].map((organic) =>
      buildPatternTile({ ...plain, motif, organic, random: organic > 1, colors: inks }),
    ),
  )
  const digest = createHash('sha256').update(JSON.stringify(drawn)).digest('hex')
  // Version and digest are compared as a pair. A change to the drawing code that alters the digest
  // needs a new version, or stored patterns would change their look under the old number.
  assert.deepEqual(
    [PATTERN_GENERATOR_VERSION, digest],
    [3, 'f3453ab4ac8079b6ecf61896b6c2a007edae0fb04364d94b5c598215b155b124'],
  )
})

test('the repeat unit comes close to the angle within eight tiles', () => {
  // A turned unit repeats only if its side spans whole tiles both ways. For 30 degrees that is 5
  // along and 3 up: length √34, angle 30.96. Going 7 and 4 would come closer, 29.74, but √65 is
  // about 8.06 tiles, beyond the limit. A negative angle comes back as a positive one, -90 as 270.
  const cases: [rotation: number, side: number, rotate: number][] = [
    [0, 1, 0],
    [45, Math.SQRT2, 45],
    [30, Math.sqrt(34), 30.96],
    [15, Math.sqrt(17), 14.04],
    [-90, 1, 270],
  ]
  for (const [rotation, side, rotate] of cases) {
    const frame = patternRepeatFrame(100, 100, rotation)
    assert.ok(Math.abs(frame.width - side * 100) < 1e-6, `${rotation}: ${frame.width}`)
    assert.equal(Number(frame.rotate.toFixed(2)), rotate)
  }
  // Tiles need not be square: a quarter turn swaps width and height.
  assert.deepEqual(patternRepeatFrame(100, 50, 90), { width: 50, height: 100, rotate: 90 })
})

test('a turned unit ends exactly where a tile does', () => {
  const recipe = { ...plain, organic: 0.4, rotate: 30 }
  const tile = buildPatternTile(recipe)
  let side = 0
  // The callback receives the unit's width in the recipe's own measure; the sizes it returns are
  // merely those written to the SVG. The width is kept for the check below.
  const svg = patternRepeatSvg(recipe, (width) => {
    side = width
    return { width: '1', height: '1' }
  })
  // If the markup had no such rotation, the angle would be NaN and the comparison below would
  // fail.
  const angle = (Number(/<g transform="rotate\(([\d.]+)\)/.exec(svg)?.[1]) * Math.PI) / 180
  // Splits the side into its parts along and across the tiles. A side of 5 by 3 tiles gives 5 and
  // 3; a fraction would mean a seam.
  for (const steps of [(side * Math.cos(angle)) / tile.width, (side * Math.sin(angle)) / tile.height]) {
    assert.ok(Math.abs(steps - Math.round(steps)) < 1e-9, `${steps}`)
  }
})

test('no motif shows a seam where two units meet', async () => {
  for (const motif of PATTERN_MOTIFS) {
    const recipe = { ...plain, motif, organic: 0.6, size: 60, rotate: 45, colors: inks }
    const data = await greyPixels(patternRepeatSvg(recipe, () => ({ width: '400', height: '400' })))
    // Sums the grey differences of two columns over 400 rows. The index counts on one byte per
    // pixel, as greyPixels returns them.
    const apart = (a: number, b: number) =>
      Array.from({ length: 400 }, (_, row) =>
        Math.abs((data[row * 400 + a] ?? 0) - (data[row * 400 + b] ?? 0)),
      ).reduce((sum, difference) => sum + difference, 0)
    const inside = Math.max(...[50, 150, 250, 350].map((column) => apart(column, column + 1)))
    // Columns 399 and 0 become neighbours when units repeat. They may differ somewhat more than
    // neighbours inside do; the extra 800 allows two grey levels per row for motifs with hardly
    // any difference inside.
    assert.ok(apart(399, 0) <= inside * 1.6 + 800, `${motif}: ${apart(399, 0)} against ${inside}`)
  }
})

test('wild marks are whole where tiles meet, and crowded ones lie in the same order', async () => {
  const cases: Partial<PatternRecipe>[] = [
    { motif: 'dashes', size: 60, weight: 1, seed: 23 },
    { motif: 'lines', colors: inks, seed: 12 },
  ]
  for (const change of cases) {
    const recipe = { ...plain, gap: 2, organic: 2, ...change }
    const { width, height } = buildPatternTile(recipe)
    const tile = await greyPixels(patternSvg(recipe, width, height))
    // The unit's shapes are cut at no tile.
    const unit = await greyPixels(
      patternRepeatSvg(recipe, () => ({ width: String(width), height: String(height) })),
    )
    // With no rotation the unit is a single tile, so both pictures show the same area. Small
    // differences from smoothed edges are ignored; a mark cut off or lying in another order would
    // change many pixels strongly.
    const apart = tile.filter((value, index) => Math.abs(value - (unit[index] ?? 0)) > 60).length
    assert.ok(apart < 500, `${recipe.motif}: ${apart} pixels`)
  }
})

test('a drawing for print has long lines instead of pieces, and hardly more marks than are seen', () => {
  // Each M starts a new piece of a path, so their number tells how far lines were joined: 3,589
  // pieces of the organic grid become 19.
  const count = (svg: string) => svg.match(/M/g)?.length ?? 0
  const size = () => ({ width: '1', height: '1' })
  const cases: [change: Partial<PatternRecipe>, inTile: number, forPrint: number][] = [
    [{ motif: 'grid', organic: 0.5 }, 3589, 19],
    [{ motif: 'grid', gap: 0.15, rotate: 30 }, 318, 18],
    [{ motif: 'lines', rotate: 45 }, 13, 20],
    [{ motif: 'terrazzo' }, 290, 311],
  ]
  for (const [change, inTile, forPrint] of cases) {
    const recipe = { ...plain, ...change }
    const drawn = patternRepeatSvg(recipe, size, 'unit', false)
    assert.deepEqual([count(buildPatternTile(recipe).body), count(drawn)], [inTile, forPrint], recipe.motif)
  }
})

test('a picture holds the logo once, however often it is seen', () => {
  const recipe: PatternRecipe = { ...plain, motif: 'logo', organic: 0.4, rotate: 30 }
  // Counts how often the logo's path stands in the markup. With the flag left out it is written
  // once; with false the copies are written out.
  const count = (vector?: boolean) =>
    patternRepeatSvg(recipe, () => ({ width: '1', height: '1' }), 'unit', vector).split('M0 0H9V9Z').length -
    1
  assert.equal(count(), 1)
  assert.ok(count(false) > 1000)
})

function greyPixels(svg: string): Promise<Buffer> {
  // Flattening removes transparency first, so that bare areas count as black and one grey byte per
  // pixel remains.
  return sharp(Buffer.from(svg)).flatten().greyscale().raw().toBuffer()
}

test('every world has two objects of its own to show a pattern on', () => {
  assert.deepEqual(
    fallbackPatternObjects('field_service').map(({ id }) => id),
    ['stationery_set', 'umbrella'],
  )
  assert.deepEqual(
    fallbackPatternObjects(null).map(({ id }) => id),
    ['tote_bag', 'paper_bag'],
  )
  // An unknown id gives null, not a fallback object.
  assert.equal(patternObject('mug'), null)
})
