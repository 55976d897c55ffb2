import type { SocialFormatConfig } from '#shared/social/social-formats.ts'
import type { SocialCreation, SocialFolder } from '#shared/social/social-posts.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, type BinaryData, message, nothing, request, subscription } from './members.ts'
import type { SocialFormatReference, SocialRenderRequest } from './social-render.ts'

export type SocialPostAnswer = IpcResult<{ creation: SocialCreation }>
export type SocialFormatsAnswer = IpcResult<{ config: SocialFormatConfig }>

/** Without an id, the brand gets a new folder. */
export type SocialFolderRequest = { name: string } & ({ id: string } | { id?: undefined; brandId: string })

/** Posts, and the folders that they lie in. */
export const socialPostsMembers = {
  socialList: request<[], IpcResult<{ folders: SocialFolder[]; creations: SocialCreation[] }>>(
    'social:list',
    nothing,
  ),
  socialGetCreation: request<[id: string], SocialPostAnswer>('social:get-creation', asIs),
  socialSaveFolder: request<[folder: SocialFolderRequest], IpcResult<{ folder: SocialFolder }>>(
    'social:save-folder',
    asIs,
  ),
  /** The folder's posts stay, directly under their brand. */
  socialDeleteFolder: request<[id: string], IpcResult>('social:delete-folder', asIs),
  /** Without a folder, they go directly under their brand. */
  socialMove: request<[request: { ids: string[]; folderId?: string | null }], IpcResult>('social:move', asIs),
  /** An empty name keeps that of the original. */
  socialDuplicate: request<[request: { id: string; name: string }], SocialPostAnswer>(
    'social:duplicate',
    asIs,
  ),
  socialDeleteCreation: request<[id: string], IpcResult>('social:delete-creation', asIs),
}

/** The canvases that posts can have. */
export const socialFormatsMembers = {
  socialFormats: request<[], SocialFormatsAnswer>('social:formats', nothing),
  socialSetFormatEnabled: request<[request: { id: string; enabled: boolean }], SocialFormatsAnswer>(
    'social:set-format-enabled',
    asIs,
  ),
  socialAddCustomFormat: request<
    [format: { name: string; width: number; height: number }],
    SocialFormatsAnswer
  >('social:add-custom-format', asIs),
  socialDeleteCustomFormat: request<[id: string], SocialFormatsAnswer>('social:delete-custom-format', asIs),
}

export type SocialPictureAnswer = IpcResult<{ data: Uint8Array; width: number; height: number }>

export const socialPicturesMembers = {
  socialRender: request<[request: SocialRenderRequest], SocialPictureAnswer>('social:render', asIs),
  /** Keeps a small JPEG under the hash of what it shows. */
  socialSaveThumb: request<[hash: string, data: BinaryData], IpcResult>('social:save-thumb', (hash, data) => [
    { hash, data },
  ]),
}

/** What the user wants of a new post. */
export interface SocialCreateRequest {
  brandId: string
  folderId?: string | null
  /** The first is designed, the others follow once it is approved. */
  formats: string[]
  /** Empty for a surprise. */
  brief: string
  /** The same as it was written, with its mentions. */
  text?: string
  postType?: string | null
  fileNames?: string[]
  /** Has new pictures drawn for the post. */
  generateImage?: boolean
  imageCount?: number
  imageModelId?: string | null
  /** A saved style and a saved character for the new pictures. */
  styleId?: string | null
  characterId?: string | null
  /** The designer; the best one unless chosen. */
  modelId?: string | null
}

export interface SocialRefineRequest {
  id: string
  format: string
  instruction: string
  fileNames?: string[]
  allFormats?: boolean
}

/** The post to show for a brand, or whether its first one is still to come. */
export type SocialPreviewAnswer = IpcResult<{ creation: SocialCreation | null; demoPending: boolean }>

/** What was last said between the studio and a model about one layout. */
export interface SocialDebugRecord {
  /** The post and the format: `<post>-<format>`. */
  templateId: string
  /** Empty without a brand. */
  brandId: string
  modelId: string
  createdAt: number
  system: string
  user: string
  /** As it came. */
  response: string
  template: SocialTemplate
  kind: 'generate' | 'refine'
  /** Of a refinement or a review. */
  instruction?: string
  previousTemplate?: SocialTemplate
}

/** Work on posts. Each answers the post as soon as the work has begun; `social:changed` tells of the rest. */
export const socialWritingMembers = {
  socialBrandPreview: request<[brandId: string], SocialPreviewAnswer>('social:brand-preview', asIs),
  socialCreate: request<[request: SocialCreateRequest], SocialPostAnswer>('social:create', asIs),
  /** What a post that failed was to be, with the pictures that were drawn for it. Null when nobody knows. */
  socialGetOrder: request<[id: string], IpcResult<{ order: SocialCreateRequest | null }>>(
    'social:get-order',
    asIs,
  ),
  socialRefine: request<[request: SocialRefineRequest], SocialPostAnswer>('social:refine', asIs),
  /** Orders only the pictures that could not be drawn. */
  socialRedrawPictures: request<[id: string], SocialPostAnswer>('social:redraw-pictures', asIs),
  /** Lays the post out for its other formats. */
  socialApprove: request<[id: string, reference?: SocialFormatReference | null], SocialPostAnswer>(
    'social:approve',
    (id, reference) => [{ id, reference }],
  ),
  socialAddFormats: request<
    [request: { id: string; formats: string[]; reference?: SocialFormatReference | null }],
    SocialPostAnswer
  >('social:add-formats', asIs),
  socialSaveLayout: request<
    [request: { id: string; format: string; layout: SocialTemplate }],
    SocialPostAnswer
  >('social:save-layout', asIs),
  /** The post whose layers somebody is just setting, or null: reviews that nobody asked for wait for them. */
  socialTellOpenSheet: message<[id: string | null]>('social:open-sheet', asIs),
  /** Forgets how the last work on the post has failed. */
  socialDismissRun: request<[id: string], IpcResult>('social:dismiss-run', asIs),
  /** The models that can design posts, best first. */
  brandSocialModels: request<[], IpcResult<{ modelIds: string[] }>>('brands:social-models', nothing),
  /** What was last said about a layout, `<post>-<format>`, in development builds. */
  brandSocialDebug: request<[templateId: string], IpcResult<{ debug: SocialDebugRecord | null }>>(
    'brands:social-debug',
    asIs,
  ),
}

export const socialMembers = {
  onSocialChanged: subscription('social:changed'),
}
