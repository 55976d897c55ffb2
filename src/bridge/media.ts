import type { MediaTagFilter, MediaTags } from '#shared/media/media-tags.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, nothing, request, type BinaryData } from './members.ts'

export interface MediaListPayload {
  page?: number
  pageSize?: number
  favoritesOnly?: boolean
  namePrefix?: string
  /** Leaves SVG files out. */
  rasterOnly?: boolean
  search?: string
  tagFilter?: Partial<MediaTagFilter>
  /** This brand's files come first. */
  prioritizeBrandId?: string | null
}

export interface MediaFileEntry {
  name: string
  size: number
  modifiedAt: number
  isFavorite: boolean
  /** The brands that use the file. */
  brandIds: string[]
  /** Absent until the file was tagged. */
  tags?: MediaTags
}

export interface MediaListPage {
  files: MediaFileEntry[]
  /** After all filters. */
  total: number
  page: number
  pageSize: number
  hasMore: boolean
  untaggedTotal: number
  /** The next files to tag. */
  untaggedNext: string[]
}

export type MediaListResult = IpcResult<MediaListPage>

export interface MediaFolderInfo {
  currentPath: string
  defaultPath: string
  isCustom: boolean
}

export type ChangedMediaFolder =
  | IpcResult<{ info: MediaFolderInfo; previousPath: string }>
  /** The user closed the folder picker. */
  | { ok: false; canceled: true; error?: undefined }

export type ExportFormat = 'jpg' | 'png' | 'webp'
export type ExportQuality = 75 | 85 | 100

interface ExportOptions {
  format?: ExportFormat
  quality?: ExportQuality
  /** Counted as this kind of export when the user allows usage statistics. */
  telemetryKind?: 'social'
}

export interface ExportFileRequest extends ExportOptions {
  fileName: string
  suggestedName?: string
}

export interface ExportBufferRequest extends ExportOptions {
  data: BinaryData
  suggestedName: string
  /** The library file that the bytes came from. */
  fileName?: string
}

export interface ExportZipRequest extends ExportOptions {
  files: { name: string; data: BinaryData; fileName?: string }[]
  suggestedName: string
}

export interface ExportedImage {
  width: number
  height: number
  size: number
}

/** A record that needs media files, by what people call it. A new one may have no name yet. */
export interface MediaUser {
  kind: 'brand' | 'style' | 'character' | 'post'
  name: string
  /** Those that were asked about. */
  fileNames: string[]
}

type SavedFile = IpcResult<{ fileName: string }>
type FavoriteState = IpcResult<{ isFavorite: boolean }>
type OpenedFolder = IpcResult<{ path: string }>

export const mediaMembers = {
  /** Answers the new file's full path. */
  saveMediaFile: request<[fileName: string, data: BinaryData], IpcResult<{ savedPath: string }>>(
    'media:save-file',
    (fileName, data) => [{ fileName, data }],
  ),
  saveReferenceFile: request<[originalFileName: string, data: BinaryData], SavedFile>(
    'media:save-reference',
    (originalFileName, data) => [{ originalFileName, data }],
  ),
  /** A pose saved again into the same slot replaces the earlier one. */
  savePoseFile: request<[originalFileName: string, data: BinaryData, slot?: string], SavedFile>(
    'media:save-pose',
    (originalFileName, data, slot) => [{ originalFileName, data, slot }],
  ),
  /** Answers a JPEG for the models and the SVG itself. */
  saveLogoFile: request<
    [originalFileName: string, data: BinaryData],
    IpcResult<{ fileName: string; logoSvgFileName: string }>
  >('media:save-logo', (originalFileName, data) => [{ originalFileName, data }]),
  saveLogoVariantFile: request<[originalFileName: string, data: BinaryData], SavedFile>(
    'media:save-logo-variant',
    (originalFileName, data) => [{ originalFileName, data }],
  ),
  flattenSvg: request<[svg: string], SavedFile>('media:flatten-svg', (svg) => [{ svg }]),
  recolorSvg: request<
    [request: { fileName: string; foreground: string; background: string }],
    IpcResult<{ fileName: string; foreground: string; background: string; mtimeMs: number }>
  >('media:recolor-svg', asIs),

  listMediaFiles: request<[payload?: MediaListPayload], MediaListResult>('media:list-files', asIs),
  tagMediaFiles: request<
    [fileNames: string[]],
    IpcResult<{ tagged: number; failed: number; refusal?: string }>
  >('media:tag-files', asIs),
  deleteMediaFile: request<[fileName: string], IpcResult>('media:delete-file', asIs),
  readMediaFileBytes: request<[fileName: string], IpcResult<{ data: Uint8Array; mimeType: string }>>(
    'media:read-bytes',
    asIs,
  ),
  mediaFileExists: request<[fileName: string], { exists: boolean }>('media:file-exists', asIs),
  /** Bytes by file name; missing files are left out. */
  mediaFileSizes: request<[fileNames: string[]], { sizes: Record<string, number> }>('media:file-sizes', asIs),
  /** An SVG has no pixel size. */
  mediaImageInfo: request<
    [fileName: string],
    IpcResult<{ width: number | null; height: number | null; size: number }>
  >('media:image-info', asIs),
  setMediaFavorite: request<[fileName: string, value: boolean], FavoriteState>(
    'media:set-favorite',
    (fileName, value) => [{ fileName, value }],
  ),
  isMediaFavorite: request<[fileName: string], FavoriteState>('media:is-favorite', asIs),

  rebuildThumbnailCache: request<[], IpcResult<{ started: boolean }>>(
    'media:rebuild-thumbnail-cache',
    nothing,
  ),
  getAppCacheInfo: request<[], IpcResult<{ bytes: number; fileCount: number }>>(
    'media:get-app-cache-info',
    nothing,
  ),

  exportMediaFile: request<
    [request: ExportFileRequest],
    IpcResult<{ exportedPath: string; image?: ExportedImage }>
  >('media:export-file', asIs),
  exportImageBuffer: request<
    [request: ExportBufferRequest],
    IpcResult<{ exportedPath: string; image: ExportedImage }>
  >('media:export-buffer', asIs),
  exportImagesZip: request<[request: ExportZipRequest], IpcResult<{ exportedPath: string }>>(
    'media:export-zip',
    asIs,
  ),
  showMediaFileInFolder: request<[fileName: string], IpcResult>('media:show-file-in-folder', asIs),
  copyMediaImage: request<[fileName: string], IpcResult>('media:copy-image', asIs),
}

export const mediaUsersMembers = {
  /** Who would miss one of the files: brands first, posts last. */
  listMediaUsers: request<[fileNames: string[]], IpcResult<{ users: MediaUser[] }>>('media:users', asIs),
}

/** The media folder itself: where it is, and moving the library elsewhere. */
export const mediaFolderMembers = {
  getMediaFolderInfo: request<[], IpcResult<{ info: MediaFolderInfo }>>('media:get-folder-info', nothing),
  openMediaFolder: request<[], OpenedFolder>('media:open-folder', nothing),
  openPreviousMediaFolder: request<[], OpenedFolder>('media:open-previous-folder', nothing),
  pickAndChangeMediaFolder: request<[], ChangedMediaFolder>('media:pick-and-change-folder', nothing),
}
