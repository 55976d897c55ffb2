/*
 * Packs one ready style with its sheet and source pictures into a zip archive, and creates a style
 * from such an archive. Both directions get their file names from styleFileNames, which reduces
 * them to media keys, so the snapshot and the pack's files can be compared. The sheet is
 * indispensable, while source pictures may be missing at export. What arrives is checked just as
 * far as ArrivingStyle promises; its other fields are passed on to the style store unchecked.
 */
import {
  getStyle,
  getStyleSnapshot,
  insertStyleFromSnapshot,
  STYLE_NOT_FOUND,
  type StyleSnapshot,
} from '#main/styles/style-store.ts'
import { failure } from '#shared/failures.ts'
import { isRecord, textOrEmpty } from '#shared/records.ts'
import { slugify } from '#shared/slugify.ts'
import { isReadyStyle, type Style } from '#shared/styles/styles.ts'
import { type PackEntries, readPackArchive, zipPack } from './pack-archive.ts'
import { importPack } from './pack-import.ts'
import {
  type PackBuildResult,
  type PackImportResult,
  type PackManifest,
  readPackManifest,
  requireFirstVersion,
  requirePackFiles,
} from './pack-manifest.ts'
import {
  collectPackMedia,
  isSafeMediaName,
  mediaKey,
  validatePackFiles,
  validatePackMedia,
} from './pack-media.ts'
import { packFailure } from './unfit-post.ts'

const STYLE_PACK_FORMAT = 'corvane.style-pack'
/**
 * Handed to validatePackFiles as the limit when a style pack is read.
 */
const MAX_FILES = 12
const IMPORTED_SUFFIX = '(imported)'

export async function buildStylePack(id: string, appVersion: string): Promise<PackBuildResult> {
  try {
    const style = getStyle(id)
    const snapshot = getStyleSnapshot(id)
    // The style supplies the readiness, name and sheet, the snapshot what is written to the pack;
    // without either there is nothing to export.
    if (!style || !snapshot) throw new Error(STYLE_NOT_FOUND)
    if (!isReadyStyle(style)) throw failure('errors.pack.styleUnfinished')
    const { files, payload, missing } = await collectPackMedia(styleFileNames(snapshot))
    // `missing` holds media keys, so the stored name has to be converted before the lookup. A
    // style can't travel without its sheet, so this ends the export.
    if (missing.has(mediaKey(style.sheetFileName))) {
      throw failure('errors.pack.styleSheetGone')
    }
    // Drops sources that couldn't be collected, so the manifest names no file that the archive
    // lacks. With sources a and b and b missing, a alone is listed and b is reported in
    // missingFiles.
    const sourceFileNames = snapshot.sourceFileNames.filter((name) => !missing.has(mediaKey(name)))
    const manifest: PackManifest & { style: StyleSnapshot } = {
      format: STYLE_PACK_FORMAT,
      version: 1,
      appVersion,
      exportedAt: Date.now(),
      style: { ...snapshot, sourceFileNames },
      files,
    }
    return {
      ok: true,
      data: zipPack(manifest, payload),
      fileName: `${slugify(style.name, 'style')}-style.zip`,
      missingFiles: [...missing],
    }
  } catch (error) {
    return packFailure(error, 'Could not build the style pack.')
  }
}

export function importStylePack(archive: Buffer): Promise<PackImportResult<{ style: Style }>> {
  return importPack({
    // Everything is checked here, before the insert step: the manifest first, then the listed
    // files and their contents, and last whether each picture the style names is among them.
    read: async () => {
      const entries = await readPackArchive(archive)
      const { style: snapshot, files: listed } = readStyleManifest(entries)
      const files = validatePackFiles(listed, entries, MAX_FILES, true)
      await validatePackMedia(files)
      const names = styleFileNames(snapshot)
      requirePackFiles(names, files)
      return { snapshot, files, names }
    },
    // Replaces the pack's file names with those given on import. The flatMap leaves out a source
    // without a new name, so the list gets shorter and keeps no gap.
    insert: ({ snapshot }, newName) => ({
      style: insertStyleFromSnapshot(
        {
          ...snapshot,
          sheetFileName: newName(mediaKey(snapshot.sheetFileName)),
          sourceFileNames: (snapshot.sourceFileNames ?? []).flatMap((name) => newName(mediaKey(name)) ?? []),
        },
        IMPORTED_SUFFIX,
      ),
    }),
    fallbackError: 'Could not import the style pack.',
    prefixes: ['style', 'ref'],
  })
}

/** What is certain about a style that arrives; the rest of it may be anything. */
type ArrivingStyle = Record<string, unknown> & {
  name: string
  directive: string
  sheetFileName: string
  /**
   * Older habits of leaving this out are tolerated: undefined and null both count as no sources.
   */
  sourceFileNames?: string[] | null
}

/**
 * Vouches for the style but hands back `files` as unknown; the caller has to run validatePackFiles
 * on it.
 */
export function readStyleManifest(entries: PackEntries): { style: ArrivingStyle; files: unknown } {
  const manifest = readPackManifest(entries, { format: STYLE_PACK_FORMAT, kind: 'style' })
  requireFirstVersion(manifest)
  const { style, files } = manifest
  if (!validStyleSnapshot(style)) throw failure('errors.pack.noStyle')
  return { style, files }
}

/**
 * A type guard for the four fields that the import relies on. Name and directive need only be
 * strings, so empty ones pass, while one unfit source name rejects the whole style.
 */
export function validStyleSnapshot(value: unknown): value is ArrivingStyle {
  if (!isRecord(value)) return false
  const { name, directive, sheetFileName, sourceFileNames: sources } = value
  const isSafe = (file: unknown) => isSafeMediaName(textOrEmpty(file))
  return (
    typeof name === 'string' &&
    typeof directive === 'string' &&
    isSafe(sheetFileName) &&
    (sources === undefined || sources === null || (Array.isArray(sources) && sources.every(isSafe)))
  )
}

export function styleFileNames({
  sheetFileName,
  sourceFileNames,
}: {
  sheetFileName: string | null
  sourceFileNames?: string[] | null
}): string[] {
  // Duplicates are removed after the conversion to keys, so two names with the same key count as
  // one file. The filter then drops empty keys.
  return [...new Set([sheetFileName, ...(sourceFileNames ?? [])].map(mediaKey))].filter(Boolean)
}
