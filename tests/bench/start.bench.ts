/*
 * Times a start of the built studio, with 20,000 generations in its data, against a browser window
 * in application mode that shows a plain page of controls, and then weighs the studio's main
 * process at rest. The data is written here first, and each studio process opens the same folder.
 * Each start resolves on a sign of painting: a line on the studio's output, or a request to the
 * local server from the plain page. A process is stopped and gone before the next one starts, so
 * that no two share a folder.
 */
import { spawn, type ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { setTimeout as wait } from 'node:timers/promises'
import { setAppEnvironment } from '#desktop/app.ts'
import { findBrowser } from '#desktop/browser-path.ts'
import { runMigrations } from '#main/core/database/database-launch.ts'
import { closeDatabase, inTransaction } from '#main/core/database/database.ts'
import { setSetting } from '#main/core/database/settings.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import manifest from '../../package.json' with { type: 'json' }
import { insertRow } from '../support/generated-images.ts'
import { bundleForPage } from '../support/page-code.ts'
import { report } from './limits.ts'

const GENERATIONS = 20_000
const ROUNDS = 8
const REST_MS = 10_000

const folder = mkdtempSync(join(tmpdir(), 'lunet-start-'))
const dataFolder = join(folder, 'studio')
/**
 * Does nothing until startPlainWindow puts the resolver of its promise here; the server calls
 * whatever stands here at the time of the request.
 */
let painted = (): void => {}
/** A page of the kit's controls that stays as it is, whatever becomes of ours. */
const pageCode = await bundleForPage('tests/interface/base/plain-page.ts', 'plainPage', { kit: true })
const plainPage = createServer((request, response) => {
  if (request.url === '/painted') painted()
  const isCode = request.url === '/page.js'
  response.setHeader('content-type', isCode ? 'text/javascript' : 'text/html')
  response.end(
    isCode
      ? pageCode
      : '<!doctype html><meta charset="utf-8"><div id="app"></div><script src="/page.js"></script>',
  )
})
plainPage.listen(0, '127.0.0.1')
await once(plainPage, 'listening')

prepareData()
const times: [studio: number[], plain: number[]] = [[], []]
// With <= there are nine rounds: one to install and eight that count.
for (let round = 0; round <= ROUNDS; round += 1) {
  times[0].push(await timeToPaint(startStudio))
  times[1].push(await timeToPaint(startPlainWindow))
}
// The first start of each installs what the later ones find.
const [studioMs, plainMs] = times.map((series) => Math.min(...series.slice(1)))
report(
  `a warm start up to the painted interface (${Math.round(studioMs ?? 0)} ms) against a plain application window`,
  (studioMs ?? 0) / (plainMs ?? 1),
  1.5,
)
report('the main process at rest in units of 200 MB', (await megabytesAtRest()) / 200, 1)

plainPage.close()
// A browser may leave connections open for reuse, and those would keep the server, and with it
// this process, alive.
plainPage.closeAllConnections()
rmSync(folder, { recursive: true, force: true, maxRetries: 5 })

function prepareData(): void {
  mkdirSync(dataFolder)
  setAppEnvironment({ userData: dataFolder, version: manifest.version, packaged: true })
  runMigrations(migrateStores)
  // One transaction for all rows spares 20,000 separate commits.
  inTransaction(() => {
    for (let index = 0; index < GENERATIONS; index += 1) {
      insertRow(`row ${index}`, { status: 'completed', file_name: `gen-${index}.png` })
    }
  })
  for (const flag of ['onboarding', 'tutorial.generating', 'tutorial.orchestration']) {
    setSetting(`${flag}.complete`, '1')
  }
  setSetting('terms.acceptedVersion', '1.1')
  setSetting('terms.acceptedAt', '1')
  // The studio is another process and opens the same files, so this one lets go of them first.
  closeDatabase()
}

async function timeToPaint(start: () => Promise<ChildProcess>): Promise<number> {
  const startedAt = performance.now()
  const running = await start()
  // Read before the process is stopped, so that its ending is not part of the time.
  const elapsed = performance.now() - startedAt
  await stop(running)
  return elapsed
}

async function startStudio(): Promise<ChildProcess> {
  const studio = spawn(process.execPath, ['build/testing/studio.js'], {
    env: { ...process.env, LUNET_DATA_FOLDER: dataFolder },
    stdio: ['ignore', 'pipe', 'ignore'],
  })
  const lines = createInterface(studio.stdout)
  await new Promise<void>((resolve) => {
    lines.on('line', (line) => line === 'The interface has painted.' && resolve())
  })
  return studio
}

async function startPlainWindow(): Promise<ChildProcess> {
  const { port } = plainPage.address() as AddressInfo
  // The resolver is in place before the browser starts, or an early request could go unheard.
  const signal = new Promise<void>((resolve) => {
    painted = resolve
  })
  // A profile folder of its own keeps the browser from handing the address to one that is already
  // running and ending at once. As root, Chromium refuses to start with its sandbox, hence the
  // extra flag for user 0; where getuid does not exist, as on Windows, it is left out.
  const browser = spawn(
    findBrowser() ?? '',
    [
      `--app=http://127.0.0.1:${port}/`,
      `--user-data-dir=${join(folder, 'plain')}`,
      '--no-first-run',
      '--password-store=basic',
      ...(process.getuid?.() === 0 ? ['--no-sandbox'] : []),
    ],
    { stdio: 'ignore' },
  )
  await signal
  return browser
}

async function stop(running: ChildProcess): Promise<void> {
  // Listening begins before the signal is sent, so that the exit cannot be missed.
  const ended = once(running, 'exit')
  running.kill('SIGTERM')
  await ended
}

async function megabytesAtRest(): Promise<number> {
  const running = await startStudio()
  await wait(REST_MS)
  // VmRSS is in kilobytes and covers this one process, not its children. 153600 there becomes 150
  // MB, which is reported as 0.75 of the 200 MB unit.
  const [, kilobytes = '0'] = /VmRSS:\s+(\d+)/.exec(readFileSync(`/proc/${running.pid}/status`, 'utf8')) ?? []
  await stop(running)
  return Number(kilobytes) / 1024
}
