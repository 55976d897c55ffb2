import { fileURLToPath } from 'node:url'
import { isPackaged } from '#desktop/app.ts'
import { exit, onWindowsClosedForGood } from '#desktop/life-cycle.ts'
import { serveScheme } from '#desktop/page-server.ts'
import type { SingleInstance } from '#desktop/single-instance.ts'
import { sendToAllWindows } from '#desktop/windows.ts'
import { setBroadcastTarget } from '#main/core/broadcast.ts'
import { initDatabase, runMigrations } from '#main/core/database-launch.ts'
import { closeDatabase } from '#main/core/database.ts'
import { createWindow, findAppWindow } from './app-window.ts'
import { registerChannels } from './channels.ts'
import { migrateStores } from './migrations.ts'
import { createRendererSecurity, type RendererSecurity } from './renderer-security.ts'
import { confirmDowngradeLaunch, failStartup } from './startup-dialogs.ts'
import { serveInterface } from './url-schemes.ts'

export interface Launch {
  /** The browser that draws the windows is starting meanwhile. */
  desktop: Promise<void>
  instance: SingleInstance
}

let launchState: 'starting' | 'ready' | 'failed' = 'starting'

export async function launch({ desktop, instance }: Launch): Promise<void> {
  // Awaited where the first window opens.
  desktop.catch(() => {})
  const security = createRendererSecurity(!isPackaged())
  instance.onSecondStart(() => {
    if (launchState === 'ready') void bringWindowForward(security)
  })
  try {
    await runLaunchSequence(desktop, security)
  } catch (error) {
    launchState = 'failed'
    await failStartup(error)
  }
}

/** The order matters: a step may rely on every step above it. */
async function runLaunchSequence(desktop: Promise<void>, security: RendererSecurity): Promise<void> {
  setBroadcastTarget(sendToAllWindows)
  registerChannels(security.handle)
  serveSchemes()

  const { downgrade, previousVersion } = initDatabase()
  onWindowsClosedForGood(closeDatabase)
  if (downgrade && previousVersion && !(await confirmDowngradeLaunch(previousVersion))) exit(0)
  runMigrations(migrateStores)

  await desktop
  await createWindow(security)
  launchState = 'ready'
}

function serveSchemes(): void {
  if (isPackaged()) {
    const folder = fileURLToPath(new URL('../interface', import.meta.url))
    serveScheme('app', (url) => serveInterface(url, folder))
  }
}

async function bringWindowForward(security: RendererSecurity): Promise<void> {
  const window = findAppWindow()
  if (window) await window.focus()
  else await createWindow(security)
}
