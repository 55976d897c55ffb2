import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { statement } from '#main/core/database/database.ts'
import { SESSION_STARTED_AT } from '#main/generation/generation-records.ts'
import { deleteFromLibrary } from '#main/media/library-deletion.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { PICTURE_KINDS } from '#shared/media/picture-kinds.ts'

/**
 * An effect in a chain makes a picture for the steps behind it, and the chain deletes it at its end. Those of a chain
 * that was cut short go with the next start, unless a node still shows them.
 */
export async function clearStepPictures(): Promise<void> {
  const folder = getMediaDirectory()
  const names = await readdir(folder).catch(() => [])
  for (const name of names.filter((each) => each.startsWith(PICTURE_KINDS.effectStep.prefix))) {
    const { mtimeMs } = await stat(join(folder, name)).catch(() => ({ mtimeMs: Infinity }))
    if (mtimeMs < SESSION_STARTED_AT && !isOnCanvas(name)) await deleteFromLibrary(name)
  }
}

function isOnCanvas(fileName: string): boolean {
  return (
    statement('SELECT 1 FROM orchestrations WHERE instr(nodes, ?) > 0 LIMIT 1').get(fileName) !== undefined
  )
}
