/*
 * Passes SVG texts through cleanSvg and compares what is left, character by character in most
 * cases. Scripts, event attributes and outside addresses must go, in plain form as well as behind
 * escapes, entities and comments, while local references and the drawing remain. Further tests
 * compare pixels before and after, expect an unchanged file to come back as the same buffer, and
 * put a time limit on texts built to be slow.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import sharp from 'sharp'
import { cleanSvg } from '#main/media/clean-svg.ts'

const clean = (text: string) => Buffer.from(cleanSvg(Buffer.from(text))).toString()
const svg = (inside: string, attributes = '') =>
  `<svg xmlns="http://www.w3.org/2000/svg" xmlns:xlink="http://www.w3.org/1999/xlink"${attributes}>${inside}</svg>`
/**
 * Its fill is a local reference with a colour behind it. Both must survive, so each case that
 * contains this shape also checks that not too much is removed.
 */
const shape = '<path fill="url(#a) red" d="M0 0h9v9z"/>'

test('whatever runs, loads or is no drawing goes, and the drawing stays', () => {
  // The second text is what must remain; without one, only the shape may. Some cases hide a word:
  // &#115; is the letter s, and \72 in a style is r, so u\72l reads as url. An outside url()
  // becomes url(#outside) and isn't just cut, which keeps the value valid and lets the colour
  // after it apply.
  const hostile: [inside: string, left?: string][] = [
    [`<script>alert(1)</script>${shape}`],
    [`<g><svg:script xmlns:svg="http://www.w3.org/2000/svg"><![CDATA[a<b]]></svg:script></g>`, '<g></g>'],
    [`<foreignObject><div xmlns="http://www.w3.org/1999/xhtml"><script/></div></foreignObject>${shape}`],
    ['<g OnLoad = "alert(1)"\n id="x">a</g>', '<g\n id="x">a</g>'],
    ['<a xlink:href="java&#115;cript:alert(1)" id="b"/>', '<a id="b"/>'],
    ['<image href="https://evil.example/x.png" width="9"/>', '<image width="9"/>'],
    ['<image href="data:image/png;base64,AA=="/>', '<image href="data:image/png;base64,AA=="/>'],
    ['<set attributeName="xlink:href" to="javascript:alert(1)"/>', ''],
    [
      '<animate attributeName="onclick" values="a"/><animate attributeName="x"/>',
      '<animate attributeName="x"/>',
    ],
    ['<g fill="url(https://evil.example/#a) red"/>', '<g fill="url(#outside) red"/>'],
    [String.raw`<g style="fill:u\72l('//evil.example/a')"/>`, '<g style="fill:url(#outside)"/>'],
    ['<style>@import "//evil.example"; a &gt; b{}</style>', '<style> a > b{}</style>'],
    [
      '<style><![CDATA[@font-face{src:url(//e.example/f)}]]></style>',
      '<style>@font-face{src:url(#outside)}</style>',
    ],
    ['<style>a{}<g/>@import "//evil.example";</style>', '<style>a{}</style>'],
    [
      '<style>@import url(https://fonts.example/css?family=A:wght@4;7);.a{fill:red}</style>',
      '<style>.a{fill:red}</style>',
    ],
    // Texts and comments that seem to hold an address hide the one behind them.
    [
      `<style>/*url('#*/a{b:"url(#";c:url(//evil.example/a)}/*')*/</style>`,
      `<style>/*url('#*/a{b:"url(#";c:url(#outside)}/*')*/</style>`,
    ],
    ['<style>a{b:image-set("//evil.example/a" 1x)}</style>', '<style>a{b:none}</style>'],
    [
      '<h:img xmlns:h="http://www.w3.org/1999/xhtml" srcset="#a 1x, //evil.example/a 2x"/>',
      '<h:img xmlns:h="http://www.w3.org/1999/xhtml"/>',
    ],
  ]
  for (const [inside, left = shape] of hostile) assert.equal(clean(svg(inside)), svg(left), inside)
  // A script that is never closed takes everything after it along.
  assert.equal(clean(`<svg>${shape}<script>never closed`), `<svg>${shape}`)
  assert.equal(clean(svg(shape, ' onload="alert(1)"')), svg(shape))
  assert.equal(clean(`<?xml-stylesheet href="//evil.example/a.css"?>${svg(shape)}`), svg(shape))
})

