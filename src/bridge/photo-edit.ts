import { asIs, nothing, request } from './members.ts'

export const photoEditMembers = {
  openPhotoEdit: request<[fileName: string], unknown>('photo-edit:open', asIs),
  getPhotoEdit: request<[editId: string], unknown>('photo-edit:get', asIs),
  startPhotoEdit: request<[request: unknown], unknown>('photo-edit:start', asIs),
  listPhotoEditModels: request<[], unknown>('photo-edit:models', nothing),
  listPhotoEdits: request<[], unknown>('photo-edit:list', nothing),
  deletePhotoEdit: request<[id: string], unknown>('photo-edit:delete', asIs),
  runPhotoEditTool: request<[request: unknown], unknown>('photo-edit:tool', asIs),
  addPhotoEditShader: request<[request: unknown], unknown>('photo-edit:shader', asIs),
}
