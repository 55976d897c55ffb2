import assert from 'node:assert/strict'
import { readFileSync } from 'node:fs'
import { after, test } from 'node:test'
import { fileURLToPath } from 'node:url'
import type { FigmaDomFrame, FigmaDomImage, FigmaDomText, FigmaDomVector } from '#shared/figma/dom-tree.ts'
import { bundleForPage } from '../support/page-code.ts'
import { inPage, startBareWindows } from './support/bare-window.ts'

/**
 * The typeface goes into the page as data, so letter widths depend neither on the network nor on
 * what is installed.
 */
const face = readFileSync(
  fileURLToPath(import.meta.resolve('@fontsource/space-grotesk/files/space-grotesk-latin-400-normal.woff2')),
)
/**
 * The left margin of 40 shows where places are counted from: layers at the edge of `#page` are
 * expected at x 0, not 40.
 */
const windows = await startBareWindows(`<!doctype html><title>Pages</title><style>
  @font-face { font-family: Grotesk; src: url(data:font/woff2;base64,${face.toString('base64')}) }
  body { margin: 0 }
  #page { width: 600px; margin-left: 40px; font: 20px/30px Grotesk; color: #000 }
  #page * { margin: 0 }
  /* Every computer has another typeface for it. */
  pre { font: inherit }
</style><main id="page"></main>`)
after(() => windows.close())
const window = await windows.open()
await inPage(window, await bundleForPage('src/interface/figma/capture-page.ts', 'capture'))

/** What a page with this content becomes. Drawn pictures come as their width and height. */
async function layersOf(html: string): Promise<FigmaDomFrame['children']> {
  // Quoting the HTML as JSON keeps its quotes and line breaks intact within the script. A picture
  // that cannot be decoded is caught, so it does not stop the capture. A PNG has its width at byte
  // 16 and its height at byte 20, and the replacer puts these two in place of the bytes, which
  // JSON would otherwise write out one by one as an object.
  const tree = await inPage(
    window,
    `(async () => {
      page.innerHTML = ${JSON.stringify(html)}
      await Promise.all([...page.querySelectorAll('img')].map((image) => image.decode().catch(() => {})))
      const sizeOf = (png) => [new DataView(png.buffer).getUint32(16), new DataView(png.buffer).getUint32(20)]
      const { root } = await capture.capturePage(page)
      return JSON.stringify(root, (_, value) => (value instanceof Uint8Array ? sizeOf(value) : value))
    })()`,
  )
  return (JSON.parse(String(tree)) as FigmaDomFrame).children
}

test('boxes that show something become frames, with what lies in them placed inside', async () => {
  const layers = await layersOf(`
    <div style="background: transparent; overflow: hidden"><p>Free</p></div>
    <div style="overflow: hidden; border-radius: 8px 50%; width: 100px; height: 60px"></div>
    <div data-figma-name="Card" data-figma-color="accent/500" style="padding: 10px; background: #ff000080">
      <p style="border: solid blue; border-width: 1px 0">Inside</p>
    </div>
    <div style="box-shadow: rgba(0, 0, 0, 0.5) 1px 2px 3px 4px, inset 0 0 9px red; height: 5px"></div>
    <p style="visibility: hidden">Hidden</p><p style="opacity: 0">Faded</p><p style="display: none">Gone</p>`)
  // The first box shows nothing itself, so its paragraph comes without a frame around it. The
  // second has no colour either, but it clips with round corners and is kept.
  const [free, round, card, shaded, ...others] = layers as [FigmaDomText, ...FigmaDomFrame[]]
  assert.equal(free.text, 'Free')
  // Two values go to opposite corners. Half of a box of 100 by 60 is 50 across and 30 down, and
  // the smaller one counts.
  assert.deepEqual([round?.radius, round?.clip], [[8, 30, 8, 30], true])
  // Above the card are a line of 30 and a box of 60, hence y 90. Its height is 30 for the line, 2
  // for the borders and 20 for the padding.
  assert.deepEqual(
    [card?.name, card?.colorVar, card?.box],
    ['Card', 'accent/500', { x: 0, y: 90, w: 600, h: 52 }],
  )
  // The alpha 0x80 is 128 of 255, about 0.502, so it is compared in whole percents.
  assert.equal(Math.round(100 * (card?.fill?.a ?? 0)), 50)
  const [line] = (card?.children ?? []) as FigmaDomFrame[]
  // Places are counted from the frame around a layer: 10 is the padding of the card, not a place
  // on the page.
  assert.deepEqual([line?.box.x, line?.box.y], [10, 10])
  // Sides run from the top clockwise, so only the top and bottom have a line.
  assert.deepEqual(line?.stroke, { color: { r: 0, g: 0, b: 1, a: 1 }, width: 1, sides: [1, 0, 1, 0] })
  // Two shadows are given, and the inset one is not carried over.
  assert.equal(shaded?.shadows?.length, 1)
  assert.deepEqual({ ...shaded?.shadows?.[0], color: 0 }, { color: 0, x: 1, y: 2, blur: 3, spread: 4 })
  assert.deepEqual(others, [])
})

