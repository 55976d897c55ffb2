import type { SocialFormatConfig } from '#shared/social/social-formats.ts'
import type { SocialCreation, SocialFolder } from '#shared/social/social-posts.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, type BinaryData, nothing, request, subscription } from './members.ts'
import type { SocialRenderRequest } from './social-render.ts'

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

export const socialMembers = {
  socialBrandPreview: request<[brandId: string], unknown>('social:brand-preview', asIs),
  socialCreate: request<[request: unknown], unknown>('social:create', asIs),
  socialRefine: request<[request: unknown], unknown>('social:refine', asIs),
  socialApprove: request<[id: string, reference: unknown], unknown>('social:approve', (id, reference) => [
    { id, reference },
  ]),
  socialAddFormats: request<[request: unknown], unknown>('social:add-formats', asIs),
  socialSaveLayout: request<[request: unknown], unknown>('social:save-layout', asIs),
  socialDismissRun: request<[id: string], unknown>('social:dismiss-run', asIs),
  socialCopyToFigma: request<[request: unknown], unknown>('social:copy-to-figma', asIs),
  onSocialChanged: subscription('social:changed'),
}
