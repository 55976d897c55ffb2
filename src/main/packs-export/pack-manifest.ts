import type { IpcFailure } from '#bridge/ipc-result.ts'
import { isFiniteNumber, isRecord, parseJsonOrNull } from '#shared/records.ts'
import { MANIFEST_ENTRY, type PackEntries } from './pack-archive.ts'
import type { PackFileEntry, PackFiles } from './pack-media.ts'

/** What every pack says about itself. Its payload stands between these and `files`, under the name of its kind. */
export interface PackManifest {
  /** Names the kind of pack. */
  format: string
  version: number
  /** Of the studio that wrote the pack. */
  appVersion: string
  exportedAt: number
  files: PackFileEntry[]
}

export type PackBuildResult<More extends object = object> =
  | ({
      ok: true
      data: Uint8Array
      /** As suggested to the user. */
      fileName: string
      /** Media files that the record names but that are gone or damaged. */
      missingFiles: string[]
    } & More)
  | IpcFailure

export type PackImportResult<Imported extends object> =
  | ({
      ok: true
      /** The media files that came with the pack and were not here yet. */
      writtenFiles: string[]
    } & Imported)
  | IpcFailure

/** The manifest as it came, apart from its format. `kind` is how the user calls such a pack. */
export function readPackManifest(
  entries: PackEntries,
  { format, kind }: { format: string; kind: string },
): Record<string, unknown> {
  const bytes = entries.get(MANIFEST_ENTRY)
  if (!bytes) throw new Error(`Not a ${kind} pack (no ${MANIFEST_ENTRY}).`)
  const manifest = parseJsonOrNull(Buffer.from(bytes).toString())
  if (manifest === null) throw new Error('The pack manifest is corrupted.')
  if (!isRecord(manifest) || manifest['format'] !== format) throw new Error(`Not a ${kind} pack.`)
  return manifest
}

/** For packs whose first version is still the newest. */
export function requireFirstVersion({ version }: Record<string, unknown>): void {
  if (!isFiniteNumber(version) || version > 1) {
    throw new Error('This pack was made by a newer version of the app.')
  }
}

/** Every file that the record names must have come with it. */
export function requirePackFiles(names: readonly string[], files: PackFiles): void {
  const absent = names.filter((name) => !files.has(name))
  if (absent.length > 0) throw new Error(`The pack is incomplete, missing ${absent.join(', ')}.`)
}
