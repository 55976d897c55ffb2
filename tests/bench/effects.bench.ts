/*
 * Times steps of the dither preview against drawing the bare picture, in a bare window without the
 * studio. The page does all the timing and hands back both series at once, so no trip between the
 * processes is in them.
 */
import { bundleForPage } from '../support/page-code.ts'
import { inPage, startBareWindows } from '../end-to-end/support/bare-window.ts'
import { report } from './limits.ts'

const windows = await startBareWindows('<!doctype html><title>Effects</title>')
const window = await windows.open()
await inPage(window, await bundleForPage('tests/interface/photo-edit/effects-in-page.ts', 'effects'))
const times = (await inPage(window, 'effects.timeDitherSteps(1600, 1200, 30)')) as Record<
  'step' | 'bare',
  number[]
>
console.log(
  Object.values(times)
    .map((series) => series.map(Math.round).join(' '))
    .join('\n'),
)
// The quickest of each: the others tell more about what else the computer was doing.
report(
  'a slider step in the preview of retro pixels against drawing and copying the bare picture',
  Math.min(...times.step) / Math.min(...times.bare),
  1.3,
)
await windows.close()
