import { appVersion, isPackaged } from '#desktop/app.ts'
import { setErrorReporter } from './capture-handled.ts'
import type { CrashClient } from './crash-client.ts'
import { isSafeOrigin } from '../origins.ts'
import { packageSetting } from '../package-settings.ts'

let client: CrashClient | null = null

/** Comes before everything else that may fail. Without an endpoint nothing is loaded and nothing is sent. */
export async function initCrashReporting(): Promise<void> {
  const dsn = crashReportEndpoint()
  if (!dsn || !(isPackaged() || process.env['LUNET_CRASH_REPORTS'] === '1')) return
  const { createCrashClient } = await import('./crash-client.ts')
  client = createCrashClient({
    dsn,
    release: `vellumtide@${appVersion()}`,
    environment: isPackaged() ? 'production' : 'development',
  })
  setErrorReporter(client.capture)
}

/** Reports of one computer can be told from those of another, no more. */
export function setCrashReportDevice(deviceId: string): void {
  client?.setDevice(deviceId)
}

/** An empty variable switches reports off, also in a build that has an endpoint written in. */
function crashReportEndpoint(): string | null {
  if (process.env['LUNET_CRASH_REPORT_DSN']?.trim() === '') return null
  const dsn = packageSetting('LUNET_CRASH_REPORT_DSN')
  return dsn && isSafeOrigin(dsn) ? dsn : null
}
