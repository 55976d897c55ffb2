import { prepareStudio } from '../end-to-end/support/prepared-studio.ts'
import { report } from './limits.ts'

const ROUNDS = 25

const { open, close } = await prepareStudio({ paceMs: 200 })
const { page } = await open()

/** From the moment when the record says that its image is there until the tile on the start page shows it. */
async function tileMs(prompt: string): Promise<{ ms: number; fileName: string }> {
  await page.getByRole('textbox').fill(prompt)
  const painted = page.evaluate(async (alt) => {
    const findTile = () => document.querySelector<HTMLImageElement>(`main img[alt="${alt}"]`)
    while (!findTile()) await new Promise(requestAnimationFrame)
    await findTile()?.decode()
    await new Promise(requestAnimationFrame)
    return Date.now()
  }, prompt)
  await page.getByRole('button', { name: 'Submit' }).click()
  const paintedAt = await painted
  const answer = await page.evaluate(() => window.appBridge.listGenerations({ limit: 1 }))
  const record = answer.ok ? answer.images[0] : undefined
  if (record?.prompt !== prompt || !record.fileName) throw new Error('The image did not arrive.')
  return { ms: paintedAt - record.updatedAt, fileName: record.fileName }
}

/** The thumbnail of the same picture under a new name, so that nothing of it is kept anywhere. */
async function bareThumbnailMs(fileName: string): Promise<number> {
  return page.evaluate(async (name) => {
    const bytes = await window.appBridge.readMediaFileBytes(name)
    if (!bytes.ok) throw new Error(bytes.error)
    const saved = await window.appBridge.saveMediaFile(name, bytes.data)
    if (!saved.ok) throw new Error(saved.error)
    const startedAt = Date.now()
    const image = new Image(200, 200)
    image.src = `/app-media/thumb/${saved.savedPath.split(/[\\/]/).at(-1)}`
    document.body.append(image)
    await image.decode()
    await new Promise(requestAnimationFrame)
    const ms = Date.now() - startedAt
    image.remove()
    return ms
  }, fileName)
}

const tiles: number[] = []
const thumbnails: number[] = []
for (let round = 0; round < ROUNDS; round += 1) {
  const { ms, fileName } = await tileMs(`Picture ${round}`)
  tiles.push(ms)
  thumbnails.push(await bareThumbnailMs(fileName))
}
// The quieter rounds: the others tell more about what else the computer was doing.
const usual = (times: number[]) => times.toSorted((a, b) => a - b)[Math.floor(ROUNDS / 4)] ?? NaN
report('a finished image on the start page against its bare thumbnail', usual(tiles) / usual(thumbnails), 1.8)
await close()
