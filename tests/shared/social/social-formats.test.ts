/*
 * Covers the table of post formats together with the custom ones registered at run time.
 * Registered formats live in shared module state and replace the previous list, so their order
 * relative to the sanitizer matters. The last test converts corner radii of older layouts to the
 * present unit.
 */
import assert from 'node:assert/strict'
import { afterEach, test } from 'node:test'
import {
  activeSocialFormats,
  isActiveSocialFormatId,
  isSocialDisplayFormat,
  isSocialFormatId,
  registerCustomSocialFormats,
  socialBleedAspect,
  socialFormat,
  SOCIAL_FORMATS,
  socialFormatPlacement,
  socialRatioLabel,
} from '#shared/social/social-formats.ts'
import { socialRadiusToShorterSide } from '#shared/social/social-radius.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'

// Without this, the custom formats of one test would still be known in the next.
afterEach(() => registerCustomSocialFormats([]))

test('formats are labelled the way people call them', () => {
  const labels = Object.fromEntries(SOCIAL_FORMATS.map(({ id, ratioLabel }) => [id, ratioLabel]))
  // 320 by 50 reduces to small whole numbers, while 728 by 90 does not and is written as 728 / 90
  // = 8.09 to one.
  assert.deepEqual(
    [labels['portrait'], labels['landscape'], labels['ad-728x90'], labels['ad-320x50']],
    ['4:5', '1.91:1', '8.09:1', '32:5'],
  )
  assert.equal(socialRatioLabel(390, 1200), '1:3.08')
})

test('a picture for a whole post is asked for in the nearest ratio there is', () => {
  // 300 by 600 is 0.5, nearer to 9:16 (0.5625) than to 9:21 (0.4286). Banners beyond the widest
  // ratio get the widest.
  const aspects: Record<string, string> = {
    landscape: '16:9',
    widescreen: '16:9',
    'ad-728x90': '21:9',
    'ad-320x50': '21:9',
    'ad-160x600': '9:21',
    'ad-300x250': '5:4',
    'ad-300x600': '9:16',
  }
  for (const [id, aspect] of Object.entries(aspects)) {
    assert.equal(socialBleedAspect(socialFormat(id)), aspect, id)
  }
})

test('a deleted format is out of reach for new posts, and old ones keep their canvas', () => {
  const layout = { format: 'custom-2' }
  // An unregistered id is dropped, so custom formats have to be registered before layouts are
  // sanitized. Being marked as deleted does not count as unregistered.
  assert.equal(sanitizeSocialTemplate(layout).format, undefined)
  registerCustomSocialFormats([
    { id: 'custom-1', name: 'Shop', width: 1000, height: 500, deleted: false },
    { id: 'custom-2', name: 'Door', width: 390, height: 1200, deleted: true },
  ])
  assert.equal(sanitizeSocialTemplate(layout).format, 'custom-2')
  assert.deepEqual(socialFormat('custom-2').px, { w: 390, h: 1200 })
  assert.deepEqual([isSocialFormatId('custom-2'), isActiveSocialFormatId('custom-2')], [true, false])
  assert.deepEqual(activeSocialFormats().at(-1)?.id, 'custom-1')
  assert.deepEqual([isSocialDisplayFormat('custom-1'), isSocialDisplayFormat('custom-2')], [false, true])
  assert.equal(socialFormatPlacement(socialFormat('custom-1')), 'Shop')
  // An unknown id falls back to portrait instead of failing.
  assert.equal(socialFormat('custom-3').id, 'portrait')
})

test('old corner radii become shares of the shorter side', () => {
  const shape = (radius: number, frame: object) => ({ type: 'shape', radius, frame })
  const layers = [shape(0.05, { w: 0.5, h: 0.4 }), shape(0.4, { w: 0.5 }), { type: 'text', radius: 0.1 }]
  const radii = socialRadiusToShorterSide({ layers })?.layers.map(
    (layer) => (layer as { radius: number }).radius,
  )
  // The old unit was the canvas width: 0.05 on a side of 0.5 is 0.1. The second gives 0.4 / 0.5 =
  // 0.8 and stops at 0.5, and a layer without a frame keeps its value.
  assert.deepEqual(radii, [0.1, 0.5, 0.1])
  // Null means that there was nothing to convert.
  assert.equal(socialRadiusToShorterSide({ layers: [shape(0, { w: 1 })] }), null)
})
