/*
 * Connects the window's requests about stored keys to the functions that keep them, after checking
 * that the one field each request needs is a text.
 */
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import { openrouterKeysMembers } from '#bridge/openrouter-keys.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { isRecord } from '#shared/records.ts'
import {
  addOpenRouterKey,
  deleteOpenRouterKey,
  listOpenRouterKeys,
  setActiveOpenRouterKey,
} from './openrouter-keys.ts'

export function registerOpenRouterKeysIpc(handle: Handle): void {
  registerHandlers(handle, openrouterKeysMembers, {
    listOpenRouterKeys: () => tryAnswer('Failed to list keys.', () => ({ keys: listOpenRouterKeys() })),
    // The answer carries the key's id, date, last six characters and active state, not the key
    // itself.
    addOpenRouterKey: (request) =>
      tryAnswer('Failed to save key.', async () => ({
        key: await addOpenRouterKey(textField(request, 'key', 'Invalid key payload.')),
      })),
    // An unknown id throws inside the transaction, so the earlier choice stays active.
    setActiveOpenRouterKey: (request) =>
      tryAnswer('Failed to set active key.', () =>
        setActiveOpenRouterKey(textField(request, 'id', 'Invalid id.')),
      ),
    // An unknown id deletes nothing and raises no error.
    deleteOpenRouterKey: (request) =>
      tryAnswer('Failed to delete key.', () => deleteOpenRouterKey(textField(request, 'id', 'Invalid id.'))),
  })
}

/**
 * An empty text passes here: `addOpenRouterKey` refuses it after trimming.
 */
function textField(request: unknown, name: string, complaint: string): string {
  // A request that is no record becomes null and so fails the same check as a missing field.
  const value = isRecord(request) ? request[name] : null
  if (typeof value !== 'string') throw new Error(complaint)
  return value
}
