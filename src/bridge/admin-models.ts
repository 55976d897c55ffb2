import { asIs, nothing, request } from './members.ts'

export const adminModelsMembers = {
  listAdminModels: request<[], unknown>('admin-models:list', nothing),
  getAdminModelById: request<[id: string], unknown>('admin-models:get-by-id', asIs),
  getBrandLogoModel: request<[], unknown>('admin-models:get-brand-logo', nothing),
  listBrandLogoModels: request<[], unknown>('admin-models:list-brand-logo', nothing),
  refreshAdminModels: request<[], unknown>('admin-models:refresh', nothing),
  setAdminModelEnabled: request<[id: string, enabled: boolean], unknown>(
    'admin-models:set-enabled',
    (id, enabled) => [{ id, enabled }],
  ),
}
