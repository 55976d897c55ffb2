/*
 * Connects the media requests of the interface to the code that saves, lists, tags, deletes,
 * exports and opens library files. Arguments arrive unchecked: withFileName answers a bad name
 * with a failure, while requireFileName throws and relies on the tryAnswer or passAnswer around
 * it. Several saves start a thumbnail once they succeed, without holding up the answer. No state
 * is kept here between requests.
 */
import { basename } from 'node:path'
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import type { IpcFailure, IpcResult } from '#bridge/ipc-result.ts'
import { mediaMembers } from '#bridge/media.ts'
import { showInFolder } from '#desktop/shell.ts'
import { passAnswer, tryAnswer } from '#main/core/channel-errors.ts'
import { markGenerationFileDeletedByFileName } from '#main/generation/generation-board.ts'
import { trackGeneratedImageUse, type ImageUse } from '#main/generation/image-use.ts'
import { flattenSvgToJpgInMedia, saveLogoVariantFile, saveUserLogoUpload } from '#main/media/brand-logos.ts'
import { copyImageFileToClipboard } from '#main/media/copy-image.ts'
import { isFavorite, setFavorite } from '#main/media/favorites.ts'
import { deleteFromLibrary } from '#main/media/library-deletion.ts'
import { recolorLogoFile } from '#main/media/logo-recolouring.ts'
import {
  mediaFileSizes,
  mediaImageInfo,
  readMediaFileBytes,
  requireMediaFile,
} from '#main/media/media-files.ts'
import { mediaFileExists } from '#main/media/media-folder.ts'
import { getImageTransformCacheInfo, prepareLibraryThumbnail } from '#main/media/thumbnail-cache.ts'
import { startThumbnailCacheRebuild } from '#main/media/thumbnail-rebuild.ts'
import { saveMediaFile, savePoseUpload, saveReferenceUpload } from '#main/media/uploads.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { MEDIA_TAG_CHUNK_MAX } from '#shared/media/media-tags.ts'
import { isRecord, trimmedText } from '#shared/records.ts'
import { exportImageBuffer, exportImagesZip, exportMediaFile } from './export-requests.ts'
import { tagMediaFiles } from './library-tagging.ts'
import { listMediaFiles } from './media-listing.ts'

/**
 * Names per mediaFileSizes request; those beyond it are not looked up.
 */
const MAX_SIZE_REQUEST = 50