test('pieces of text named at the top carry nothing in', () => {
  // Puts the declarations into a DOCTYPE at the top, where XML lets a file name pieces of text and
  // use them later as &x;.
  const withList = (list: string, inside: string) => `<!DOCTYPE svg [${list}]>${svg(inside)}`
  assert.equal(clean(withList('<!ENTITY x "<script>alert(1)</script>">', `&x;${shape}`)), svg(shape))
  // &#60; turns into < when the declaration is read, so the piece is a tag although none is
  // written there.
  assert.equal(clean(withList('<!ENTITY x "&#60;script/>">', `&x;${shape}`)), svg(shape))
  assert.equal(
    clean(withList('<!ENTITY x SYSTEM "file:///etc/passwd">', `<text>&x;</text>`)),
    svg('<text></text>'),
  )
  const script = '<!ENTITY x "<script/>">'
  // Each list could mislead a simple reader. XML keeps the first of two declarations with the same
  // name, a ]> inside quotes doesn't end the list, an apostrophe in a comment opens no text, and
  // ATTLIST gives the svg an attribute that its tag doesn't show.
  for (const list of [
    `${script}<!ENTITY x "a">`,
    `<!ENTITY y "]>">${script}`,
    `<!-- ' -->${script}`,
    `<!ATTLIST svg onload CDATA "alert(1)">`,
  ]) {
    assert.doesNotMatch(clean(withList(list, `&x;${shape}`)), /<script|onload/, list)
  }
  const hidden = `<!-- <!DOCTYPE svg> -->${withList(script, `&x;${shape}`)}`
  assert.equal(clean(hidden), `<!-- <!DOCTYPE svg> -->${svg(shape)}`)
  // The address appears only after two steps: &#38; is an ampersand, so b becomes &a;(…), and a
  // then supplies url.
  const pieces = '<!ENTITY a "url"><!ENTITY b "&#38;a;(//evil.example/a)">'
  assert.equal(clean(withList(pieces, '<g fill="&b;"/>')), svg('<g fill="url(#outside)"/>'))
  const honest = withList(
    '<!ENTITY ns "http://ns.adobe.com/Graphs/1.0/">',
    `<g xmlns:graph="&ns;">${shape}</g>`,
  )
  assert.equal(clean(honest), honest)
  // The list itself stays here, and only the attribute that uses the piece goes.
  const address = withList('<!ENTITY x "javascript:alert(1)">', '<a href="&x;"/>')
  assert.equal(clean(address), withList('<!ENTITY x "javascript:alert(1)">', '<a/>'))
})

test('what is drawn stays the same, also where a colour stands behind an outside address', async () => {
  // The imported address contains a semicolon. A removal that stopped there would leave the rest
  // in the style and spoil the rule for the first path, whose colour would then differ.
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="20" height="10"><style>@import url(//e.example/a;b);.a{fill:url(//e.example/#a) #14532d}</style><path class="a" d="M0 0h9v9z"/><path fill="url(//e.example/#b) red" d="M10 0h9v9z"/><script/></svg>`
  const pixels = (bytes: Uint8Array) => sharp(bytes).raw().toBuffer()
  assert.deepEqual(await pixels(cleanSvg(Buffer.from(drawing))), await pixels(Buffer.from(drawing)))
})

test('an honest file stays as it is, byte for byte, in any encoding', () => {
  const text = `\uFEFF<?xml version="1.0"?>\r\n<!-- Łódź 😀 -->\r\n${svg(`<a href="#b"/><metadata><rdf:li/></metadata>${shape}`)}`
  // In Latin-1 the é is a single byte that isn't valid UTF-8, so decoding and encoding the file as
  // UTF-8 would damage it.
  for (const bytes of [Buffer.from(text), Buffer.from(`<svg><!-- é --><text>é</text></svg>`, 'latin1')]) {
    // Strict equality on buffers asks for the same object: an unchanged file is handed back, not
    // copied.
    assert.equal(cleanSvg(bytes), bytes)
  }
  const changed = cleanSvg(Buffer.from('<svg onload="a"><text>é</text></svg>', 'latin1'))
  assert.deepEqual(changed, Buffer.from('<svg><text>é</text></svg>', 'latin1'))
})

test('a drawing made to be slow is cleaned as quickly as another', () => {
  const long = 300_000
  // Most of these repeat an opening that never closes. Searching to the end from each of 300,000
  // places would take about 45 billion steps; a single pass stays far below the limit.
  const slow = [
    `<g ${' '.repeat(long)}id="a"/>`,
    `<style>${'url('.repeat(long)}</style>`,
    `<style>${'@import('.repeat(long)}</style>`,
    `<style>${'"/*'.repeat(long)}</style>`,
    `<g fill="${'a('.repeat(long)}"/>`,
  ]
  const startedAt = performance.now()
  for (const inside of slow) clean(svg(inside))
  assert.ok(performance.now() - startedAt < 10_000)
})
