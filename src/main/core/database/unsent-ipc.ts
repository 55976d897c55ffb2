/*
 * Connects the channel for begun inputs to their table. The changes pass through unchecked,
 * because keepUnsent itself rejects a malformed list before it writes.
 */
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import { unsentMembers } from '#bridge/unsent.ts'
import { tryAnswer } from '../channel-errors.ts'
import { keepUnsent, listUnsent } from './unsent.ts'

export function registerUnsentIpc(handle: Handle): void {
  registerHandlers(handle, unsentMembers, {
    listUnsent: () => tryAnswer('Failed to read what was begun.', () => ({ rows: listUnsent() })),
    keepUnsent: (changes) => tryAnswer('Failed to keep what was begun.', () => keepUnsent(changes)),
  })
}
