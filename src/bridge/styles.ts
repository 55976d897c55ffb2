import { asIs, nothing, request, subscription } from './members.ts'

export const stylesMembers = {
  listStyles: request<[], unknown>('styles:list', nothing),
  getStyle: request<[id: string], unknown>('styles:get', asIs),
  styleRecentImages: request<[id: string], unknown>('styles:recentImages', asIs),
  createStyle: request<[request: unknown], unknown>('styles:create', asIs),
  retryStyle: request<[id: string, locale: string], unknown>('styles:retry', (id, locale) => [
    { id, locale },
  ]),
  deleteStyle: request<[id: string], unknown>('styles:delete', asIs),
  regenerateStyle: request<[request: unknown], unknown>('styles:regenerate', asIs),
  exportStyle: request<[id: string], unknown>('styles:export', asIs),
  importStyle: request<[], unknown>('styles:import', nothing),
  onStyleUpdated: subscription('style:updated'),
}
