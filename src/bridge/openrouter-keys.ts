import { nothing, request } from './members.ts'

export const openrouterKeysMembers = {
  listOpenRouterKeys: request<[], unknown>('openrouter-keys:list', nothing),
  addOpenRouterKey: request<[key: string], unknown>('openrouter-keys:add', (key) => [{ key }]),
  setActiveOpenRouterKey: request<[id: string], unknown>('openrouter-keys:set-active', (id) => [{ id }]),
  deleteOpenRouterKey: request<[id: string], unknown>('openrouter-keys:delete', (id) => [{ id }]),
}
