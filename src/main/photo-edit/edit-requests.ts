/*
 * Opens the edit history of a photo and adds versions to it. Whatever arrives is checked or
 * normalised before the store sees it, and anything unusable throws. A new version is reserved
 * first and generated afterwards without being waited for, so callers get the history while the
 * picture is still being made. The checks on ids and on the version to go on from are exported as
 * well.
 */
import type { PhotoEditRequest, PhotoEditVersionRequest } from '#bridge/photo-edit.ts'
import { earlierPicturesFinished } from '#main/generation/paid-pictures/take-up.ts'
import { mediaFileExists } from '#main/media/media-folder.ts'
import { failure, isFailure } from '#shared/failures.ts'
import type { PhotoEditHistory, PhotoEditSummary } from '#shared/photo-edit/photo-edit-history.ts'
import {
  normalizePhotoEditFrame,
  normalizePhotoEditRegions,
  photoEditImageCount,
  photoEditModelAllowed,
  type PhotoEditRegion,
} from '#shared/photo-edit/photo-edit.ts'
import { referenceLimit } from '#shared/maker/admin-models.ts'
import { isRecord, textOrEmpty } from '#shared/records.ts'
import { editedPhoto, generatePhotoEditVersion, photoEditModels } from './photo-edit-generation.ts'
import { checkPhotoEditBase, photoEditMediaPath } from './photo-edit-media.ts'
import {
  getPhotoEditHistory,
  isUsable,
  listPhotoEditSummaries,
  openPhotoEditHistory,
  reservePhotoEditVersion,
} from './photo-edit-store.ts'

export const RECENT_EDITS_LIMIT = 24
const MODEL_ID_LENGTH = 200

export async function openEdit(fileName: unknown): Promise<PhotoEditHistory> {
  if (typeof fileName !== 'string') throw failure('errors.photo.library')
  await checkPhotoEditBase(fileName)
  const history = openPhotoEditHistory(fileName)
  // Only an interruption of the newest version is worth waiting for; any other history goes back
  // at once.
  if (!isFailure(history.versions.at(-1)?.error, 'errors.photo.interrupted')) return history
  // What the start is still bringing back is paid for: it would be ordered once more.
  await earlierPicturesFinished(editedPhoto)
  // Read again, because `history` dates from before the wait.
  return getEdit(history.id)
}

export function getEdit(editId: unknown): PhotoEditHistory {
  const history = getPhotoEditHistory(validId(editId))
  if (!history) throw failure('errors.photo.history')
  return history
}

/** Starts an edit with an image model. */
export async function startEdit(sent: unknown): Promise<PhotoEditHistory> {
  const { regions, frame, modelId, ...request } = normalizeRequest(sent)
  // The model must be among those offered at this moment; an id alone is not enough.
  const model = photoEditModels().find(({ id }) => id === modelId)
  if (!model) throw failure('errors.photo.model')
  const imageCount = photoEditImageCount(regions)
  if (!photoEditModelAllowed(model, imageCount)) {
    throw failure('errors.photo.references', {
      count: imageCount,
      max: referenceLimit(model.supportedParameters),
    })
  }
  // Before the reservation, so that an unusable base leaves no reserved version behind.
  const parentFileName = await baseVersion(request)
  const { fresh, version } = reservePhotoEditVersion({ ...request, regions, frame, modelId })
  // A reservation that is not fresh starts no second generation. The promise is deliberately not
  // awaited, so its outcome cannot reach this caller.
  if (fresh) void generatePhotoEditVersion(version, parentFileName, model)
  return getEdit(request.editId)
}

function normalizeRequest(sent: unknown): PhotoEditRequest & { regions: PhotoEditRegion[] } {
  if (!isRecord(sent)) throw new Error('Invalid edit request.')
  // Comes first because the regions are normalised against this frame.
  const frame = normalizePhotoEditFrame(sent['frame'])
  const request = versionRequest(sent)
  const regions = normalizePhotoEditRegions(sent['regions'], frame)
  return { ...request, regions, frame, modelId: textOrEmpty(sent['modelId']).slice(0, MODEL_ID_LENGTH) }
}

/** What every request for a new version has in common. */
export function versionRequest(sent: unknown): PhotoEditVersionRequest {
  if (!isRecord(sent)) throw new Error('Invalid edit request.')
  return {
    editId: validId(sent['editId']),
    parentVersionId: validId(sent['parentVersionId']),
    requestId: validId(sent['requestId']),
  }
}

export function validId(value: unknown): string {
  // One to 100 letters, digits or hyphens: `a1-b2` passes, while an empty text, a dot or a slash
  // throws.
  if (typeof value !== 'string' || !/^[a-z0-9-]{1,100}$/i.test(value)) throw new Error('Invalid edit id.')
  return value
}

/** The file of the version to go on from. */
export async function baseVersion({
  editId,
  parentVersionId,
}: Pick<PhotoEditVersionRequest, 'editId' | 'parentVersionId'>): Promise<string> {
  const parent = getEdit(editId).versions.find(({ id }) => id === parentVersionId)
  // Three ways to fail with the same message: the parent is not in this edit, is not usable, or
  // has no file.
  if (!parent || !isUsable(parent) || !parent.fileName) throw failure('errors.photo.base')
  // Called for its check alone: if it rejects, no file name is returned.
  await photoEditMediaPath(parent.fileName)
  return parent.fileName
}

/** Those whose newest picture is still in the library. */
export async function recentEdits(): Promise<PhotoEditSummary[]> {
  const edits = listPhotoEditSummaries(RECENT_EDITS_LIMIT)
  // Promise.all keeps the order, so each answer belongs to the edit at the same index. Missing
  // pictures are not replaced by older edits, so the list can be shorter than the limit.
  const present = await Promise.all(edits.map(({ latestFileName }) => mediaFileExists(latestFileName)))
  return edits.filter((_, index) => present[index])
}
