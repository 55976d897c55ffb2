/*
 * Covers how a brand is shown: its logo in a given colour and on a fitting ground, its fonts, and
 * its text colours. The logo tests draw small SVGs, render them with sharp and look at real
 * pixels, so they check what is seen and not how the SVG is written. The others compare plain
 * values, among them the file and the way of painting that chooseLogoFile picks.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import sharp from 'sharp'
import { replaceFontFace, selectFontSet, fontStack } from '#interface/brands/brand-font-sets.ts'
import { imageGround } from '#interface/brands/brand-logo-ground.ts'
import { bestContrastColor, brandPreviewColors } from '#interface/brands/brand-display-colors.ts'
import { tintSvgSilhouette } from '#interface/brands/logo-silhouette.ts'
import { chooseLogoFile } from '#shared/brands/logo-choice.ts'

const MOON = 'M20 20h60v60h-60z'
const drawing = (content: string) =>
  `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 100">${content}</svg>`

async function pixels(svg: string) {
  // ensureAlpha gives four bytes for each pixel even where a drawing is opaque, and the offsets
  // below count on that.
  const { data } = await sharp(Buffer.from(svg)).ensureAlpha().raw().toBuffer({ resolveWithObject: true })
  return new Uint8ClampedArray(data)
}

test('any logo comes out as a clean silhouette in the asked colour', async () => {
  // The mode is a guess about the logo, and two cases pass the wrong one on purpose: the
  // silhouette has to come out the same.
  const logos: [name: string, mode: 'alpha' | 'luminance', content: string][] = [
    ['white on transparency', 'alpha', `<path fill="#fff" d="${MOON}"/>`],
    ['white on transparency, taken for a dark one', 'luminance', `<g fill="white"><path d="${MOON}"/></g>`],
    ['black on white', 'luminance', `<rect width="100" height="100" fill="#fff"/><path d="${MOON}"/>`],
    [
      'black on white, taken for a cut-out',
      'alpha',
      `<rect width="100%" height="100%" fill="white"/><path d="${MOON}"/>`,
    ],
    [
      'a white hole in black',
      'luminance',
      `<path d="M0 0h100v100h-100z"/><path fill="#fff" d="M0 0h100v20h-100z"/><path fill="#fff" d="M0 80h100v20h-100z"/>`,
    ],
  ]
  for (const [name, mode, content] of logos) {
    const data = await pixels(tintSvgSilhouette(drawing(content), '#4f39f6', mode))
    // The drawings are 100 pixels wide, so pixel (50, 50) starts at byte (50 * 100 + 50) * 4 =
    // 20200. It lies inside each shape, and (50, 5) lies outside or in the white band.
    const at = (x: number, y: number) => [...data.subarray((y * 100 + x) * 4, (y * 100 + x) * 4 + 4)]
    assert.deepEqual(at(50, 50), [0x4f, 0x39, 0xf6, 255], name)
    assert.equal(at(50, 5)[3], 0, name)
  }
})

test('a light logo asks for a dark ground, a picture for none', async () => {
  const light = imageGround(await pixels(drawing(`<path fill="#fff" d="${MOON}"/>`)))
  assert.deepEqual([light.ground, light.opaque], ['dark', false])
  const picture = imageGround(await pixels(drawing('<rect width="100" height="100" fill="#fff"/>')))
  assert.deepEqual([picture.ground, picture.opaque], ['light', true])
  // Four fully transparent pixels show nothing to judge by, and the ground falls back to light.
  assert.equal(imageGround(new Uint8ClampedArray(16)).ground, 'light')
})

test('the version of a logo follows the colour it is drawn in', () => {
  const uploaded = 'brand-logo-upload-1.svg'
  const variants = { negative: 'n.svg', colored: ['c.svg'] }
  // With no version requested, white picks the negative file and a dark colour keeps the upload.
  // The fourth case shows that a logo without "upload" in its name is painted by luminance
  // although 'n.svg' exists. A version requested by file name is taken as it is.
  const cases: [file: string, requested: string | null, color: string, expected: object][] = [
    [uploaded, null, '#ffffff', { file: 'n.svg', paint: 'as-is' }],
    [uploaded, null, '#111111', { file: uploaded, paint: 'as-is' }],
    [uploaded, 'mono', '#111111', { file: uploaded, paint: 'alpha' }],
    ['brand-logo-1.svg', 'negative', '#ffffff', { file: 'brand-logo-1.svg', paint: 'luminance' }],
    ['brand-logo-1.svg', 'c.svg', '#ffffff', { file: 'c.svg', paint: 'as-is' }],
  ]
  for (const [file, requested, color, expected] of cases) {
    assert.deepEqual(chooseLogoFile(file, variants, requested, color), expected)
  }
})

test('changing one face of a font set leaves the other', () => {
  const lora = { family: 'Lora', category: 'serif', source: 'google' as const }
  const inter = { family: 'Inter', category: 'sans-serif', source: 'google' as const }
  // This set has no body face, so Lora serves for both. Replacing the heading must therefore write
  // Lora down as the body, or the body text would change with it.
  const sets = [{ ...lora, reason: 'Warm', selected: true as const }]
  assert.deepEqual(replaceFontFace(sets, 0, 'heading', inter), [
    { ...inter, reason: 'Warm', body: lora, selected: true, edited: true },
  ])
  // A body equal to the heading is not stored, which keeps the set in its single-face form.
  assert.equal(replaceFontFace(sets, 0, 'body', lora)[0]?.body, undefined)
  // An index beyond the list changes nothing.
  assert.deepEqual(selectFontSet(sets, 5), sets)
  assert.deepEqual(
    [fontStack('Lora', 'Serif'), fontStack('Kalam', 'Handwriting'), fontStack('', 'serif')],
    ["'Lora', serif", "'Kalam', cursive", 'inherit'],
  )
})

test('colours for text stay readable', () => {
  const pale = [{ hex: '#eeeeee' }, { hex: '#ffffcc' }]
  // Neither pale colour can be read on white, so near-black steps in. Once a readable one is among
  // them, it is chosen and comes back in lowercase.
  assert.equal(bestContrastColor('#ffffff', pale), '#111111')
  assert.equal(bestContrastColor('#ffffff', [...pale, { hex: '#4F39F6' }]), '#4f39f6')
  // Without colours of its own, a brand is previewed in the preferred ones, with the label as the
  // name.
  const wishes = [{ hex: '#4f39f6', role: 'other' as const, label: 'Sky' }]
  assert.deepEqual(brandPreviewColors({ colors: [], preferredColors: wishes }), [
    { hex: '#4f39f6', name: 'Sky' },
  ])
})
