/*
 * Runs small logos of black and white circles through flattenLogoSvg and checks that several paths
 * become one while the drawing still looks the same. The helpers build logos on a canvas of 100 by
 * 100, and rendersAlike compares a result with the drawing that should be visible. A logo that
 * can't be flattened has to come back as the very same string. The steps readShapes and toMatrix
 * are also checked on their own, at their limits.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { flattenLogoSvg, readShapes, rendersAlike, toMatrix } from '#main/media/logo-flattening.ts'

const svg = (body: string, attributes = '') => `<svg viewBox="0 0 100 100"${attributes}>${body}</svg>`
/**
 * The arc starts at the top and ends .01 to the right of its start, because an SVG arc with equal
 * end points draws nothing; z closes the gap. Radius 45 starts at M50 5.
 */
const circle = (radius: number, attributes: string) =>
  `<path ${attributes} d="M50 ${50 - radius}a${radius} ${radius} 0 1 0 .01 0z"/>`
const black = circle(45, 'fill="#000000"')
const white = circle(20, 'fill="#ffffff"')

test('a white circle on a black one leaves one black ring', async () => {
  const flat = await flattenLogoSvg(
    svg(`<metadata>by A</metadata><title>Ring</title><g>${black}${white}</g>`),
  )
  // The pattern allows exactly one path behind the metadata, with no group or title left. Without
  // a match the fallback leaves metadata undefined, and the next assertion fails.
  const [, metadata, d = ''] =
    /^<svg[^>]*>(.*)<path fill="#000000" fill-rule="nonzero" d="([^"]+)"\/><\/svg>$/.exec(flat) ?? []
  assert.equal(metadata, '<metadata>by A</metadata>')
  assert.equal(d.match(/M/g)?.length, 2, 'an outline and a hole')
  assert.equal(await rendersAlike(flat, svg(black + white)), true)
  // The comparison must be able to say no as well, or the assertion before it would prove nothing.
  assert.equal(await rendersAlike(flat, svg(black)), false)
})

test('shapes are moved before they are joined', async () => {
  const moved = black.replace('<path', '<path transform="translate(10)"')
  // The moved black circle spans x from 15 to 105 and hides the first white one, which spans 30 to
  // 70. Only the last white circle may cut a hole, so the expected drawing leaves the first out.
  const flat = await flattenLogoSvg(svg(white + moved + white))
  assert.equal(flat.match(/<path/g)?.length, 1)
  assert.equal(await rendersAlike(flat, svg(moved + white)), true)
})

test('logos of different length are flattened side by side', async () => {
  // Unequal numbers of shapes overlap in time here, so runs that disturbed each other could show
  // up as a wrong number of paths.
  const logos = [4, 1, 3, 2].map((rings) => svg((black + white).repeat(rings)))
  for (const flat of await Promise.all(logos.map(flattenLogoSvg))) {
    assert.equal(flat.match(/<path/g)?.length, 1)
  }
})

test('what is more than plain black and white paths stays as it is', async () => {
  // Each entry has its own reason to be left alone, such as a lone path with nothing to join,
  // paint on the root, a class on the group, a stroke, a third colour or a scale.
  const logos = [
    svg(black),
    svg(black + white, ' fill="#000000"'),
    svg(black + white, ' style="opacity:.5"'),
    svg(`<g class="a">${black}${white}</g>`),
    svg(`${black}${white}<rect width="5" height="5"/>`),
    svg(black + circle(20, 'fill="#ffffff" stroke="#000000"')),
    svg(black + circle(20, 'fill="#ffffff" style="mask:url(#m)"')),
    svg(black + circle(20, 'fill="#ff0000"')),
    svg(black + circle(20, 'fill="#ffffff" transform="scale(2)"')),
    svg(white),
    svg('<path d="nonsense"/><path d="M0"/>'),
    'no drawing',
  ]
  for (const logo of logos) assert.equal(await flattenLogoSvg(logo), logo)
})

test('a style wins over an attribute, and a logo may have only so many shapes', () => {
  const path = '<path fill="#ffffff" style="fill:#000000;fill-rule:EvenOdd" d="M0 0h1v1z"/>'
  const shape = { d: 'M0 0h1v1z', ink: true, fillRule: 'evenodd', transform: null }
  // The rect inside the comment and the path without data add no shape, so one remains. Its style
  // turns the white fill into ink, and EvenOdd is read in lower case.
  assert.deepEqual(readShapes('<svg>', `<!-- <rect/> --><path/>${path}`), [shape])
  assert.equal(readShapes('<svg>', path.repeat(600))?.length, 600)
  assert.equal(readShapes('<svg>', path.repeat(601)), null)
  // A single shape can be too much as well: 200,000 segments make 400,000 characters of path data.
  assert.equal(readShapes('<svg>', `<path d="M0 0${'h1'.repeat(200_000)}"/>`), null)
})

test('only single moves and matrices are understood', () => {
  // The six numbers follow SVG's matrix order, with the move in the last two. A missing second
  // number of translate counts as 0 and a third is ignored, but a matrix with five numbers is
  // refused.
  const cases = [
    ['translate(10)', [1, 0, 0, 1, 10, 0]],
    ['Translate(1, -2 3)', [1, 0, 0, 1, 1, -2]],
    ['matrix(1 0,0 1 5 6)', [1, 0, 0, 1, 5, 6]],
    ['matrix(1 0 0 1 5)', null],
    ['scale(2)', null],
    ['translate(1) translate(2)', null],
    ['translate(x)', null],
  ] as const
  for (const [transform, matrix] of cases) assert.deepEqual(toMatrix(transform), matrix, transform)
})
