import type { AdminModel } from '#shared/maker/admin-models.ts'
import type { PhotoEditHistory, PhotoEditSummary } from '#shared/photo-edit/photo-edit-history.ts'
import type { PhotoEditFrame, PhotoEditRegion } from '#shared/photo-edit/photo-edit.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, nothing, request } from './members.ts'

/** The next version of a photo. */
export interface PhotoEditVersionRequest {
  editId: string
  /** The completed version to go on from. */
  parentVersionId: string
  /** A new UUID for every new attempt. Sent again, it answers what the first one started. */
  requestId: string
}

export interface PhotoEditRequest extends PhotoEditVersionRequest {
  /** Without a group, a region takes the next colour. The first region of a group speaks for all of it. */
  regions: readonly (Omit<PhotoEditRegion, 'group'> & { group?: number })[]
  frame: PhotoEditFrame | null
  modelId: string
}

export interface PhotoEditToolRequest extends PhotoEditVersionRequest {
  /** A cut-out or an upscale. */
  tool: string
}

export interface PhotoEditShaderRequest extends PhotoEditVersionRequest {
  /** One of `PHOTO_EDIT_SHADER_TOOLS`. */
  tool: string
  /** The finished effect, as `writeShader` has stored it. */
  fileName: string
}

export type PhotoEditHistoryAnswer = IpcResult<{ history: PhotoEditHistory }>
export type PhotoEditsAnswer = IpcResult<{ edits: PhotoEditSummary[] }>

/** Work is started and not awaited: `getPhotoEdit` tells how it goes on. */
export const photoEditMembers = {
  openPhotoEdit: request<[fileName: string], PhotoEditHistoryAnswer>('photo-edit:open', asIs),
  getPhotoEdit: request<[editId: string], PhotoEditHistoryAnswer>('photo-edit:get', asIs),
  startPhotoEdit: request<[request: PhotoEditRequest], PhotoEditHistoryAnswer>('photo-edit:start', asIs),
  listPhotoEditModels: request<[], IpcResult<{ models: AdminModel[] }>>('photo-edit:models', nothing),
  listPhotoEdits: request<[], PhotoEditsAnswer>('photo-edit:list', nothing),
  deletePhotoEdit: request<[editId: string], PhotoEditsAnswer>('photo-edit:delete', asIs),
  runPhotoEditTool: request<[request: PhotoEditToolRequest], PhotoEditHistoryAnswer>('photo-edit:tool', asIs),
  addPhotoEditShader: request<[request: PhotoEditShaderRequest], PhotoEditHistoryAnswer>(
    'photo-edit:shader',
    asIs,
  ),
}
