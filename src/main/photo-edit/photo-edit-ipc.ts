/*
 * Connects the photo edit calls of the bridge to the functions that do the work. Calls that yield
 * a single edit go through `answerHistory`, which wraps the resulting history in an answer.
 * Deleting has its own failure message and answers with the remaining list, while the two listing
 * calls build their answers directly.
 */
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { type PhotoEditHistoryAnswer, photoEditMembers } from '#bridge/photo-edit.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import type { PhotoEditHistory } from '#shared/photo-edit/photo-edit-history.ts'
import { getEdit, openEdit, recentEdits, startEdit, validId } from './edit-requests.ts'
import { photoEditModels } from './photo-edit-generation.ts'
import { deletePhotoEditHistory } from './photo-edit-store.ts'
import { addShader, startTool } from './photo-edit-tools.ts'

export function registerPhotoEditIpc(handle: Handle): void {
  registerHandlers(handle, photoEditMembers, {
    openPhotoEdit: (fileName) => answerHistory(() => openEdit(fileName)),
    getPhotoEdit: (editId) => answerHistory(() => getEdit(editId)),
    startPhotoEdit: (request) => answerHistory(() => startEdit(request)),
    runPhotoEditTool: (request) => answerHistory(() => startTool(request)),
    addPhotoEditShader: (request) => answerHistory(() => addShader(request)),
    listPhotoEditModels: () => ({ ok: true, models: photoEditModels() }),
    listPhotoEdits: async () => ({ ok: true, edits: await recentEdits() }),
    deletePhotoEdit: (editId) =>
      tryAnswer('Could not delete the edit.', async () => {
        // `validId` runs inside the callback, so an id that it throws on rejects there like a
        // failed deletion. The list is read only after the deletion has finished.
        await deletePhotoEditHistory(validId(editId))
        return { edits: await recentEdits() }
      }),
  })
}

function answerHistory(
  work: () => PhotoEditHistory | Promise<PhotoEditHistory>,
): Promise<PhotoEditHistoryAnswer> {
  // The async callback turns a synchronous throw from `work` into a rejection too, so both kinds
  // of work fail the same way.
  return tryAnswer('Could not edit the photo.', async () => ({ history: await work() }))
}
