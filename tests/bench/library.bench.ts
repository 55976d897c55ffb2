/*
 * Fills a library with 200 sample pictures and compares how long its screen takes to paint the
 * thumbnails with a bare page of the same thumbnail addresses. The screen may take 1.4 times as
 * long.
 */
import { prepareStudio } from '../end-to-end/support/prepared-studio.ts'
import { fillSampleLibrary } from '../support/sample-library.ts'
import { report } from './limits.ts'
import { ratioToBarePage } from './painted-pictures.ts'

const studio = await prepareStudio()
const names = await fillSampleLibrary(200)
const bareImages = names.map(
  (name) => `<p><img loading="lazy" width="40" height="40" src="/app-media/thumb/${name}">`,
)
const { page } = await studio.open()
const ratio = await ratioToBarePage(
  page,
  { route: '#/library', pictures: 'td img', count: 10 },
  bareImages.join('\n'),
)
await studio.close()
report("the library's thumbnails against a bare page of them", ratio, 1.4)
