import assert from 'node:assert/strict'
import { type ChildProcess, execFileSync, spawn } from 'node:child_process'
import { randomUUID } from 'node:crypto'
import { once } from 'node:events'
import { appendFileSync, cpSync, existsSync, mkdirSync, readdirSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import sharp from 'sharp'
import { setAppEnvironment } from '#desktop/app.ts'
import { listBrands } from '#main/brands/brand-store.ts'
import { closeDatabase, getDatabase } from '#main/core/database/database.ts'
import { setSetting } from '#main/core/database/settings.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { startModelHub } from '#stand-ins/model-hub.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { seeded } from '#stand-ins/seeded.ts'
import { migrateBrandStores } from '../../../support/brands.ts'
import { openSpendingStudio } from '../../../support/spending.ts'
import { until } from '../../../support/until.ts'

/** How often each studio is killed and started again. */
const KILLS = Number(process.env['KILLS'] ?? 8)
/** A busy computer gets through fewer of them. */
const KILLING_MS = KILLS * 12_000
const TASKS = ['draw', 'cut-out', 'build']
const STUDIO = join(import.meta.dirname, 'killed-studio.ts')

const { openRouter, userData, close } = await openSpendingStudio()
const hub = await startModelHub()
process.env['LUNET_LOCAL_MODELS'] = hub.setting
const folders: string[] = []
after(async () => {
  for (const folder of folders) rmSync(folder, { recursive: true, force: true })
  await Promise.all([close(), hub.close()])
})
migrateBrandStores()
migrateMediaTags()
await addOpenRouterKey(STAND_IN_KEY)
// The folder is copied from here on, so the database must be closed first for its files to be
// complete.
closeDatabase()

const subject = { create: { width: 90, height: 90, channels: 3, background: '#a02010' } } as const
/**
 * Without compression the file holds at least 300 × 200 × 3 = 180,000 bytes of pixels, so writing
 * it takes some time. The green around the red square is what the cut-out task removes.
 */
const picture = await sharp({ create: { width: 300, height: 200, channels: 3, background: '#00ff00' } })
  .composite([{ input: subject }])
  .png({ compressionLevel: 0 })
  .toBuffer()
const drawing = Buffer.from(
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><path d="M4 1L8 8H1Z"/></svg>',
)
// Each answer gets a fresh id, in the header and in the body. The studio reports the one from the
// header, and the check looks for it in the records.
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
    const studios = TASKS.map((task) => ({ task, folder: newFolder(task) }))
    const arrived = await Promise.all(studios.map(killAgainAndAgain))
    // One after another, unlike the killing: each check points the app environment and the
    // database of this process at another folder.
    for (const [index, { folder }] of studios.entries()) await checkPictures(folder, arrived[index] ?? [])
  },
)

test(
  'a picture that has arrived is there although disks are full',
  { timeout: 120_000, skip: !canMount() && 'This system lets nobody mount a small disk.' },
  async () => {
    // Each case fills the disk of the data, that of the pictures, or both.
    for (const full of [['data'], ['media'], ['data', 'media']]) {
      const root = newFolder(`full-${full.join('-')}`)
      const disks = ['data', 'media'].map((name) => join(root, name))
      disks.forEach(mountSmallDisk)
      try {
        await drawOnFullDisks(
          disks as [string, string],
          full.map((name) => join(root, name)),
        )
      } finally {
        // The database lies on one of these disks, so it is closed before they go. A lazy unmount
        // works even if something still holds a file there, as after a failed check.
        closeDatabase()
        for (const disk of disks) execFileSync('umount', ['--lazy', disk])
      }
    }
  },
)

/**
 * Gives a studio its own copy of the prepared data, with key and tables, and notes it for removal
 * at the end.
 */
function newFolder(name: string): string {
  const folder = `${userData}-${name}`
  cpSync(userData, folder, { recursive: true })
  folders.push(folder)
  return folder
}

interface Studio {
  process: ChildProcess
  /** The ids of the paid calls whose pictures have arrived. */
  arrived: () => string[]
}

function startStudio(folder: string, task: string): Studio {
  const studio = spawn(process.execPath, [STUDIO, folder, task], {
    env: { ...process.env, NODE_COMPILE_CACHE: userData },
  })
  let output = ''
  for (const stream of [studio.stdout, studio.stderr]) stream.on('data', (text) => (output += text))
  // Searches the whole output on each call, so a line that came in two pieces is still found.
  return { process: studio, arrived: () => [...output.matchAll(/^arrived (.+)$/gm)].map(([, id = '']) => id) }
}

async function end({ process: studio }: Studio): Promise<void> {
  if (studio.exitCode !== null) return
  studio.kill('SIGKILL')
  // Waits for close, not exit: only then has the output been read to its end, and the ids printed
  // just before the kill count too.
  await once(studio, 'close')
}

/** The next start, left alone until nothing is left to do. */
async function finish(folder: string): Promise<void> {
  // The pair is exit code and signal, so a crash as well as a kill fails here.
  assert.deepEqual(await once(startStudio(folder, 'finish').process, 'exit'), [0, null])
}