export function registerMediaIpc(handle: Handle): void {
  registerHandlers(handle, mediaMembers, {
    saveMediaFile: async (request) => {
      const { fileName, data } = isRecord(request) ? request : {}
      const saved = await saveMediaFile(fileName, data)
      // The thumbnail is asked for by file name, so the folder is cut from savedPath.
      if (saved.ok) void prepareLibraryThumbnail(basename(saved.savedPath))
      return saved
    },
    saveReferenceFile: (request) =>
      savingUpload(request, 'Failed to save reference.', ({ originalFileName, data }) =>
        saveReferenceUpload(originalFileName, data),
      ),
    savePoseFile: (request) =>
      savingUpload(request, 'Failed to save pose capture.', ({ originalFileName, data, slot }) =>
        savePoseUpload(originalFileName, data, slot),
      ),
    saveLogoFile: (request) =>
      savingUpload(request, 'Failed to save logo.', ({ originalFileName, data }) =>
        saveUserLogoUpload(originalFileName, data),
      ),
    // Does without savingUpload: no thumbnail is started here for a variant, and a blank name is
    // answered directly rather than thrown.
    saveLogoVariantFile: async (request) => {
      const { originalFileName, data } = isRecord(request) ? request : {}
      const name = trimmedText(originalFileName)
      return name
        ? saveLogoVariantFile(name, data)
        : { ok: false, error: failureSentence('errors.file.invalidName') }
    },
    flattenSvg: async (request) => {
      if (!isRecord(request)) return { ok: false, error: 'Invalid payload.' }
      const svg = request['svg']
      if (typeof svg !== 'string' || !svg.trim())
        return { ok: false, error: 'SVG must be a non-empty string.' }
      const saved = await flattenSvgToJpgInMedia(svg)
      if (saved.ok) void prepareLibraryThumbnail(saved.fileName)
      return saved
    },
    recolorSvg: (payload) => tryAnswer('Recolor failed.', () => recolorLogoFile(payload)),

    listMediaFiles: (payload) => {
      // No payload means the whole list on one page. An empty object already counts as a paged
      // request and gets page 1 with at most 200 files.
      if (payload === undefined || payload === null) return listMediaFiles()
      return isRecord(payload) ? listMediaFiles(payload) : { ok: false, error: 'Invalid payload.' }
    },
    tagMediaFiles: async (fileNames) => {
      // A list that is too long is refused whole, not cut. Entries that aren't strings are dropped
      // afterwards, so they still count towards the limit.
      if (!Array.isArray(fileNames) || fileNames.length > MEDIA_TAG_CHUNK_MAX) {
        return { ok: false, error: 'Invalid file list.' }
      }
      return tagMediaFiles(fileNames.filter((name) => typeof name === 'string'))
    },
    deleteMediaFile: withFileName(async (fileName) => {
      const deleted = await deleteFromLibrary(fileName)
      // Only after the deletion succeeded, or a file that is still there would be marked as
      // deleted.
      if (deleted.ok) markGenerationFileDeletedByFileName(fileName)
      return deleted
    }),
    readMediaFileBytes: withFileName(readMediaFileBytes),
    mediaFileExists: async (fileName) => ({ exists: await mediaFileExists(fileName) }),
    mediaFileSizes: async (fileNames) => {
      const names = Array.isArray(fileNames) ? fileNames.filter((name) => typeof name === 'string') : []
      // Blank names go before the cut and take up no place: of 60 names with 15 blank, the other
      // 45 are all looked up.
      return { sizes: await mediaFileSizes(names.filter((name) => name.trim()).slice(0, MAX_SIZE_REQUEST)) }
    },
    mediaImageInfo: withFileName(mediaImageInfo),
    setMediaFavorite: (request) =>
      tryAnswer('Failed to update favorite.', () => {
        const { fileName, value } = isRecord(request) ? request : {}
        // Both checks come before setFavorite, so a bad request changes nothing.
        const name = requireFileName(fileName)
        if (typeof value !== 'boolean') throw new Error('Invalid value.')
        return { isFavorite: setFavorite(name, value) }
      }),
    isMediaFavorite: (fileName) =>
      tryAnswer('Failed to read favorite.', () => ({ isFavorite: isFavorite(requireFileName(fileName)) })),

    rebuildThumbnailCache: () => tryAnswer('Failed to rebuild thumbnail cache.', startThumbnailCacheRebuild),
    getAppCacheInfo: getImageTransformCacheInfo,

    exportMediaFile,
    exportImageBuffer,
    exportImagesZip,
    showMediaFileInFolder: (fileName) =>
      tryAnswer('Could not show the file.', () => useMediaFile(fileName, 'reveal', showInFolder)),
    copyMediaImage: (fileName) =>
      tryAnswer('Could not copy the image.', () => useMediaFile(fileName, 'copy', copyImageFileToClipboard)),
  })
}

/**
 * Shared course of the reference, pose and logo uploads: check the name, save, then start the
 * thumbnail. A failure that `save` answers with is returned as it is and gets no thumbnail.
 */
function savingUpload<Answer extends IpcResult<{ fileName: string }>>(
  request: unknown,
  fallback: string,
  save: (upload: Record<string, unknown> & { originalFileName: string }) => Promise<Answer>,
): Promise<Answer | IpcFailure> {
  return passAnswer(fallback, async () => {
    const upload = isRecord(request) ? request : {}
    const originalFileName = requireFileName(upload['originalFileName']).trim()
    // The trimmed name must come last to replace the raw one. `data` and `slot` travel as sent and
    // are left for `save` to judge.
    const saved = await save({ ...upload, originalFileName })
    if (saved.ok) void prepareLibraryThumbnail(saved.fileName)
    return saved
  })
}

async function useMediaFile(
  fileName: unknown,
  kind: ImageUse,
  use: (path: string) => Promise<void>,
): Promise<void> {
  const name = requireFileName(fileName)
  await use(await requireMediaFile(name))
  // Counted last, so a throw in either step above leaves the use uncounted.
  trackGeneratedImageUse(name, kind)
}

/**
 * Wraps a handler that needs just a file name. A blank or non-string name never reaches `work`; a
 * good one is passed on untrimmed.
 */
function withFileName<Answer>(work: (fileName: string) => Promise<Answer>) {
  return async (fileName: unknown): Promise<Answer | IpcFailure> =>
    typeof fileName === 'string' && fileName.trim()
      ? work(fileName)
      : { ok: false, error: failureSentence('errors.file.invalidName') }
}

/**
 * The throwing counterpart of withFileName. It tests the trimmed name but returns the value as it
 * came; savingUpload trims for itself.
 */
function requireFileName(value: unknown): string {
  if (typeof value !== 'string' || !value.trim()) throw failure('errors.file.invalidName')
  return value
}
