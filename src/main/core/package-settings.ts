import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { isRecord, parseJsonOrNull, trimmedText } from '#shared/records.ts'

/**
 * Addresses and keys that belong to a published build, not to the source. `npm run package` writes them into
 * the package from the environment; a build without them simply lacks what needs them.
 */
export const PACKAGE_SETTINGS = [
  'VELLUMTIDE_ADMIN_API_ORIGIN',
  'VELLUMTIDE_HEARTBEAT_SECRET',
  'GOOGLE_FONTS_API_KEY',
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

/** A pinned revision of a neural network on the model hub, with the digest of its file. */
export interface LocalModelSource {
  url: string
  sha256: string
}

/**
 * `LUNET_LOCAL_MODELS` is one JSON table: an entry `{"url": "…", "sha256": "…"}` for each of the keys `lite`,
 * `matting` and `upscale`. Without a complete entry the model counts as not configured.
 */
export function localModelSource(key: string): LocalModelSource | null {
  const table = parseJsonOrNull(packageSetting('LUNET_LOCAL_MODELS'))
  const entry = isRecord(table) ? table[key] : null
  if (!isRecord(entry)) return null
  const { url, sha256 } = entry
  if (typeof url !== 'string' || !URL.canParse(url)) return null
  if (typeof sha256 !== 'string' || !/^[0-9a-f]{64}$/i.test(sha256)) return null
  return { url, sha256: sha256.toLowerCase() }
}
