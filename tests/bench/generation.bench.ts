/*
 * Times the making of 100 images through the studio's generation batches against a bare fetch,
 * decode and write of as many answers from a local image server, and then how long a page waits
 * for its image list meanwhile. Both kinds of run raise `orders`, which keeps prompts and file
 * names distinct and tells `thumbnailsDone` how many thumbnails to expect. It is awaited between
 * the two measurements and before the end, because thumbnails are still being made after a run has
 * returned.
 */
import assert from 'node:assert/strict'
import { fork } from 'node:child_process'
import { once } from 'node:events'
import { globSync, mkdirSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as wait } from 'node:timers/promises'
import sharp from 'sharp'
import { createSlots } from '#main/core/call-slots.ts'
import { startGenerationBatch } from '#main/generation/generation-batch.ts'
import { listGeneratedImages } from '#main/generation/generation-board.ts'
import { getOrCreateImageThumbnail } from '#main/media/thumbnail-cache.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { MAX_CONCURRENT_GENERATIONS } from '#shared/account/spend-limits.ts'
import { isRecord } from '#shared/records.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { openSpendingStudio } from '../support/spending.ts'
import { medianMs, ratioOfTimes, report } from './limits.ts'

const REQUESTS = 13
const IMAGES = 100

const studio = await openSpendingStudio()
await addOpenRouterKey(STAND_IN_KEY)
const picture = join(studio.userData, 'picture.jpg')
const noise = { type: 'gaussian', mean: 128, sigma: 60 } as const
await sharp({ create: { width: 1920, height: 1280, channels: 3, background: '#000', noise } })
  .jpeg({ quality: 92 })
  .toFile(picture)
const server = fork('tests/support/image-server.ts', [picture])
/**
 * The listener is attached in the same turn as the fork, so the server's first message, its
 * origin, can't be missed.
 */
const [origin] = await once(server, 'message')
process.env['LUNET_OPENROUTER_ORIGIN'] = String(origin)

let orders = 0

async function generateImages(): Promise<void> {
  orders += 1
  const modelId = 'google/gemini-3.1-flash-image'
  for (let index = 0; index < REQUESTS; index += 1) {
    // Twelve requests of 8 make 96 images, so the last one asks for the remaining 4.
    const count = index < REQUESTS - 1 ? 8 : IMAGES - 8 * (REQUESTS - 1)
    startGenerationBatch({ prompt: `Cat ${orders}.${index}`, modelId, aspectRatio: '3:2', count })
  }
  const settled = () => studio.events.filter(({ channel }) => channel === 'generation:settled')
  // The batches report back by events, so this polls until 100 have settled, whether completed or
  // not.
  while (settled().length < IMAGES) await wait(5)
  const failed = settled().find(({ payload }) => isRecord(payload) && payload['status'] !== 'completed')
  assert.equal(failed, undefined)
  // Emptied in place, or the next run would count these events as its own and end at once.
  studio.events.length = 0
}

const slots = createSlots(MAX_CONCURRENT_GENERATIONS)
const bareFolder = join(studio.userData, 'bare')
mkdirSync(bareFolder)

async function fetchAndWrite(): Promise<void> {
  orders += 1
  const writing = Array.from({ length: IMAGES }, (_, index) =>
    slots.run(async () => {
      const response = await fetch(`${origin}/api/v1/images`, { method: 'POST', body: '{}' })
      const answer = JSON.parse(await response.text())
      const path = join(bareFolder, `${orders}-${index}.jpg`)
      await writeFile(path, Buffer.from(answer.data[0].b64_json, 'base64'))
      // Not awaited, so a run ends with the writes. `thumbnailsDone` counts on one thumbnail per
      // image from this kind of run as well.
      void getOrCreateImageThumbnail({ kind: 'path', path })
    }),
  )
  await Promise.all(writing)
}

/** So that the thumbnails of one run don't burden the next. */
async function thumbnailsDone(): Promise<void> {
  const thumbnails = () => globSync('image-cache/thumbs/*.webp', { cwd: studio.userData }).length
  while (thumbnails() < orders * IMAGES) await wait(50)
}

/** The longest that a page waited for its list while images were coming in. */
async function longestWait(work: () => Promise<unknown>): Promise<number> {
  let longest = 0
  // An ask should be over 10 ms after the one before it. One that was due at 110 and ends at 135
  // counts as a wait of 25, which covers both a blocked thread and the listing's own time.
  let due = performance.now() + 10
  const asking = setInterval(() => {
    listGeneratedImages()
    longest = Math.max(longest, performance.now() - due)
    due = performance.now() + 10
  }, 10)
  await work()
  clearInterval(asking)
  return longest
}

/**
 * Fetched once and kept as bytes, so that `readAnswers` times decoding and parsing without the
 * network.
 */
const response = await fetch(`${origin}/api/v1/images`, { method: 'POST', body: '{}' })
const answerBytes = new Uint8Array(await response.arrayBuffer())

/** As many as can arrive in the same moment. */
function readAnswers(): void {
  for (let index = 0; index < MAX_CONCURRENT_GENERATIONS; index += 1) {
    Buffer.from(JSON.parse(new TextDecoder().decode(answerBytes)).data[0].b64_json, 'base64')
  }
}

const ratio = await ratioOfTimes(3, generateImages, fetchAndWrite)
report('100 generated images against bare fetch, decoding and write', ratio, 2)
await thumbnailsDone()
const waits: number[] = []
// The best round counts: in the others something else on the computer may have had its turn.
for (let round = 0; round < 5; round += 1) waits.push(await longestWait(generateImages))
report(
  'longest wait of a page meanwhile, against reading the answers that can come together',
  Math.min(...waits) / medianMs(readAnswers),
  1,
)
await thumbnailsDone()
server.kill()
await studio.close()
