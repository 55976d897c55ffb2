import type { IpcFailure } from '#bridge/ipc-result.ts'
import { failure } from '#shared/failures.ts'
import { isFiniteNumber, isRecord, parseJsonOrNull } from '#shared/records.ts'
import { MANIFEST_ENTRY, type PackEntries } from './pack-archive.ts'
import type { PackKind } from './pack-dialogs.ts'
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
  { format, kind }: { format: string; kind: PackKind },
): Record<string, unknown> {
  const bytes = entries.get(MANIFEST_ENTRY)
  if (!bytes) throw failure(`errors.pack.noManifest.${kind}`)
  const manifest = parseJsonOrNull(Buffer.from(bytes).toString())
  if (manifest === null) throw failure('errors.pack.manifest')
  if (!isRecord(manifest) || manifest['format'] !== format) throw failure(`errors.pack.not.${kind}`)
  return manifest
}

/** For packs whose first version is still the newest. */
export function requireFirstVersion({ version }: Record<string, unknown>): void {
  if (!isFiniteNumber(version) || version > 1) {
    throw failure('errors.pack.newer')
  }
}

/** Every file that the record names must have come with it. */
export function requirePackFiles(names: readonly string[], files: PackFiles): void {
  const absent = names.filter((name) => !files.has(name))
  if (absent.length > 0) throw failure('errors.pack.incomplete', { names: absent.join(', ') })
}