async function killAgainAndAgain({ folder, task }: { folder: string; task: string }): Promise<string[]> {
  // The same SEED gives each task the same numbers of pictures and the same pauses again.
  const chance = seeded(`${process.env['SEED'] ?? ''} ${task}`)
  const arrived: string[] = []
  // With 8 kills, no new round starts after 96 seconds, while the test may take 220. The rest is
  // left for the last start and the checks.
  const stopAt = Date.now() + KILLING_MS
  for (let kill = 0; kill < KILLS && Date.now() < stopAt; kill += 1) {
    const [pictures, pauseMs] = [chance.between(1, 8), chance.between(0, 20)]
    const studio = startStudio(folder, task)
    // Also stops waiting when the studio ends by itself, which the assertion after the pause then
    // reports. The pause moves the kill to varying moments after an arrival.
    await until(() => studio.arrived().length >= pictures || studio.process.exitCode !== null)
    await wait(pauseMs)
    assert.equal(studio.process.exitCode, null)
    await end(studio)
    // Read after the end, so pictures that arrived during the pause are included.
    arrived.push(...studio.arrived())
  }
  await finish(folder)
  return arrived
}

/**
 * Tries a real mount and unmount, as the right to do so depends on the system and the user. It
 * runs while the test is being registered.
 */
function canMount(): boolean {
  const folder = newFolder('mount')
  try {
    mountSmallDisk(folder)
    execFileSync('umount', [folder])
    return true
  } catch {
    return false
  }
}

function mountSmallDisk(folder: string): void {
  mkdirSync(folder, { recursive: true })
  execFileSync('mount', ['-t', 'tmpfs', '-o', 'size=300m', 'tmpfs', folder], { stdio: 'ignore' })
}

async function drawOnFullDisks([data, media]: [string, string], full: string[]): Promise<void> {
  cpSync(userData, data, { recursive: true })
  setAppEnvironment({ userData: data, version: '1.0.0', packaged: true })
  setSetting('media_directory', join(media, 'pictures'))
  // The setting is stored in the copied database, which is then closed for the studio process to
  // open.
  closeDatabase()
  const studio = startStudio(data, 'draw')
  await until(() => studio.arrived().length >= 3 && holdsReserve(data))
  for (const disk of full) fill(disk)
  const before = studio.arrived().length
  // With full disks the studio may get no further, so waiting for four more arrivals ends after
  // 1.5 seconds.
  await Promise.race([until(() => studio.arrived().length > before + 3), wait(1500)])
  await end(studio)
  // The next start gets its room back; what arrived while the disks were full must then turn up.
  for (const disk of full) rmSync(join(disk, 'filling'))
  await finish(data)
  await checkPictures(data, studio.arrived())
}

/** Real pictures take longer than that; those of the stand-in can be faster on a busy computer. */
function holdsReserve(data: string): boolean {
  // A reserve file that does not exist yet counts as size 0, so the caller goes on waiting.
  return (statSync(join(data, 'reserved-room'), { throwIfNoEntry: false })?.size ?? 0) >= 40_000_000
}

function fill(disk: string): void {
  // Large pieces fill the disk quickly, small ones then take what is left. Each endless loop ends
  // when a write fails.
  for (const size of [1_000_000, 4096]) {
    const piece = Buffer.alloc(size)
    try {
      for (;;) appendFileSync(join(disk, 'filling'), piece)
    } catch {
      // Now it is full.
    }
  }
}

/**
 * Compares the reported ids with the records, then the records with the files, then the brand
 * files with the brands. Records without a reported id are allowed, since a kill can come before
 * the report.
 */
async function checkPictures(folder: string, arrived: string[]): Promise<void> {
  setAppEnvironment({ userData: folder, version: '1.0.0', packaged: true })
  const records = getDatabase()
    .prepare('SELECT openrouter_generation_id AS id, status, file_name AS file, error FROM generated_images')
    .all()
  const completed = records.filter(({ status }) => status === 'completed')
  // What had no room in the library lies where its record says.
  const kept = records.filter(({ error }) =>
    existsSync(/saved to (.+) instead/.exec(String(error))?.[1] ?? ''),
  )
  const found = new Set([...completed, ...kept].map(({ id }) => id))
  const missing = arrived.filter((id) => !found.has(id))
  assert.deepEqual(missing, [], `${missing.length} of ${arrived.length} pictures are missing`)
  // The set drops repeated ids: five records with two sharing an id give a size of 4 against a sum
  // of 5.
  assert.equal(found.size, completed.length + kept.length, 'a picture has two records')

  const files = completed.map(({ file }) => String(file)).toSorted()
  const library = readdirSync(getMediaDirectory()).filter((name) => /^(gen|brand)-.*(png|jpg)$/.test(name))
  // Equal lists rule out files without a record as well as records without a file.
  assert.deepEqual(library.toSorted(), files)
  // Computing the statistics decodes the whole image, so a file cut short fails here.
  for (const file of files) await sharp(join(getMediaDirectory(), file), { failOn: 'truncated' }).stats()

  const brands = listBrands()
  const onBoards = brands
    .flatMap(({ moodImages }) => moodImages ?? [])
    .flatMap(({ fileName }) => fileName ?? [])
  const logos = brands.flatMap(({ logoFileName }) => logoFileName ?? [])
  const ofBrands = files.filter((name) => name.startsWith('brand-'))
  // Each brand file must be used exactly once, as a mood image or as a logo.
  assert.deepEqual([...onBoards, ...logos].toSorted(), ofBrands)
  closeDatabase()
}
