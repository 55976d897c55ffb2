import { readFile } from 'node:fs/promises'
import { createSlots } from '#main/core/call-slots.ts'
import { statement } from '#main/core/database/database.ts'
import { type FirstCopy, firstCopyFolder, listFirstCopies, spareCopyFolder } from './first-copies.ts'
import { finishPaidPicture, type PictureUse } from './paid-picture.ts'

/** Each holds its whole picture in memory. */
const slots = createSlots(4)

/** The pictures that earlier runs had paid for, by the name of their use. */
const takenUp: { use: string; finished: Promise<void> }[] = []
let start: Promise<void> | null = null

/**
 * Finishes what earlier runs had paid for. Resolves once it is known what there is, and the records are in progress
 * again: a picture that needs its background removed can take minutes.
 */
export function takeUpPaidPictures(): Promise<void> {
  if (!start) {
    start = takeUpFolder(firstCopyFolder())
    // Nobody waits for this one: the media folder may lie on a slow drive.
    void start.then(() => takeUpFolder(spareCopyFolder()))
  }
  return start
}

/** For whoever would buy them again: resolves when the earlier pictures of a use are where they belong. */
export async function earlierPicturesFinished({ name }: Pick<PictureUse<never>, 'name'>): Promise<void> {
  await start
  await Promise.all(takenUp.filter(({ use }) => use === name).map(({ finished }) => finished))
}

async function takeUpFolder(folder: string): Promise<void> {
  for (const copy of await listFirstCopies(folder)) {
    reopenRecord(copy.recordId)
    takenUp.push({ use: copy.note.use, finished: slots.run(() => takeUp(copy)) })
  }
}

function reopenRecord(id: string): void {
  try {
    statement(
      "UPDATE generated_images SET status = 'processing', updated_at = ? WHERE id = ? AND status = 'unsettled'",
    ).run(Date.now(), id)
  } catch (error) {
    // It is completed in the end all the same.
    console.error('[paid-images]', id, error)
  }
}

async function takeUp(copy: FirstCopy): Promise<void> {
  const { recordId, note, path } = copy
  try {
    const { fileName } = await finishPaidPicture({
      recordId,
      note,
      copy,
      data: await readFile(path),
      again: true,
    })
    console.log(`[paid-images] finished ${fileName} of an earlier run`)
  } catch (error) {
    console.error('[paid-images]', recordId, error)
  }
}
