import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { cpSync, readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import sharp from 'sharp'
import { setAppEnvironment } from '#desktop/app.ts'
import { listBrands } from '#main/brands/brand-store.ts'
import { addOpenRouterKey } from '#main/core/account/openrouter-keys.ts'
import { closeDatabase, getDatabase } from '#main/core/database/database.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { startModelHub } from '#stand-ins/model-hub.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { seeded } from '#stand-ins/seeded.ts'
import { migrateBrandStores } from '../../../support/brands.ts'
import { openSpendingStudio } from '../../../support/spending.ts'
import { until } from '../../../support/until.ts'

/** Each studio is killed and started again that often. */
const KILLS = Number(process.env['KILLS'] ?? 8)
const STUDIOS = ['first', 'second', 'third']

const { openRouter, userData, close } = await openSpendingStudio()
const hub = await startModelHub()
process.env['LUNET_LOCAL_MODELS'] = hub.setting
const folders = STUDIOS.map((name) => `${userData}-${name}`)
after(async () => {
  for (const folder of folders) rmSync(folder, { recursive: true, force: true })
  await Promise.all([close(), hub.close()])
})
migrateBrandStores()
migrateMediaTags()
await addOpenRouterKey(STAND_IN_KEY)
closeDatabase()

const subject = { create: { width: 90, height: 90, channels: 3, background: '#a02010' } } as const
const picture = await sharp({ create: { width: 300, height: 200, channels: 3, background: '#00ff00' } })
  .composite([{ input: subject }])
  .png({ compressionLevel: 0 })
  .toBuffer()
const drawing = Buffer.from(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><path d="M4 1L8 8H1Z"/></svg>',
)
openRouter.answer('POST /api/v1/images', ({ json }) => {
  const id = randomUUID()
  const image = /vector/.test((json as { model: string }).model) ? drawing : picture
  return {
    headers: { 'x-generation-id': id },
    body: { id, data: [{ b64_json: image.toString('base64') }], usage: { cost: 0.04 } },
    delayMs: 20,
  }
})

test(
  'whenever the studio is killed, each picture that has arrived is there once after the next start',
  { timeout: 60_000 + KILLS * 20_000 },
  async () => {
    for (const folder of folders) cpSync(userData, folder, { recursive: true })
    const arrived = await Promise.all(folders.map(killAgainAndAgain))
    for (const [index, folder] of folders.entries()) await checkStudio(folder, arrived[index] ?? [])
  },
)

/** Answers the ids of the paid calls whose pictures have arrived. */
async function killAgainAndAgain(folder: string): Promise<string[]> {
  const chance = seeded(`${process.env['SEED'] ?? ''} ${STUDIOS.find((name) => folder.endsWith(name))}`)
  const arrived: string[] = []
  for (let kill = 0; kill < KILLS; kill += 1) {
    arrived.push(...(await drawUntilKilled(folder, chance.between(1, 8), chance.between(0, 20))))
  }
  const last = spawn(process.execPath, [STUDIO, folder, 'finish'], { stdio: 'ignore' })
  assert.deepEqual(await once(last, 'exit'), [0, null])
  return arrived
}

const STUDIO = join(import.meta.dirname, 'killed-studio.ts')

async function drawUntilKilled(folder: string, pictures: number, pauseMs: number): Promise<string[]> {
  const studio = spawn(process.execPath, [STUDIO, folder], {
    env: { ...process.env, NODE_COMPILE_CACHE: userData },
  })
  let output = ''
  for (const stream of [studio.stdout, studio.stderr]) stream.on('data', (text) => (output += text))
  const arrived = () => [...output.matchAll(/^arrived (.+)$/gm)].map(([, id = '']) => id)
  await until(() => arrived().length >= pictures || studio.exitCode !== null)
  await wait(pauseMs)
  assert.equal(studio.exitCode, null, output)
  studio.kill('SIGKILL')
  await once(studio, 'close')
  return arrived()
}

async function checkStudio(folder: string, arrived: string[]): Promise<void> {
  setAppEnvironment({ userData: folder, version: '1.0.0', packaged: true })
  const records = getDatabase()
    .prepare(
      `SELECT openrouter_generation_id AS id, file_name AS file FROM generated_images
       WHERE status = 'completed' AND cost_usd = 0.04`,
    )
    .all()
  const found = new Set(records.map(({ id }) => id))
  const missing = arrived.filter((id) => !found.has(id))
  assert.deepEqual(missing, [], `${missing.length} of ${arrived.length} pictures are missing`)
  assert.equal(found.size, records.length, 'a picture has two records')

  const files = records.map(({ file }) => String(file)).toSorted()
  const library = readdirSync(getMediaDirectory()).filter((name) => /^(gen|brand)-.*(png|jpg)$/.test(name))
  assert.deepEqual(library.toSorted(), files)
  for (const file of files) await sharp(join(getMediaDirectory(), file), { failOn: 'truncated' }).stats()

  const brands = listBrands()
  const onBoards = brands
    .flatMap(({ moodImages }) => moodImages ?? [])
    .flatMap(({ fileName }) => fileName ?? [])
  const logos = brands.flatMap(({ logoFileName }) => logoFileName ?? [])
  const ofBrands = files.filter((name) => name.startsWith('brand-'))
  assert.deepEqual([...onBoards, ...logos].toSorted(), ofBrands)
  closeDatabase()
}