test('texts keep their letters, words and lines where the page shows them', async () => {
  const layers = await layersOf(`
    <p data-figma-text-style="body">two   <b>bold</b>
      words</p>
    <p style="width: 90px">three short lines</p>
    <pre>{\n  a\n}</pre>
    <p>fi 🥐 b</p>
    <p style="font-family: Nowhere">lost</p>`)
  const texts = layers as FigmaDomText[]
  // `line` holds the line number of each letter, starting at 0, so the last one plus 1 is the
  // count of lines. The height has to agree: three lines are 90.
  assert.deepEqual(
    texts.map(({ text, line, box }) => [text, (line.at(-1) ?? 0) + 1, box.h]),
    [
      ['two', 1, 30],
      ['bold', 1, 30],
      ['words', 1, 30],
      ['three short lines', 3, 90],
      ['{\n  a\n}', 3, 90],
      ['fi 🥐 b', 1, 30],
      ['lost', 1, 30],
    ],
  )
  const [two, bold, , wrapped, code, emoji, lost] = texts
  // A style named on the paragraph also holds for the bold word inside it, while a paragraph
  // without one has none.
  assert.deepEqual([two?.textStyle, bold?.textStyle, wrapped?.textStyle], ['body', 'body', undefined])
  // The family has one weight, and Figma makes up no other.
  assert.equal(bold?.font.weight, 400)
  // Each word starts a line of its own at this width, so its first letter stands at the left edge
  // of the layer.
  assert.deepEqual(
    ['three', 'short', 'lines'].map((word) => wrapped?.xs[wrapped.text.indexOf(word)]),
    [0, 0, 0],
  )
  // The letters are `{`, a line break, two spaces and `a`. A line break has no place, and `a`
  // stands to the right of its indent.
  const [, newline, , , indented] = code?.xs ?? []
  assert.equal(newline, null)
  assert.ok((indented ?? 0) > 5, 'the indent')
  const places = emoji?.xs ?? []
  // There is one place per UTF-16 unit: the emoji takes the units 3 and 4, which makes 7 in all.
  assert.equal(places.length, 'fi 🥐 b'.length)
  assert.deepEqual([places.indexOf(null), places.lastIndexOf(null)], [4, 4], 'the second half of the emoji')
  // Even `f` and `i`, which a typeface may join into one sign, need places of their own. After a
  // null the comparison is with 0.
  assert.ok(places.every((x, at) => x === null || at === 0 || x > (places[at - 1] ?? 0)))
  assert.deepEqual(lost?.xs, [], 'nobody knows where the letters of its own typeface stand')
})

test('a text too long for one layer comes in several', async () => {
  const layers = (await layersOf(`<pre>${'0123456789\n'.repeat(500)}</pre>`)) as FigmaDomText[]
  // A line has 11 characters with its break. The cut falls after 363 lines: 363 × 11 - 1 is 3992,
  // without the break at the cut. The other 137 lines give 137 × 11 - 1 = 1506 and start 363 lines
  // down.
  assert.deepEqual(
    layers.map(({ text, box }) => [text.length, box.y]),
    [
      [3992, 0],
      [1506, 363 * 30],
    ],
  )
})

test('pictures of the library go by name, others are drawn, and lost ones are left out', async () => {
  const svg = (w: number, h: number) =>
    `data:image/svg+xml,%3Csvg xmlns='http://www.w3.org/2000/svg' width='${w}' height='${h}'/%3E`
  const layers = await layersOf(`
    <img src="/app-media/thumb/za%C5%BC%C3%B3%C5%82%C4%87.png?v=1" width="50" height="50" style="object-fit: cover">
    <img src="${svg(400, 100)}" alt="Mark" width="100" height="100" style="object-fit: contain">
    <img src="${svg(852, 520)}" width="426" height="260" data-figma-tile="${svg(400, 300)}"
      data-figma-tile-size="400x300" data-figma-tile-view="852x520">
    <img src="data:image/png;base64,AAAA" width="10" height="10">
    <svg width="30" height="20"><circle r="9"/></svg>`)
  // The library picture is known by its decoded name, without folder or query. Others are drawn at
  // twice their shown size: 400 by 100 fits the square as 100 by 25, so 200 by 50. The tile grows
  // from 400 to 2048, which is 5.12 times, while its view of 852 is shown at 426, or 0.5. The
  // broken PNG leaves no layer.
  assert.deepEqual(
    (layers as FigmaDomImage[]).map(({ name, fit, source, tileScale }) => [name, fit, source, tileScale]),
    [
      ['Image', 'cover', { file: 'zażółć.png' }, undefined],
      ['Mark', 'contain', { bytes: [200, 50] }, undefined],
      ['Image', 'tile', { bytes: [2048, 1536] }, 0.5 / 5.12],
      ['Vector', 'fill', { bytes: [60, 40] }, undefined],
    ],
  )
})

