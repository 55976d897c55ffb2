import { mkdirSync } from 'node:fs'
import { setAppEnvironment } from '#desktop/app.ts'
import { startDesktop } from '#desktop/browsers.ts'
import { endApplication, exit, isQuitting } from '#desktop/life-cycle.ts'
import { outliveTerminal } from '#desktop/outlive-terminal.ts'
import { claimSingleInstance } from '#desktop/single-instance.ts'
import { initCrashReporting } from '#main/core/crash-reports/crash-reporting.ts'
import { APP_MARK } from '#shared/app-mark.ts'
import manifest from '../../../package.json' with { type: 'json' }
import { APP_DISPLAY_NAME, TITLE_BAR_COLOR } from './splash.ts'

export interface StudioStart {
  userData: string
  packaged: boolean
  /** See `DesktopOptions`. */
  debuggingPort?: boolean
}

/** The way into the studio. Whatever keeps it from starting is told to the user. */
export async function startStudio(start: StudioStart): Promise<void> {
  outliveTerminal()
  try {
    await prepareAndLaunch(start)
  } catch (error) {
    // Whoever ends the studio while it starts doesn't need to hear that it didn't.
    if (isQuitting()) return
    // Apart from the rest of the code, which may be what could not be loaded.
    const { failStartup } = await import('./startup-dialogs.ts')
    await failStartup(error)
  }
}

/** Settles the data folder, makes sure of being alone, and has the browser started before anything else. */
async function prepareAndLaunch({ userData, packaged, debuggingPort }: StudioStart): Promise<void> {
  setAppEnvironment({ userData, version: manifest.version, packaged })
  // Other users of the computer have no business with prompts and pictures.
  mkdirSync(userData, { recursive: true, mode: 0o700 })
  await initCrashReporting()
  const instance = await claimSingleInstance()
  if (!instance) {
    console.warn('[main] another instance already holds the single-instance lock; exiting')
    exit(0)
  }
  for (const signal of ['SIGINT', 'SIGTERM'] as const) process.on(signal, () => endApplication())
  const { ready } = await startDesktop({
    debuggingPort,
    identity: {
      name: APP_DISPLAY_NAME,
      icon: iconSvg(),
      titleBarColor: TITLE_BAR_COLOR,
      backgroundColor: '#ffffff',
    },
  })
  // While the browser starts: most of the studio's own code loads only now.
  const { launch } = await import('./launch.ts')
  await launch({ desktop: ready, instance })
}

function iconSvg(): string {
  return `<svg xmlns="http://www.w3.org/2000/svg" viewBox="-12 -12 88 88"><rect x="-12" y="-12" width="88" height="88" rx="20" fill="${TITLE_BAR_COLOR}"/><path d="${APP_MARK.crescent}" fill="#ffffff"/><path d="${APP_MARK.spark}" fill="${APP_MARK.sparkColor}"/></svg>`
}
