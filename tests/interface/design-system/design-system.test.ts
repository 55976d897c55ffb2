/*
 * Design tokens are derived from brand colours and written out as CSS, and the exact text is
 * checked. Colours first get unique keys, these keys go into the shades, and both are handed to
 * cssVariables, which returns separate blocks for colours, type and the rest. The remaining tests
 * cover the type scale, the choice of readable text colours and the language of the labels.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { sampleBrand } from '#interface/dev/sample-brand.ts'
import { cssVariables } from '#interface/design-system/css-variables.ts'
import { designSystemLocale } from '#interface/design-system/design-labels.ts'
import {
  colorTokens,
  designTypeScale,
  readableTextOn,
  sheetShades,
} from '#interface/design-system/design-tokens.ts'

/**
 * Two colours share a role here, so the second needs a number in its key.
 */
const PALE = [
  { hex: '#f4a6a0', name: 'Shell', role: 'accent' },
  { hex: '#f7d774', name: 'Sand', role: 'accent' },
] as const

test('colours of one role are told apart wherever they are named', () => {
  const colors = colorTokens(PALE)
  assert.deepEqual(
    colors.map(({ key }) => key),
    ['accent', 'accent-2'],
  )
  const [css = ''] = cssVariables({
    colors,
    shades: sheetShades(colors),
    families: { heading: 'Lora', body: 'Say "hi"' },
    patterns: [],
  })
  assert.match(css, /^:root \{\n {2}\/\* Colors \*\/\n {2}--color-accent-100: #FEF6F6;\n/)
  // Shade 500 is the brand colour itself, in capitals.
  assert.match(css, /--color-accent-2-500: #F7D774;\n/)
  // None of the palette can be read on white.
  assert.match(css, /--text-primary: #111111;\n/)
  assert.match(css, /--text-on-accent-2: #111111;\n\}$/)
})

test('what developers copy is a style sheet, whatever the brand is called', () => {
  const { colors, patterns } = sampleBrand()
  const tokens = colorTokens(colors ?? [])
  const families = { heading: 'Lora', body: 'Say "hi"' }
  const [, type, others] = cssVariables({ colors: tokens, shades: sheetShades(tokens), families, patterns })
  // The quotes in the font name are escaped. Left as they are, they would end the CSS string
  // early.
  assert.match(type ?? '', /--font-body: "Say \\"hi\\"";\n {2}--font-mono: "JetBrains Mono";/)
  assert.match(type ?? '', /--type-display-letter-spacing: -3\.8px;/)
  assert.match(others ?? '', /--pattern-2-id: "terrazzo";\n {2}--pattern-2-background: #f4efe4;/)
})

test('type sizes follow the scale', () => {
  // The letter spacing is a share of the size: 95 × -0.04 = -3.8 for the largest, 13 × 0.12 = 1.56
  // for the wide small one.
  assert.deepEqual(
    designTypeScale.map(({ size, lineHeight, letterSpacing }) => [size, lineHeight, letterSpacing]),
    [
      [95, 99, -3.8],
      [61, 66, -1.83],
      [49, 55, -0.98],
      [39, 47, -0.78],
      [31, 39, -0.31],
      [20, 30, 0],
      [16, 24, 0],
      [13, 20, 0.13],
      [13, 18, 1.56],
      [16, 20, 0],
    ],
  )
})

test('text takes a colour of the brand where it can be read, and black or white elsewhere', () => {
  // On white the darkest candidate wins although it is last in the list. Cream on the orange
  // ground is too faint, and so is orange on the dark green, so these fall back to #111111 and
  // #ffffff.
  const cases: [ground: string, candidates: string[], text: string][] = [
    ['#ffffff', ['#f2c14e', '#1c4b3c', '#12211c'], '#12211c'],
    ['#e2725b', ['#f4efe4'], '#111111'],
    ['#1c4b3c', ['#e2725b'], '#ffffff'],
  ]
  for (const [ground, candidates, text] of cases) assert.equal(readableTextOn(ground, candidates), text)
})

test('a design system speaks Polish for a Polish brand', () => {
  // Case, spaces around the word and a region code make no difference, and a brand without a
  // language gets English.
  const languages = ['Polski', ' polish', 'pl-PL', 'English', null]
  assert.deepEqual(languages.map(designSystemLocale), ['pl', 'pl', 'pl', 'en', 'en'])
})
