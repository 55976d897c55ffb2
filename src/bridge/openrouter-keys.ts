import type { IpcResult } from './ipc-result.ts'
import { nothing, request } from './members.ts'

/** A stored key as the interface sees it. The key itself never leaves the main process. */
export interface OpenRouterKeyInfo {
  id: string
  createdAt: number
  suffixLast6: string
  isActive: boolean
}

export const openrouterKeysMembers = {
  /** Newest first. */
  listOpenRouterKeys: request<[], IpcResult<{ keys: OpenRouterKeyInfo[] }>>('openrouter-keys:list', nothing),
  addOpenRouterKey: request<[key: string], IpcResult<{ key: OpenRouterKeyInfo }>>(
    'openrouter-keys:add',
    (key) => [{ key }],
  ),
  setActiveOpenRouterKey: request<[id: string], IpcResult>('openrouter-keys:set-active', (id) => [{ id }]),
  deleteOpenRouterKey: request<[id: string], IpcResult>('openrouter-keys:delete', (id) => [{ id }]),
}
