// A studio without windows: DATA_FOLDER draw|cut-out|build|finish. It takes up what the last one left. Then it works
// until somebody kills it, and tells the id of each paid call whose picture has arrived. With `finish` it ends as soon as
// nothing is left to do.
import { existsSync, readdirSync, writeSync } from 'node:fs'
import { setAppEnvironment } from '#desktop/app.ts'
import { prependBrandMoodImages } from '#main/brands/brand-board.ts'
import { createBrand } from '#main/brands/brand-store.ts'
import { runPanelJobs } from '#main/brands/generation/image-panel.ts'
import { generateBrandLogo } from '#main/brands/generation/logo-drawing.ts'
import { failOrphanedBrandWork } from '#main/brands/interrupted-work.ts'
import { startGenerationBatch } from '#main/generation/generation-batch.ts'
import { failOrphanedGenerations } from '#main/generation/generation-records.ts'
import { firstCopyFolder, spareCopyFolder } from '#main/generation/paid-pictures/first-copies.ts'
import { takeUpPaidPictures } from '#main/generation/paid-pictures/take-up.ts'
import { loadActiveOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { ownTurn } from '#main/spending/openrouter/own-turn.ts'
import { moodImage } from '../../../support/brands.ts'
import { finishedRecords } from '../../../support/generations.ts'
import { until } from '../../../support/until.ts'

const modelId = 'google/gemini-3.1-flash-image'

const [userData = '', task = ''] = process.argv.slice(2)
const TASKS: Record<string, () => Promise<unknown>> = {
  draw: () => draw(4),
  'cut-out': () => draw(2, 'green'),
  // The boards go on without end; the logo is drawn once beside them, so early kills can hit it
  // too.
  build: () => Promise.all([drawBoards(), drawLogo()]),
  finish: async () => {
    // First copies are gone once their pictures are dealt with, so two empty folders mean that
    // nothing is left to do.
    await until(() => [firstCopyFolder(), spareCopyFolder()].every(isEmpty))
    process.exit()
  },
}

// The order matters: the data folder is set before anything reads it, and fetch is wrapped before
// the first paid call. What the last run left is marked as failed before any new job exists, then
// arrived pictures are brought back, and only then does the task begin.
setAppEnvironment({ userData, version: '1.0.0', packaged: true })
tellWhatArrives()
await loadActiveOpenRouterKey()
failOrphanedGenerations()
failOrphanedBrandWork()
await takeUpPaidPictures()
await TASKS[task]?.()

/**
 * A folder that was never made counts as empty.
 */
function isEmpty(folder: string): boolean {
  return !existsSync(folder) || readdirSync(folder).length === 0
}

async function draw(count: number, transparentBgColor: string | null = null): Promise<void> {
  for (let order = 0; ; order += 1) {
    const prompt = `Cats ${process.pid} ${order}`
    const answer = startGenerationBatch({ prompt, modelId, aspectRatio: '1:1', count, transparentBgColor })
    if (!answer.ok) throw new Error(answer.error)
    // Waits for the whole batch, so at most count pictures are under way at a time.
    await finishedRecords(answer.jobIds)
  }
}

async function drawBoards(): Promise<void> {
  for (let board = 0; ; board += 1) {
    const brand = createBrand({ name: `Salt ${process.pid} ${board}` })
    const images = [0, 1, 2].map((index) => {
      const image = moodImage(`${brand.id} ${index}`, {
        model: modelId,
        status: 'processing',
        fileName: null,
      })
      return { ...image, status: 'processing', fileName: null, error: null } as const
    })
    // The images are stored on the board as processing before their jobs start, so a kill leaves
    // entries for the next start to settle.
    prependBrandMoodImages(brand.id, images)
    await runPanelJobs(brand, images, '')
  }
}

async function drawLogo(): Promise<void> {
  const brand = createBrand({ name: 'Pepper' })
  await generateBrandLogo({ brandId: brand.id, brand, logoIdea: 'A sun', logoSummary: 'Calm.' })
}

/** An answer counts once its turn to be read has come. */
function tellWhatArrives(): void {
  const fetchAnswer = globalThis.fetch
  globalThis.fetch = async (...request) => {
    const answer = await fetchAnswer(...request)
    const id = answer.headers.get('x-generation-id')
    // Answers without an id or a body are passed on untouched.
    if (!id || !answer.body) return answer
    const tell = async (): Promise<void> => {
      // The first turn comes before that of the studio itself, the second after it.
      await ownTurn()
      await ownTurn()
      // Written synchronously, so the line has left the process before a kill can swallow it.
      writeSync(1, `arrived ${id}\n`)
    }
    // Flush runs when the whole body has passed, not when the headers come. It does not wait for
    // tell, which would hold back the end of the body from the studio.
    const end = new TransformStream({ flush: () => void tell() })
    return new Response(answer.body.pipeThrough(end), answer)
  }
}
