import { appUpdateMembers, type AppUpdateCheckResult } from '#bridge/app-update.ts'
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import { isPackaged } from '#desktop/app.ts'
import { quit } from '#desktop/life-cycle.ts'
import { broadcast } from '#main/core/broadcast.ts'
import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { packageSetting } from '#main/core/package-settings.ts'
import { countActiveGenerations } from '#main/generation/generation-records.ts'
import { installedPackage, newestProgram } from '#main/core/installed-package.ts'
import { findUpdate, installUpdate, removeOldVersions, type UpdateSource } from './update-download.ts'
import type { UpdateNotice } from './update-notice.ts'

const CHECK_INTERVAL_MS = 12 * 60 * 60 * 1000
/** Names of network failures that pass by themselves, as a browser writes them. */
const TRANSIENT_NET_ERROR =
  /net::ERR_(?:INTERNET_DISCONNECTED|NETWORK_CHANGED|NETWORK_IO_SUSPENDED|NAME_NOT_RESOLVED|NAME_RESOLUTION_FAILED|ADDRESS_UNREACHABLE|CONNECTION_\w+|TIMED_OUT|QUIC_PROTOCOL_ERROR|HTTP2_PROTOCOL_ERROR|PROXY_CONNECTION_FAILED)\b/

let source: UpdateSource | null = null
let readyVersion: string | null = null
let checkInFlight: Promise<AppUpdateCheckResult> | null = null
let downloadInFlight: string | null = null

/** Looks for a newer version now and every 12 hours, and offers it once it only needs a restart. */
export function setupAppUpdate(handle: Handle): void {
  registerHandlers(handle, appUpdateMembers, {
    getReadyAppUpdate: () => readyVersion,
    checkAppUpdate: checkNow,
    installAppUpdate,
    countActiveGenerations,
  })
  const announced = process.env['CORVANE_FAKE_UPDATE']
  if (!isPackaged() && announced) announce(announced)
  source = updateSource()
  if (!source) return
  removeOldVersions(source).catch(reportUpdaterError)
  void checkNow()
  setInterval(checkNow, CHECK_INTERVAL_MS).unref()
}

/** Several askers share one look at the feed. */
export async function checkNow(): Promise<AppUpdateCheckResult> {
  if (readyVersion !== null) {
    // A window that was opened meanwhile hears of it as well.
    announce(readyVersion)
    return { status: 'ready', version: readyVersion }
  }
  if (!source) return { status: 'unavailable' }
  checkInFlight ??= checkFeed(source).finally(() => {
    checkInFlight = null
  })
  return checkInFlight
}

export function announce(version: string): void {
  readyVersion = version
  broadcast('app-update:ready', version)
}

export function isTransientNetworkError(error: unknown): boolean {
  return error instanceof Error && TRANSIENT_NET_ERROR.test(error.message)
}

async function checkFeed(from: UpdateSource): Promise<AppUpdateCheckResult> {
  try {
    const notice = await findUpdate(from)
    if (!notice) return { status: 'up-to-date' }
    void download(from, notice)
    return { status: 'downloading', version: notice.version }
  } catch (error) {
    reportUpdaterError(error)
    return { status: 'error' }
  }
}

async function download(from: UpdateSource, notice: UpdateNotice): Promise<void> {
  if (downloadInFlight !== null) return
  downloadInFlight = notice.version
  try {
    await installUpdate(from, notice)
    announce(notice.version)
  } catch (error) {
    reportUpdaterError(error)
  } finally {
    downloadInFlight = null
  }
}

/** A restart starts the newest version by itself. Images that are still being made would be lost with it. */
async function installAppUpdate(): Promise<void> {
  if (countActiveGenerations() > 0) return
  if (isPackaged()) await quit({ next: newestProgram() })
  else console.log('[app-update] restart requested (dev: nothing to install)')
}

function reportUpdaterError(error: unknown): void {
  if (isTransientNetworkError(error)) console.warn('[auto-update]', (error as Error).message)
  else captureHandled(error, 'auto-update')
}

/** Null for a build that was packaged without a feed, or that runs outside an installed package. */
function updateSource(): UpdateSource | null {
  const feed = packageSetting('LUNET_UPDATE_FEED')
  const publicKey = packageSetting('LUNET_UPDATE_PUBLIC_KEY')
  const home = installedPackage()
  return feed && publicKey && home ? { feed: feed.replace(/\/+$/, ''), publicKey, home } : null
}
