import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { closeDatabase } from '#main/core/database/database.ts'
import { prepareData } from '../stand-ins/prepared-data.ts'
import { startServices } from '../stand-ins/services.ts'
import { buildStudio } from './build.ts'
import { makeDemoWork } from './demo-work.ts'
import { runInPrivateSession } from './private-session.ts'
import { ensureSystemPackages } from './system-packages.ts'

/** Who opens the window without having read the terminal learns it here. */
const NOTICE = {
  id: 'demo',
  content: Intl.DateTimeFormat().resolvedOptions().locale.startsWith('pl')
    ? '<p><strong>To jest demo.</strong> Wszystko, co tu widać, rysują i piszą małe programy na tym komputerze, a nie modele, za które się płaci.</p>'
    : '<p><strong>This is the demo.</strong> Small programs on this computer draw and write all that you see here, not the models that one pays for.</p>',
  createdAt: new Date().toISOString(),
  version: null,
}

/** About as long as a real picture. */
const PACE_MS = 4_000
/** A key with a limit shows what each picture costs: less is left of it. */
const KEY_LIMIT_USD = 25

// The studio among stand-in services, with a data folder and a keyring of its own: everything can be tried without
// an account or the internet, and nothing of it stays.
if (process.env['LUNET_PRIVATE_SESSION'] || process.platform !== 'linux') {
  process.exitCode = await runDemo()
} else {
  ensureSystemPackages('toTry')
  process.exitCode = await runInPrivateSession(process.execPath, process.argv.slice(1), { visible: true })
}

async function runDemo(): Promise<number> {
  buildStudio()
  const services = await startServices()
  const userData = mkdtempSync(join(tmpdir(), 'lunet-demo-'))
  try {
    console.log(
      'Small programs on this computer stand in for all outside services. They are making some work to look at …',
    )
    await prepareData(userData, services)
    await makeDemoWork()
    closeDatabase()
    services.openRouter.setPace(PACE_MS)
    services.openRouter.setKeyLimit(KEY_LIMIT_USD)
    services.admin.answer('GET /api/messages/latest', { body: { success: true, message: NOTICE } })
    console.log('Lunet opens in a window of its own. To end the demo, close the window or press Ctrl+C here.')
    const studio = spawn(process.execPath, ['--enable-source-maps', 'build/testing/studio.js'], {
      stdio: 'inherit',
      env: { ...process.env, LUNET_DATA_FOLDER: userData, LUNET_QUIET: '1' },
    })
    for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => studio.kill(signal))
    const [code] = await once(studio, 'exit')
    return typeof code === 'number' ? code : 0
  } finally {
    await services.close()
    rmSync(userData, { recursive: true, force: true, maxRetries: 5 })
  }
}
