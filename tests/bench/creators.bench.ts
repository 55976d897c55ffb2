/*
 * Measures what 200 characters and styles cost in two places: the time to the first letter on the
 * start page against a data folder without them, and the styles page against a bare page of the
 * same pictures. The data folder is copied before the creators are added, which is what keeps the
 * copy free of them. Windows on both folders take turns, and one more window serves the second
 * comparison after these are closed.
 */
import { cpSync } from 'node:fs'
import type { Page } from 'playwright-core'
import sharp from 'sharp'
import { characterStore } from '#main/characters/character-store.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { insertStyleFromSnapshot } from '#main/styles/style-store.ts'
import { emptyCharacterFields } from '#shared/characters/character-rules.ts'
import { prepareStudio } from '../end-to-end/support/prepared-studio.ts'
import { openStudioWindow, privateFolder, type StudioWindow } from '../end-to-end/support/studio-window.ts'
import { median, report } from './limits.ts'
import { ratioToBarePage } from './painted-pictures.ts'

const COUNT = 200
const TURNS = 3
const ROUNDS = 5
const PALETTE = ['#14532D', '#F97316', '#FDE68A', '#111827'].map((hex) => {
  return { name: `Colour ${hex}`, hex, role: 'accent', share: 25 }
})

const studio = await prepareStudio()
const emptyFolder = privateFolder()
cpSync(studio.dataFolder, emptyFolder, { recursive: true })
for (let index = 0; index < COUNT; index += 1) await addCreators(index)
const openEmpty = () => openStudioWindow({ dataFolder: emptyFolder, variables: studio.services.environment })
const times: [none: number[], many: number[]] = [[], []]
for (let turn = 0; turn < TURNS; turn += 1) {
  // Three turns with five kept rounds give fifteen times per side, and the median is the eighth of
  // them in order.
  times[0].push(...(await timesToFirstLetter(await openEmpty())))
  times[1].push(...(await timesToFirstLetter(await studio.open())))
}
console.log(times.map((series) => series.map(Math.round).join(' ')).join('\n'))
report(
  `the first letter on the start page with ${COUNT} characters and styles against none`,
  median(times[1]) / median(times[0]),
  1.3,
)

const { page } = await studio.open()
/** In rows of three, as far apart as the cards of the page in a window of this size. */
const bareImages = Array.from(
  { length: COUNT },
  (_, index) => `<img loading="lazy" src="/app-media/thumb/style-${COUNT - 1 - index}.jpg">`,
)
const ratio = await ratioToBarePage(
  page,
  { route: '#/styles', pictures: 'article img', count: 10 },
  `<style>img { width: 30%; aspect-ratio: 1; margin: 0 1% 6rem }</style>${bareImages.join('')}`,
)
await studio.close()
report(`the page of ${COUNT} styles against a bare page of their pictures`, ratio, 1.5)

async function timesToFirstLetter(window: StudioWindow): Promise<number[]> {
  const series: number[] = []
  // Starts at 0 and includes `ROUNDS`, so six reloads leave five times once the first is dropped.
  for (let round = 0; round <= ROUNDS; round += 1) series.push(await timeToFirstLetter(window.page))
  await window.close()
  // The first reload still meets the start of the studio.
  return series.slice(1)
}

/** From the reload of the page. The key is pressed as soon as there is a field for it. */
async function timeToFirstLetter(window: Page): Promise<number> {
  // Returns as soon as the new document begins to arrive. Waiting for the full load would hide how
  // early the field can be used.
  await window.reload({ waitUntil: 'commit' })
  const field = window.locator('#prompt-input')
  await field.focus()
  // The letters of earlier rounds wait in it.
  const before = await field.inputValue()
  await window.keyboard.press('a')
  // The polling runs in the page, so no trip between the processes falls between the change of the
  // text and the clock. The timeout inside the animation frame fires after that frame has been
  // handled, and `performance.now()` counts from the start of the reload, so no start time is
  // needed.
  return field.evaluate(async (area: HTMLTextAreaElement, waiting) => {
    while (area.value === waiting) await new Promise((resolve) => void setTimeout(resolve))
    await new Promise((resolve) => void requestAnimationFrame(() => setTimeout(resolve)))
    return performance.now()
  }, before)
}

async function addCreators(index: number): Promise<void> {
  // The mean runs from 60 to 159.5, so the pictures differ in brightness, and the noise keeps the
  // JPEG from shrinking to the few bytes of a plain area.
  const noise = { type: 'gaussian', mean: 60 + index / 2, sigma: 12 } as const
  const picture = await sharp({
    create: { width: 512, height: 512, channels: 3, background: 'white', noise },
  })
    .jpeg()
    .toBuffer()
  // The same picture is stored under three names, for index 3 `style-3.jpg`,
  // `character-face-3.jpg` and `character-body-3.jpg`. The bare page asks for the `style-` files,
  // so that prefix has to match there.
  const [sheetFileName, faceFileName, bodyFileName] = ['style', 'character-face', 'character-body'].map(
    (prefix) => `${prefix}-${index}.jpg`,
  ) as [string, string, string]
  for (const name of [sheetFileName, faceFileName, bodyFileName]) await writeGeneratedMediaFile(name, picture)
  const snapshot = { name: `Style ${index}`, summary: 'Gouache on paper', sheetFileName }
  insertStyleFromSnapshot({ ...snapshot, dna: { type: 'illustration', palette: PALETTE } }, '')
  const fields = emptyCharacterFields()
  const version = { id: `version-${index}`, createdAt: 0, fields, summary: '', modelId: '', instruction: '' }
  characterStore().insertImported(
    { name: `Person ${index}`, fields, faceReferences: [], itemReferences: [] },
    { ...version, faceFileName, bodyFileName },
  )
}
