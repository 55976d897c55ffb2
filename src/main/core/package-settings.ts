import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { trimmedText } from '#shared/records.ts'

/**
 * Addresses and keys that belong to a published build, not to the source. `npm run package` writes them into
 * the package from the environment; a build without them simply lacks what needs them.
 */
export const PACKAGE_SETTINGS = [
  'VELLUMTIDE_ADMIN_API_ORIGIN',
  'VELLUMTIDE_HEARTBEAT_SECRET',
  'GOOGLE_FONTS_API_KEY',
  'LUNET_GOOGLE_CLIENT_ID',
  'LUNET_GOOGLE_CLIENT_SECRET',
  'LUNET_CRASH_REPORT_DSN',
  'LUNET_UPDATE_FEED',
  'LUNET_UPDATE_PUBLIC_KEY',
  'LUNET_LOCAL_MODELS',
] as const

export type PackageSetting = (typeof PACKAGE_SETTINGS)[number]

/** Written beside the main process's bundle. */
export const PACKAGE_SETTINGS_FILE = 'package-settings.json'

let packed: Partial<Record<string, unknown>> | null = null

/** The environment first, then what was written in when the application was packaged. */
export function packageSetting(name: PackageSetting): string | null {
  packed ??= readPackedSettings()
  return trimmedText(process.env[name]) ?? trimmedText(packed[name])
}

function readPackedSettings(): Partial<Record<string, unknown>> {
  try {
    return JSON.parse(readFileSync(join(import.meta.dirname, PACKAGE_SETTINGS_FILE), 'utf8'))
  } catch {
    // A build from the sources has no such file.
    return {}
  }
}
