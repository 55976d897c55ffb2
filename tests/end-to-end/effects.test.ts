/*
 * Shader effects run inside a real window here, and the tests compare the colours read back from
 * it with expected ones. The hook starts the windows, prepares settings and request handlers,
 * opens one window and loads the page bundle as `effects`; the tests then reach that code through
 * `inPage`. They share this one window, and the last test replaces its `requestAnimationFrame` for
 * good, so a test that needs real frames has to come before it. That test goes the other way
 * round: the main process asks, and the page does the grading.
 */
import assert from 'node:assert/strict'
import { mkdirSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, before, test } from 'node:test'
import sharp from 'sharp'
import { onRequest } from '#desktop/messages.ts'
import type { DesktopWindow } from '#desktop/windows.ts'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { registerLocalJobsIpc } from '#main/library/local-jobs-ipc.ts'
import { registerMediaIpc } from '#main/library/media-ipc.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { gradeImage } from '#main/photo-edit/grade/grade-image.ts'
import { registerGradeIpc } from '#main/photo-edit/grade/grade-ipc.ts'
import type { ShaderEffectId } from '#shared/photo-edit/shader-effects.ts'
import { bundleForPage } from '../support/page-code.ts'
import { inPage, startBareWindows, type BareWindows } from './support/bare-window.ts'

let windows: BareWindows
let window: DesktopWindow
before(async () => {
  windows = await startBareWindows('<!doctype html><title>Effects</title>')
  migrateAppSettings()
  registerMediaIpc(onRequest)
  registerLocalJobsIpc(onRequest)
  registerGradeIpc(onRequest)
  window = await windows.open()
  await inPage(window, await bundleForPage('tests/interface/photo-edit/effects-in-page.ts', 'effects'))
})
// The hook also runs when `before` failed early, and then `windows` is still undefined.
after(() => windows?.close())

type Color = [red: number, green: number, blue: number, alpha: number]
const BLACK: Color = [0, 0, 0, 255]
const WHITE: Color = [255, 255, 255, 255]
const RED: Color = [220, 40, 30, 255]
const GREY: Color = [128, 128, 128, 255]
const NOTHING: Color = [0, 0, 0, 0]
/**
 * The same colour as `#123456` in the cases below: 0x12 is 18, 0x34 is 52 and 0x56 is 86.
 */
const INK: Color = [18, 52, 86, 255]

async function colorsUnder(effect: ShaderEffectId, changes: object, colors: Color[]): Promise<Color[]> {
  // JSON is also a valid JavaScript expression, so the three arguments travel as one array literal
  // that the page spreads into the call.
  const sent = JSON.stringify([effect, changes, colors])
  return (await inPage(window, `effects.colorsUnder(...${sent})`)) as Color[]
}

/** Rounding is no difference. */
function assertClose(actual: Color[], expected: Color[], message: string): void {
  // A channel may be off by 1. A colour that did not come back counts as -9, which is at least 9
  // away from any channel value, so it fails even where 0 is expected.
  const far = expected.some((color, at) =>
    color.some((part, i) => Math.abs(part - (actual[at]?.[i] ?? -9)) > 1),
  )
  // By now a channel is known to differ by more than 1, so this comparison must throw. It is
  // called for its message, which prints both lists in full.
  if (far) assert.deepEqual(actual, expected, message)
}

