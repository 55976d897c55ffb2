import { asIs, nothing, request, type BinaryData } from './members.ts'

export const mediaMembers = {
  saveMediaFile: request<[fileName: string, data: BinaryData], unknown>(
    'media:save-file',
    (fileName, data) => [{ fileName, data }],
  ),
  saveReferenceFile: request<[originalFileName: string, data: BinaryData], unknown>(
    'media:save-reference',
    (originalFileName, data) => [{ originalFileName, data }],
  ),
  savePoseFile: request<[originalFileName: string, data: BinaryData, slot?: string], unknown>(
    'media:save-pose',
    (originalFileName, data, slot) => [{ originalFileName, data, slot }],
  ),
  saveLogoFile: request<[originalFileName: string, data: BinaryData], unknown>(
    'media:save-logo',
    (originalFileName, data) => [{ originalFileName, data }],
  ),
  saveLogoVariantFile: request<[originalFileName: string, data: BinaryData], unknown>(
    'media:save-logo-variant',
    (originalFileName, data) => [{ originalFileName, data }],
  ),
  flattenSvg: request<[svg: string], unknown>('media:flatten-svg', (svg) => [{ svg }]),
  recolorSvg: request<[request: unknown], unknown>('media:recolor-svg', asIs),
  listMediaFiles: request<[request?: unknown], unknown>('media:list-files', asIs),
  tagMediaFiles: request<[fileNames: string[]], unknown>('media:tag-files', asIs),
  rebuildThumbnailCache: request<[], unknown>('media:rebuild-thumbnail-cache', nothing),
  getAppCacheInfo: request<[], unknown>('media:get-app-cache-info', nothing),
  deleteMediaFile: request<[fileName: string], unknown>('media:delete-file', asIs),
  readMediaFileBytes: request<[fileName: string], unknown>('media:read-bytes', asIs),
  mediaFileExists: request<[fileName: string], unknown>('media:file-exists', asIs),
  mediaFileSizes: request<[fileNames: string[]], unknown>('media:file-sizes', asIs),
  mediaImageInfo: request<[fileName: string], unknown>('media:image-info', asIs),
  openMediaFolder: request<[], unknown>('media:open-folder', nothing),
  openPreviousMediaFolder: request<[], unknown>('media:open-previous-folder', nothing),
  getMediaFolderInfo: request<[], unknown>('media:get-folder-info', nothing),
  pickAndChangeMediaFolder: request<[], unknown>('media:pick-and-change-folder', nothing),
  setMediaFavorite: request<[fileName: string, value: boolean], unknown>(
    'media:set-favorite',
    (fileName, value) => [{ fileName, value }],
  ),
  isMediaFavorite: request<[fileName: string], unknown>('media:is-favorite', asIs),
  exportMediaFile: request<[request: unknown], unknown>('media:export-file', asIs),
  exportImageBuffer: request<[request: unknown], unknown>('media:export-buffer', asIs),
  exportImagesZip: request<[request: unknown], unknown>('media:export-zip', asIs),
  showMediaFileInFolder: request<[fileName: string], unknown>('media:show-file-in-folder', asIs),
  copyMediaImage: request<[fileName: string], unknown>('media:copy-image', asIs),
}
