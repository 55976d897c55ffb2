/*
 * Declares the calls for reading, refreshing and switching models, each tied to its channel and to
 * the way its arguments are packed. Lists and single models share two answer types. Switching
 * packs both arguments into one object: ('a', false) is sent as { id: 'a', enabled: false }.
 */
import type { AdminModel } from '#shared/maker/admin-models.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, nothing, request } from './members.ts'

type ModelList = IpcResult<{ models: AdminModel[] }>
type OneModel = IpcResult<{ model: AdminModel }>

export const adminModelsMembers = {
  listAdminModels: request<[], ModelList>('admin-models:list', nothing),
  getAdminModelById: request<[id: string], OneModel>('admin-models:get-by-id', asIs),
  getBrandLogoModel: request<[], OneModel>('admin-models:get-brand-logo', nothing),
  listBrandLogoModels: request<[], ModelList>('admin-models:list-brand-logo', nothing),
  /** Waits for the sync with the maker's service. */
  refreshAdminModels: request<[], ModelList>('admin-models:refresh', nothing),
  setAdminModelEnabled: request<[id: string, enabled: boolean], IpcResult>(
    'admin-models:set-enabled',
    (id, enabled) => [{ id, enabled }],
  ),
}
