/*
 * Wraps the bridge's media calls for components and turns their answers into notices. Uploads pass
 * a size check before their bytes are read, and refused files are gathered in module state for one
 * common notice. Exports all end in `notifyExport`, and the other methods with `WithToast` in
 * their name report a failed answer through `notifyFailure`. The plain calls at the end hand the
 * bridge's answer on without a notice, so their callers have to deal with failures.
 */
import type {
  ExportBufferRequest,
  ExportFileRequest,
  ExportZipRequest,
  MediaListPayload,
} from '#bridge/media.ts'
import type { IpcFailure, IpcResult } from '#bridge/ipc-result.ts'
import { MAX_UPLOAD_BYTES } from '#shared/generation/generation-rules.ts'
import { useToast } from '@nuxt/ui/composables'
import { failureText } from '#interface/base/failure-text.ts'
import { bridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import { mediaPreviewUrl, mediaThumbUrl } from './media-urls.ts'
import { savedFileExists, savePoseUpload } from './saved-files.ts'
import type { ExportOptions } from './use-export-options.ts'

/** Files refused within this time share one notice. */
const REFUSAL_NOTICE_DELAY_MS = 300

type Toast = ReturnType<typeof useToast>

/**
 * Shared by all callers, so that files refused through different components still end up in one
 * notice.
 */
let refusedNames: string[] = []
let refusalTimer: ReturnType<typeof setTimeout> | undefined

/** The interface's one way to the media library. Call it while a component is set up. */
export function useMediaFiles() {
  // Taken during setup and kept, because the notices are raised later, after awaits and from a
  // timer.
  const toast = useToast()

  /** `save` receives the bytes of a file that isn't too large. */
  async function upload<Answer>(
    file: File,
    save: (name: string, data: ArrayBuffer) => Promise<Answer>,
  ): Promise<Answer | IpcFailure> {
    // Checked before `arrayBuffer`, so a file that is too large is never read into memory. One of
    // exactly the limit passes.
    if (file.size > MAX_UPLOAD_BYTES) return refuse(file.name, toast)
    return save(file.name, await file.arrayBuffer())
  }

  function notifyFailure(title: string, { error = '' }: { error?: string }): void {
    toast.add({ title, description: failureText(error), icon: 'i-ph-warning-circle', color: 'error' })
  }

  /** A save dialog that the user closed isn't worth a word. */
  function notifyExport(answer: IpcResult): boolean {
    // Three outcomes: success and failure each raise a notice, a canceled dialog raises none.
    // Cancelling is recognized by the exact text of the error, so that text must stay the same on
    // both sides of the bridge.
    if (answer.ok) {
      toast.add({ title: translate('errors.imageExported'), icon: 'i-ph-check-circle', color: 'success' })
    } else if (answer.error !== 'Canceled.') {
      notifyFailure(translate('errors.exportFailed'), answer)
    }
    // False stands for a canceled export as well as for a failed one.
    return answer.ok
  }

  return {
    mediaPreviewUrl,
    mediaThumbUrl,

    // These four differ only in the bridge call that receives the bytes; a refused file gets the
    // same kind of failure answer as any other.
    saveUploadedFile: (file: File) => upload(file, bridge.saveMediaFile),
    saveReferenceUpload: (file: File) => upload(file, bridge.saveReferenceFile),
    saveLogoUpload: (file: File) => upload(file, bridge.saveLogoFile),
    saveLogoVariant: (file: File) => upload(file, bridge.saveLogoVariantFile),
    savePoseUpload,

    listSavedFiles: (payload: MediaListPayload) => bridge.listMediaFiles(payload),
    tagSavedFiles: (fileNames: string[]) => bridge.tagMediaFiles(fileNames),
    deleteSavedFile: (fileName: string) => bridge.deleteMediaFile(fileName),
    savedFileExists,
    /** Those that are still there; all of them when that can't be told. */
    savedFilesAmong: async (fileNames: readonly string[]): Promise<Set<string>> => {
      // The names with a size in the answer count as present. If the call rejects, every name is
      // returned, so that a failed request doesn't make all files look deleted.
      const answer = await bridge.mediaFileSizes([...fileNames]).catch(() => null)
      return new Set(answer ? Object.keys(answer.sizes) : fileNames)
    },
    /** The flag as it is stored now, or null when that failed. */
    async setSavedFileFavorite(fileName: string, value: boolean): Promise<boolean | null> {
      // Callers have to compare with null, since false is also a valid answer: the file is no
      // longer a favorite.
      const answer = await bridge.setMediaFavorite(fileName, value)
      if (answer.ok) return answer.isFavorite
      notifyFailure(translate('errors.favoriteUpdateFailed'), answer)
      return null
    },

    async exportMediaWithToast(
      fileName: string,
      suggestedName = fileName,
      options?: Partial<ExportOptions>,
    ): Promise<void> {
      // Options that are left out add no fields to the request. Those given are spread last.
      const request: ExportFileRequest = { fileName, suggestedName, ...options }
      notifyExport(await bridge.exportMediaFile(request))
    },
    async exportImageBufferWithToast(
      data: ArrayBuffer | Uint8Array,
      suggestedName: string,
      options?: Partial<ExportOptions> & Pick<ExportBufferRequest, 'telemetryKind'>,
    ): Promise<boolean> {
      const request: ExportBufferRequest = { data, suggestedName, ...options }
      // Unlike `exportMediaWithToast`, this tells the caller whether the image was really
      // exported.
      return notifyExport(await bridge.exportImageBuffer(request))
    },
    async exportImagesZipWithToast(
      files: ExportZipRequest['files'],
      suggestedName: string,
      options?: Partial<ExportOptions>,
    ): Promise<boolean> {
      return notifyExport(await bridge.exportImagesZip({ files, suggestedName, ...options }))
    },

    async showSavedFileInFolderWithToast(fileName: string): Promise<void> {
      const answer = await bridge.showMediaFileInFolder(fileName)
      if (!answer.ok) notifyFailure(translate('imageDetail.openInFolderFailed'), answer)
    },
    async copyImageWithToast(fileName: string): Promise<void> {
      const answer = await bridge.copyMediaImage(fileName)
      if (answer.ok) toast.add({ title: translate('common.copied'), icon: 'i-ph-check-circle' })
      else notifyFailure(translate('imageDetail.copyFailed'), answer)
    },

    async openMediaFolderWithToast(): Promise<void> {
      const answer = await bridge.openMediaFolder()
      if (!answer.ok) notifyFailure(translate('library.openFolderFailed'), answer)
    },
    async openPreviousMediaFolderWithToast(): Promise<void> {
      const answer = await bridge.openPreviousMediaFolder()
      if (!answer.ok) notifyFailure(translate('library.openFolderFailed'), answer)
    },
    getMediaFolderInfo: () => bridge.getMediaFolderInfo(),
    pickAndChangeMediaFolder: () => bridge.pickAndChangeMediaFolder(),
    rebuildThumbnailCache: () => bridge.rebuildThumbnailCache(),
    getAppCacheInfo: () => bridge.getAppCacheInfo(),
  }
}

/**
 * Answers with the failure at once, while the notice waits until no file has been refused for 300
 * ms. Files refused at 0, 100 and 250 ms appear together in one notice at 550 ms.
 */
function refuse(fileName: string, toast: Toast): IpcFailure {
  refusedNames.push(fileName)
  // Each refusal starts the wait anew; without this, every file would get a timer of its own.
  clearTimeout(refusalTimer)
  refusalTimer = setTimeout(() => {
    const names = refusedNames.join(', ')
    // Emptied before the notice goes out, so that the next batch doesn't repeat these names.
    refusedNames = []
    toast.add({
      title: translate('upload.tooLargeTitle'),
      description: translate('upload.tooLargeBody', { names, max: MAX_UPLOAD_BYTES / 1_000_000 }),
      icon: 'i-ph-warning-circle',
      color: 'error',
    })
  }, REFUSAL_NOTICE_DELAY_MS)
  return { ok: false, error: translate('upload.tooLargeTitle') }
}
