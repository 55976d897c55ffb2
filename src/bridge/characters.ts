import { asIs, nothing, request, subscription } from './members.ts'

export const charactersMembers = {
  characterCost: request<[], unknown>('characters:cost', nothing),
  listCharacters: request<[], unknown>('characters:list', nothing),
  getCharacter: request<[id: string], unknown>('characters:get', asIs),
  createCharacter: request<[request: unknown], unknown>('characters:create', asIs),
  refineCharacter: request<[id: string, instruction: string], unknown>(
    'characters:refine',
    (id, instruction) => [{ id, instruction }],
  ),
  retryCharacter: request<[id: string], unknown>('characters:retry', asIs),
  characterRecentImages: request<[id: string], unknown>('characters:recentImages', asIs),
  restoreCharacter: request<[id: string, versionId: string], unknown>(
    'characters:restore',
    (id, versionId) => [{ id, versionId }],
  ),
  deleteCharacter: request<[id: string], unknown>('characters:delete', asIs),
  exportCharacter: request<[id: string], unknown>('characters:export', asIs),
  importCharacter: request<[], unknown>('characters:import', nothing),
  onCharacterUpdated: subscription('character:updated'),
}
