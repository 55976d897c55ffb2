/*
 * Declares the calls for making, changing, versioning and moving characters, and the event that
 * reports their changes. Calls with two arguments pack them into one object, so their handlers
 * must read fields and not positions.
 */
import type { Character, CharacterDraft } from '#shared/characters/characters.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, nothing, request, subscription } from './members.ts'

/**
 * Carries the whole character, so a page can replace its copy after a change without asking again.
 */
export type CharacterAnswer = IpcResult<{ character: Character }>

/**
 * Success can still need a second look: `characterCost` may answer null cents, and
 * `exportCharacter` may list missing files beside the path. `onCharacterUpdated` passes the id as
 * a second argument, which is all a listener has to go by when the character is null.
 */
export const charactersMembers = {
  /** With an id: of what another try at its failed version still has to make. */
  characterCost: request<[failedId?: string], IpcResult<{ cents: number | null }>>('characters:cost', asIs),
  listCharacters: request<[], IpcResult<{ characters: Character[] }>>('characters:list', nothing),
  getCharacter: request<[id: string], CharacterAnswer>('characters:get', asIs),
  createCharacter: request<[draft: CharacterDraft], CharacterAnswer>('characters:create', asIs),
  refineCharacter: request<[id: string, instruction: string], CharacterAnswer>(
    'characters:refine',
    (id, instruction) => [{ id, instruction }],
  ),
  retryCharacter: request<[id: string], CharacterAnswer>('characters:retry', asIs),
  reviseCharacter: request<[id: string, draft: CharacterDraft], CharacterAnswer>(
    'characters:revise',
    (id, draft) => [{ id, draft }],
  ),
  characterRecentImages: request<[id: string], IpcResult<{ fileNames: string[] }>>(
    'characters:recentImages',
    asIs,
  ),
  restoreCharacter: request<[id: string, versionId: string], CharacterAnswer>(
    'characters:restore',
    (id, versionId) => [{ id, versionId }],
  ),
  deleteCharacter: request<[id: string], IpcResult>('characters:delete', asIs),
  exportCharacter: request<[id: string], IpcResult<{ exportedPath: string; missingFiles: string[] }>>(
    'characters:export',
    asIs,
  ),
  importCharacter: request<[], CharacterAnswer>('characters:import', nothing),
  onCharacterUpdated: subscription('character:updated'),
}
