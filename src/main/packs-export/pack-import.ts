import { createSlots } from '#main/core/call-slots.ts'
import { inTransaction } from '#main/core/database/database.ts'
import { requireMediaDrive } from '#main/media/media-drive.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { loadCustomFormats } from '#main/social/social-formats.ts'
import {
  forgetArrivingFiles,
  noteArrivingFiles,
  readArrivingFiles,
  removeNotedFiles,
} from './arriving-files.ts'
import type { PackImportResult } from './pack-manifest.ts'
import { cleanupPackMedia, type PackFiles, planPackMedia, writePackMedia } from './pack-media.ts'
import { packFailure } from './unfit-post.ts'

/**
 * Packs arrive one after the other: two at once would want the same names, and the one that fails would take away
 * files that the other has found in place.
 */
const imports = createSlots(1)

/** The name in the media folder of a file of the pack. Names without a new one are lost. */
export type Rename = (name: string) => string | undefined

interface PackImport<Arriving, Imported> {
  /** Checks the whole pack before anything of it is used. `names` are the files that are needed. */
  read: () => Promise<Arriving & { files: PackFiles; names: readonly string[] }>
  /** Part of one transaction. */
  insert: (arriving: Arriving, newName: Rename) => Imported
  fallbackError: string
  /** How the names of files begin, when theirs are taken here. */
  prefixes?: readonly string[]
}

/** All of a pack or nothing: neither a record nor a single file stays when something fails. */
export function importPack<Arriving, Imported extends object>({
  read,
  insert,
  fallbackError,
  prefixes,
}: PackImport<Arriving, Imported>): Promise<PackImportResult<Imported>> {
  return imports.run(async () => {
    const writtenFiles: string[] = []
    let isNoted = false
    try {
      const arriving = await read()
      // Without their drive, files that are here already would look new, and be taken away again with the import.
      await requireMediaDrive(getMediaDirectory())
      await removeCutShortImport()
      const plan = await planPackMedia(
        arriving.names,
        arriving.files,
        prefixes && { prefixes, extension: '.jpg' },
      )
      noteArrivingFiles(plan)
      isNoted = true
      await writePackMedia(plan, writtenFiles)
      const imported = inTransaction(() => {
        forgetArrivingFiles()
        return insert(arriving, (name) => plan.remap.get(name))
      })
      return { ok: true, ...imported, writtenFiles }
    } catch (error) {
      // Formats that came with posts are gone from the database again.
      loadCustomFormats()
      await cleanupPackMedia(writtenFiles)
      // What is noted may still be that of an earlier import.
      if (isNoted) forgetArrivingFiles()
      return packFailure(error, fallbackError)
    }
  })
}

/** For the start: takes away the files of an import that a crash has cut short. */
export function clearCutShortImport(): Promise<void> {
  return imports.run(removeCutShortImport)
}

async function removeCutShortImport(): Promise<void> {
  const noted = readArrivingFiles()
  if (noted.length === 0) return
  // They may lie on a disk that isn't there today.
  await requireMediaDrive(getMediaDirectory())
  await removeNotedFiles(noted)
  forgetArrivingFiles()
}
