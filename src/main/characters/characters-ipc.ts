/*
 * Connects the character requests of the windows to the code that carries them out. What a window
 * sends is treated as unknown and checked before use; reads go straight to the store, while
 * changes go through the character runs. Handlers run inside `tryAnswer`, which receives a general
 * message for failures, so they may simply throw.
 */
import { charactersMembers } from '#bridge/characters.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { readId } from '#main/core/read-id.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { listImageFileNamesReferencing } from '#main/generation/generation-board.ts'
import type { Character } from '#shared/characters/characters.ts'
import { isRecord, textOrEmpty } from '#shared/records.ts'
import {
  characterCostCents,
  createCharacter,
  deleteCharacter,
  refineCharacter,
  restoreCharacter,
  retryCharacter,
  reviseCharacter,
} from './character-runs.ts'
import { CHARACTER_NOT_FOUND, characterStore } from './character-store.ts'

const INVALID_ID = 'Invalid character id.'
const FAILED = 'Character request failed.'

export function registerCharacterIpc(handle: Handle): void {
  // Export and import are taken out of the member list, so the handlers below need not cover them.
  const { exportCharacter: _export, importCharacter: _import, ...members } = charactersMembers
  registerHandlers(handle, members, {
    // Anything but text becomes an empty id here instead of an error, unlike in the handlers that
    // use `readId`.
    characterCost: (failedId) =>
      tryAnswer(FAILED, () => ({ cents: characterCostCents(textOrEmpty(failedId)) })),
    listCharacters: () => tryAnswer(FAILED, () => ({ characters: characterStore().list() })),
    getCharacter: (id) => tryAnswer(FAILED, () => ({ character: requireCharacter(id) })),
    characterRecentImages: (id) =>
      tryAnswer(FAILED, () => {
        // The newest version comes first, the face before the body: versions 1 and 2 give face 2,
        // body 2, face 1, body 1. `toReversed` copies the list.
        const sheets = requireCharacter(id)
          .versions.toReversed()
          .flatMap(({ faceFileName, bodyFileName }) => [faceFileName, bodyFileName])
        return { fileNames: listImageFileNamesReferencing(sheets) }
      }),
    createCharacter: (draft) =>
      tryAnswer(FAILED, async () => {
        // Awaited first, so a creation that throws is not counted in the telemetry.
        const character = await createCharacter(draft)
        trackTelemetry('create', { kind: 'character' })
        return { character }
      }),
    refineCharacter: (sent) =>
      tryAnswer(FAILED, () => {
        // If something other than a record was sent, the id is undefined and is left to `readId`
        // to judge.
        const { id, instruction } = isRecord(sent) ? sent : {}
        return { character: refineCharacter(readId(id, INVALID_ID), instruction) }
      }),
    retryCharacter: (id) => tryAnswer(FAILED, () => ({ character: retryCharacter(readId(id, INVALID_ID)) })),
    reviseCharacter: (sent) =>
      tryAnswer(FAILED, async () => {
        const { id, draft } = isRecord(sent) ? sent : {}
        return { character: await reviseCharacter(readId(id, INVALID_ID), draft) }
      }),
    restoreCharacter: (sent) =>
      tryAnswer(FAILED, () => {
        const { id, versionId } = isRecord(sent) ? sent : {}
        // Both ids go through the same check and share one message.
        return { character: restoreCharacter(readId(id, INVALID_ID), readId(versionId, INVALID_ID)) }
      }),
    deleteCharacter: (id) => tryAnswer(FAILED, () => deleteCharacter(readId(id, INVALID_ID))),
  })
}

function requireCharacter(sent: unknown): Character {
  const character = characterStore().get(readId(sent, INVALID_ID))
  // The store answers null for an unknown id; here it becomes an error, so the handlers always
  // have a character to work with.
  if (!character) throw new Error(CHARACTER_NOT_FOUND)
  return character
}