test('each effect does to a colour what its controls say', async () => {
  // With these at 0, glass leaves opaque colours as they are, and what remains to see is that an
  // empty pixel comes out white.
  const clear = { refraction: 0, frost: 0, sheen: 0, dispersion: 0, grain: 0 }
  // A row holds the effect, the settings that are changed, the colours that go in and those
  // expected back in the same order. Many rows expect no change at all: they show that a control
  // leaves alone what it is not meant for, such as grey under `redSat`.
  const cases: [effect: ShaderEffectId, changes: object, from: Color[], to: Color[]][] = [
    ['glass', clear, [RED, BLACK, NOTHING], [RED, BLACK, WHITE]],
    // Without any glass between its ends.
    ['glass', { sheen: 1, grain: 1, zoneFrom: 0.5, zoneTo: 0.5 }, [RED, GREY, RED], [RED, GREY, RED]],
    [
      'dither',
      {},
      [BLACK, WHITE, NOTHING],
      [
        [20, 20, 20, 255],
        [242, 242, 242, 255],
        [242, 242, 242, 255],
      ],
    ],
    ['led', { diode: 40, fill: 1, glow: 0, brightness: 1 }, [BLACK, WHITE], [BLACK, WHITE]],
    ['threshold', { background: 1, ink: '#123456' }, [BLACK, WHITE, NOTHING], [INK, NOTHING, NOTHING]],
    ['threshold', { paper: '#123456', invert: 1, ink: '#ffffff' }, [BLACK, WHITE], [INK, WHITE]],
    // Even ground stays paper when lines are asked for.
    ['threshold', { detail: 1, paper: '#123456' }, [GREY], [INK]],
    ['grade', {}, [RED, GREY, NOTHING, [200, 100, 50, 128]], [RED, GREY, NOTHING, [200, 100, 50, 128]]],
    ['grade', { strength: 0, exposure: 3, blackKey: 100 }, [RED, BLACK], [RED, BLACK]],
    ['grade', { blackKey: 100, redHue: 0 }, [BLACK, RED, WHITE], [NOTHING, RED, WHITE]],
    [
      'grade',
      { redSat: 100, aquaHue: 100, shadowTone: '#777777', highlightTone: '#999999', toning: 1 },
      [GREY],
      [GREY],
    ],
    ['grade', { blackLum: -100, whiteLum: 100, exposure: 1 }, [BLACK, WHITE], [BLACK, WHITE]],
  ]
  for (const [effect, changes, from, to] of cases) {
    assertClose(await colorsUnder(effect, changes, from), to, `${effect} ${JSON.stringify(changes)}`)
  }
})

test('effects go on when the graphics driver has started anew', async () => {
  // Draws once before the restart, so that the second call has to recover from graphics state that
  // was really in use.
  assertClose(await colorsUnder('grade', {}, [RED]), [RED], 'before')
  await inPage(window, 'effects.restartGraphics()')
  assertClose(await colorsUnder('grade', {}, [RED]), [RED], 'after')
})

test('agents get their grades from a window that shows nothing', async () => {
  const folder = getMediaDirectory()
  mkdirSync(folder, { recursive: true })
  // Wider than 4096 on purpose, to see the result scaled down: 90 × 4096 / 4500 is 81.92, hence
  // the 82 rows expected below.
  const photo = { create: { width: 4500, height: 90, channels: 3, background: '#dc281e' } } as const
  await sharp(photo).jpeg().toFile(join(folder, 'photo.jpg'))
  writeFileSync(
    join(folder, 'logo.svg'),
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 100 5"><path d="M0 0h100v5H0Z"/></svg>',
  )
  // A minimised window is never refreshed.
  await inPage(window, 'requestAnimationFrame = () => 0; void effects.startGradeRenderService()')
  const settings = { saturation: -100 }
  // Both are asked for at the same time, so the page has to keep two pending grades apart.
  const [grey, logo] = await Promise.all([
    gradeImage({ fileName: 'photo.jpg', settings }),
    gradeImage({ fileName: 'logo.svg', settings: { blackKey: 100 } }),
  ])
  const read = async (name: string) => {
    // The JPEG has no alpha of its own. With a channel added, both files have four bytes per
    // pixel, and the first four are the top left pixel.
    const { data, info } = await sharp(join(folder, name))
      .ensureAlpha()
      .raw()
      .toBuffer({ resolveWithObject: true })
    return { size: [info.width, info.height], pixel: [...data.subarray(0, 4)] }
  }
  const { size, pixel } = await read(grey.fileName)
  assert.deepEqual(size, [4096, 82])
  // How bright the grey becomes is left open. Only red, green and blue have to agree, within 1 for
  // rounding and JPEG loss.
  assert.ok(Math.max(...pixel.slice(0, 3)) - Math.min(...pixel.slice(0, 3)) <= 1, String(pixel))
  // The drawing has no pixel size, just a shape of 100 to 5: at 4096 wide that is 204.8, so 205
  // rows. Its path is black by default, and `blackKey` takes that away completely.
  assert.deepEqual(await read(logo.fileName), { size: [4096, 205], pixel: [0, 0, 0, 0] })
  await assert.rejects(gradeImage({ fileName: 'gone.jpg' }), {
    message: 'fileName is not an image in the library.',
  })
})
