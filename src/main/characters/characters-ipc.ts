import { charactersMembers } from '#bridge/characters.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { listImageFileNamesReferencing } from '#main/generation/generation-board.ts'
import type { Character } from '#shared/characters/characters.ts'
import { isRecord } from '#shared/records.ts'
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

const ID_MAX = 100
const FAILED = 'Character request failed.'

export function registerCharacterIpc(handle: Handle): void {
  const { exportCharacter: _export, importCharacter: _import, ...members } = charactersMembers
  registerHandlers(handle, members, {
    characterCost: () => tryAnswer(FAILED, () => ({ cents: characterCostCents() })),
    listCharacters: () => tryAnswer(FAILED, () => ({ characters: characterStore().list() })),
    getCharacter: (id) => tryAnswer(FAILED, () => ({ character: requireCharacter(id) })),
    characterRecentImages: (id) =>
      tryAnswer(FAILED, () => {
        const sheets = requireCharacter(id)
          .versions.toReversed()
          .flatMap(({ faceFileName, bodyFileName }) => [faceFileName, bodyFileName])
        return { fileNames: listImageFileNamesReferencing(sheets) }
      }),
    createCharacter: (draft) =>
      tryAnswer(FAILED, async () => {
        const character = await createCharacter(draft)
        trackTelemetry('create', { kind: 'character' })
        return { character }
      }),
    refineCharacter: (sent) =>
      tryAnswer(FAILED, () => {
        const { id, instruction } = isRecord(sent) ? sent : {}
        return { character: refineCharacter(readId(id), instruction) }
      }),
    retryCharacter: (id) => tryAnswer(FAILED, () => ({ character: retryCharacter(readId(id)) })),
    reviseCharacter: (sent) =>
      tryAnswer(FAILED, async () => {
        const { id, draft } = isRecord(sent) ? sent : {}
        return { character: await reviseCharacter(readId(id), draft) }
      }),
    restoreCharacter: (sent) =>
      tryAnswer(FAILED, () => {
        const { id, versionId } = isRecord(sent) ? sent : {}
        return { character: restoreCharacter(readId(id), readId(versionId)) }
      }),
    deleteCharacter: (id) => tryAnswer(FAILED, () => deleteCharacter(readId(id))),
  })
}

export function readId(value: unknown): string {
  if (typeof value !== 'string' || value === '' || value.length > ID_MAX) {
    throw new Error('Invalid character id.')
  }
  return value
}

function requireCharacter(sent: unknown): Character {
  const character = characterStore().get(readId(sent))
  if (!character) throw new Error(CHARACTER_NOT_FOUND)
  return character
}
