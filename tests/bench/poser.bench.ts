import { bundleForPage } from '../support/page-code.ts'
import { inPage, startBareWindows } from '../end-to-end/support/bare-window.ts'
import { report } from './limits.ts'

const windows = await startBareWindows('<!doctype html><title>Poser</title>')
const window = await windows.open()
await inPage(window, await bundleForPage('tests/interface/poser/posing-in-page.ts', 'posing', { kit: true }))
const times = (await inPage(window, 'posing.timePulling(700, 30)')) as Record<'step' | 'still', number[]>
// The quickest of each: the others tell more about what else the computer was doing.
report(
  'a step of pulling a hand against drawing and copying the same scene as it is',
  Math.min(...times.step) / Math.min(...times.still),
  1.3,
)
await windows.close()