/** The picture of a drawing, for Figma as a vector. */
function asVector(size: string, shapes: string): string {
  // Encoding is needed twice over: a bare `#` would end the data address, and a double quote would
  // end the attribute.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" ${size}>${shapes}</svg>`
  return `<img data-figma-vector data-figma-name="Tile" src="data:image/svg+xml,${encodeURIComponent(svg)}">`
}

test('a drawing that is asked for as a vector becomes paths at its place', async () => {
  const shapes = `
      <clipPath id="all"><rect width="99" height="99"/></clipPath>
      <g clip-path="url(#all)" opacity="0.5" transform="translate(10 10) scale(2)">
        <path id="leaf" d="M0 0h10v10z" fill="#f00" fill-rule="evenodd"/>
        <path d="M0 20H10" fill="none" stroke="#00f" stroke-width="3" stroke-linecap="round"/>
        <path d="M0 0h1v1z" fill="none"/>
      </g>`
  const [drawing, ...others] = (await layersOf(
    asVector('viewBox="10 10 50 50" width="100" height="100"', shapes) +
      asVector('width="10" height="10"', '<text>no path</text>'),
  )) as FigmaDomFrame[]
  // The second drawing holds text and no path, so nothing of it is left.
  assert.deepEqual(others, [])
  assert.deepEqual([drawing?.name, drawing?.clip], ['Tile', true])
  const [leaf, line, ...more] = (drawing?.children ?? []) as FigmaDomVector[]
  // The third path has neither fill nor stroke and makes no layer.
  assert.deepEqual(more, [])
  // The view of 50 is shown at 100, which doubles the scale of 2 in the group: 10 units become 40.
  // The shift by 10 is cancelled by the view, which starts at 10.
  assert.deepEqual([leaf?.name, leaf?.evenOdd, leaf?.box], ['leaf', true, { x: 0, y: 0, w: 40, h: 40 }])
  // The opacity of the group ends up in the alpha of its paths.
  assert.deepEqual(leaf?.fill, { r: 1, g: 0, b: 0, a: 0.5 })
  assert.deepEqual([leaf?.subpaths[0]?.closed, leaf?.subpaths[0]?.points.length], [true, 3])
  // Twenty units down is 80 at this scale. A level line has no height of its own and gets a tiny
  // one instead of 0.
  assert.deepEqual(line?.box, { x: 0, y: 80, w: 40, h: 0.01 })
  // The stroke grows with the scale, from 3 to 12. It is rounded because the scale may come with a
  // fraction.
  assert.deepEqual(
    { ...line?.stroke, width: Math.round(line?.stroke?.width ?? 0) },
    { color: { r: 0, g: 0, b: 1, a: 0.5 }, width: 12, cap: 'round', join: 'miter' },
  )
})

test('shapes of one colour become one layer where nothing lies between them, and too many a picture', async () => {
  const square = (x: number, color: string) => `<rect x="${x}" width="10" height="10" fill="${color}"/>`
  const drawn = (shapes: string) => asVector('width="100" height="10"', shapes)
  // The square at 20 only touches the blue one, so it can join the first red layer below it. The
  // square at 15 lies over half of the blue and has to stay above, as a third layer.
  const covered = [square(0, 'red'), square(10, 'blue'), square(20, 'red'), square(15, 'red')].join('')
  const [drawing, dense] = await layersOf(drawn(covered) + drawn(square(0, 'red').repeat(12_001)))
  assert.deepEqual(
    ((drawing as FigmaDomFrame).children as FigmaDomVector[]).map(({ fill, subpaths }) => [
      fill?.r,
      subpaths.length,
    ]),
    [
      [1, 2],
      [0, 1],
      [1, 1],
    ],
  )
  assert.equal(dense?.kind, 'image')
  // The attribute is gone from the dense drawing and kept on the other one.
  const vectors = await inPage(window, `document.querySelectorAll('[data-figma-vector]').length`)
  assert.equal(vectors, 1, 'the page can tell which one goes as a picture')
})
