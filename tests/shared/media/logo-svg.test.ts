/*
 * Covers the text-level handling of SVG logos: reducing colours to black and white, recolouring,
 * and reading or writing the root's attributes. The functions take a string and give back a string
 * or a small value, so most cases compare exact markup, including attribute order and quotes.
 * Recolouring builds on the black and white form and records its colours in data attributes on the
 * root, from which readLogoColors gets them back. The view box helpers supply the proportions that
 * sizing needs.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { normalizeLogoSvg, readLogoColors, recolorLogoSvg } from '#shared/media/logo-svg.ts'
import {
  MAX_LOGO_SVG_LENGTH,
  readSvgViewBox,
  setSvgViewBox,
  sizeSvg,
  splitSvgRoot,
  svgHasRasterImage,
  withSvgViewBox,
} from '#shared/svg-text.ts'

const svg = (body: string, attributes = 'viewBox="0 0 100 50"') => `<svg ${attributes}>${body}</svg>`

test('colours snap to black and white, what is no colour stays', () => {
  // The cut lies just above the middle: grey 128 turns black and 129 turns white. Alpha in rgba()
  // is dropped, but an eight-digit hex value stays as it is. The word constructor guards the
  // lookup of colour names against properties every object inherits. Values are written back in
  // double quotes, so double quotes inside them become entities.
  const cases = [
    ['fill="#FFF"', 'fill="#ffffff"'],
    ["fill='rgb(20, 20, 20)'", 'fill="#000000"'],
    ['stroke = "rgba(250,250,250,.5)"', 'stroke="#ffffff"'],
    ['fill="#808080"', 'fill="#000000"'],
    ['fill="rgb(129,129,129)"', 'fill="#ffffff"'],
    ['fill="fed"', 'fill="#ffffff"'],
    ['fill="Navy"', 'fill="#000000"'],
    ['fill="constructor"', 'fill="constructor"'],
    ['fill="#ff000080"', 'fill="#ff000080"'],
    ["fill='url(#a)'", 'fill="url(#a)"'],
    [`fill='url("#a")'`, 'fill="url(&quot;#a&quot;)"'],
    ['fill="none"', 'fill="none"'],
    ['data-fill="red" fill-rule="evenodd"', 'data-fill="red" fill-rule="evenodd"'],
    ["style='opacity: .5; fill : #eee;stroke:none'", 'style="opacity: .5; fill:#ffffff;stroke:none"'],
  ] as const
  for (const [given, expected] of cases) {
    assert.equal(normalizeLogoSvg(svg(`<path ${given}/>`)), svg(`<path ${expected}/>`))
  }
})

test('only a plain white sheet behind the drawing is removed', () => {
  const full = 'width="100%" height="100%" fill="#fff"'
  // A sheet may miss the view box by a little, as 100.4 against 100 does. Rounded corners, a
  // transform or a style make it more than a plain sheet, and inside a mask white means visible,
  // so those stay. A self-closing mask contains nothing, so the rect after it counts as lying
  // outside.
  const cases: [string, boolean][] = [
    [`<rect ${full}/>`, true],
    ['<rect x="0.2" y="0" width="100.4" height="50" fill="white"/>', true],
    ['<rect width="90" height="50" fill="white"/>', false],
    [`<rect ${full} rx="4"/>`, false],
    [`<rect ${full} transform="scale(.5)"/>`, false],
    [`<rect ${full} style="opacity:.5"/>`, false],
    [`<rect ${full}></rect>`, false],
    ['<rect width="100%" height="100%" fill="black"/>', false],
    [`<mask id="m"><rect ${full}/></mask>`, false],
    [`<mask id="unclosed"/><rect ${full}/>`, true],
  ]
  for (const [body, removed] of cases) {
    assert.equal(normalizeLogoSvg(svg(body)).includes('<rect'), !removed, body)
  }
  // The percentages suffice to recognise the sheet without a view box. The root also loses
  // preserveAspectRatio.
  assert.equal(
    normalizeLogoSvg(svg(`<rect ${full}/>`, 'id="a" preserveAspectRatio="none"')),
    svg('', 'id="a"'),
  )
})

test('a logo takes new colours, and new ones again from its master', () => {
  const logo = svg('<path fill="#000000"/><path fill="#FFFFFF"/>', 'id="a"')
  const navy = { foreground: ' #112233 ' }
  // An empty foreground changes nothing, and transparent is recorded without adding a rect. With
  // knockoutWhite, white turns into none on an open ground but into the ground's colour when there
  // is one. Spaces around a colour are trimmed.
  const cases: [Parameters<typeof recolorLogoSvg>[1], string][] = [
    [
      { foreground: '', background: 'transparent' },
      '<svg id="a" data-ostrivel-bg="transparent"><path fill="#000000"/><path fill="#ffffff"/></svg>',
    ],
    [
      { ...navy, knockoutWhite: true },
      '<svg id="a" data-ostrivel-fg="#112233"><path fill="#112233"/><path fill="none"/></svg>',
    ],
    [
      { ...navy, background: '#fafafa', knockoutWhite: true },
      '<svg id="a" data-ostrivel-fg="#112233" data-ostrivel-bg="#fafafa">' +
        '<rect data-ostrivel-bg-rect="1" width="100%" height="100%" fill="#fafafa"/>' +
        '<path fill="#112233"/><path fill="#fafafa"/></svg>',
    ],
  ]
  for (const [colors, expected] of cases) assert.equal(recolorLogoSvg(logo, colors), expected)

  const twice = recolorLogoSvg(recolorLogoSvg(logo, { background: 'red' }), { background: 'blue' })
  // The background rect carries a marker, by which a second pass replaces it instead of stacking
  // another on top.
  assert.equal(twice.match(/<rect/g)?.length, 1)
  assert.deepEqual(readLogoColors(twice), { foreground: null, background: 'blue' })
})

test('shapes that are black by default take the colour, and the ground covers a frame beside the origin', () => {
  const icon = svg('<path d="M0 0"/>', 'viewBox="10 -5 20 20"')
  const recolored = recolorLogoSvg(icon, { foreground: '#112233', background: '#fafafa' })
  // The path has no fill of its own, so the colour goes on the root and is inherited.
  assert.match(recolored, /^<svg viewBox="10 -5 20 20" fill="#112233" data-/)
  // Without x and y, the rect would start at 0, 0 and leave part of a frame that begins at 10, -5
  // uncovered.
  assert.match(recolored, /<rect [^>]* x="10" y="-5"\/>/)
  const masked = '<mask id="m"><rect fill="#ffffff"/><circle r="3"/></mask><path mask="url(#m)"/>'
  // The mask gets its own black fill, because its circle would otherwise inherit the new root
  // colour. Black hides in a mask, while any lighter colour would let some of the drawing through.
  assert.equal(
    recolorLogoSvg(svg(masked, 'id="a"'), { foreground: '#112233' }),
    svg(masked.replace('"m">', '"m" fill="#000000">'), 'id="a" fill="#112233" data-ostrivel-fg="#112233"'),
  )
})

test('a colour can add nothing but itself', () => {
  // In a replacement string, $& stands for the matched text, so it has to come out literally. The
  // quote and the brackets would end the attribute and open a new element.
  const attack = '$&"/><script>'
  const recolored = recolorLogoSvg(svg('<path fill="#000000"/>'), { foreground: attack, background: attack })
  assert.equal(recolored.includes('<script'), false)
  // The four places are the path's fill, the rect's fill and the two data attributes on the root.
  assert.equal(recolored.match(/\$&amp;&quot;/g)?.length, 4)
})

test('view boxes are read, written and derived from the size', () => {
  // The attribute's name may be in lower case, and commas and spaces both separate numbers. A >
  // inside a quoted value doesn't end the tag. Three numbers or a width of zero make no usable
  // box.
  const cases: [string, number[] | null][] = [
    ['viewBox="0 0 100 50"', [0, 0, 100, 50]],
    ["viewbox = ' -1,2 ,3.5,4 '", [-1, 2, 3.5, 4]],
    ['aria-label="A > B" viewBox="0 0 4 4"', [0, 0, 4, 4]],
    ['viewBox="0 0 100"', null],
    ['viewBox="0 0 0 50"', null],
  ]
  for (const [attributes, expected] of cases) {
    const box = readSvgViewBox(svg('', attributes))
    // Object.values relies on the box listing its keys as minX, minY, width, height.
    assert.deepEqual(box && Object.values(box), expected)
  }
  // The view box here is valid, but body and tags together exceed the limit, so the text isn't
  // read at all.
  assert.equal(readSvgViewBox(svg(' '.repeat(MAX_LOGO_SVG_LENGTH))), null)

  const box = { minX: 0, minY: -0.0001, width: 10.12345, height: 7 }
  const sized = svg('', 'width="5" stroke-width="2" viewBox="0 0 1 1" height="5"')
  // Numbers are rounded to three decimals, and -0.0001 becomes 0, not -0. Width and height go, but
  // stroke-width must survive the removal.
  assert.equal(setSvgViewBox(sized, box), svg('', 'stroke-width="2" viewBox="0 0 10.123 7"'))
  assert.equal(
    withSvgViewBox(svg('', 'width="40px" height="20"')),
    svg('', 'width="40px" height="20" viewBox="0 0 40 20"'),
  )
  // An em depends on the font size, so no box can be derived from it.
  assert.equal(withSvgViewBox(svg('', 'width="4em" height="20"')), svg('', 'width="4em" height="20"'))
})

test('a drawing gets a size in pixels from its proportions', () => {
  // The longer side becomes 900 and the other follows: 900 × 100 / 300 = 300. Without usable
  // proportions, the drawing becomes a square.
  const cases = [
    ['viewBox="0 0 300 100"', 900, 300],
    ['viewBox="0 0 100 300"', 300, 900],
    ['width="40px" height="20px"', 900, 450],
    ['width="4em"', 900, 900],
  ] as const
  for (const [attributes, width, height] of cases) {
    const sized = sizeSvg(svg('', attributes), 900)
    assert.match(sized, new RegExp(` width="${width}" height="${height}">`))
    // The old width has to go, since a repeated attribute makes the XML malformed.
    assert.equal(sized.match(/\swidth=/g)?.length, 1)
  }
})

test('documents split at the root, also when one closing tag is too many', () => {
  const text = `<?xml version="1.0"?>${svg('<svg></svg>')}</svg >\n`
  // The last closing tag counts as the root's, so the surplus one before it ends up in the body.
  assert.deepEqual(splitSvgRoot(text), {
    open: '<?xml version="1.0"?><svg viewBox="0 0 100 50">',
    body: '<svg></svg></svg>',
    close: '</svg >',
    tail: '\n',
  })
  assert.equal(splitSvgRoot('<svg/>'), null)
})

test('a picture that only serves as a mask makes no raster logo', () => {
  assert.equal(svgHasRasterImage(svg('<MASK><image href="a"/></MASK><rect/>')), false)
  // The first mask closes itself. Pairing it with the later closing tag would wrongly swallow the
  // image between them.
  assert.equal(svgHasRasterImage(svg('<mask id="m"/><image href="a"/><mask></mask>')), true)
})
