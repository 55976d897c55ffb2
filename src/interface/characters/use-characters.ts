import { computed } from 'vue'
import { livingList } from '#interface/base/living-list.ts'
import { type CharacterDraft, isReadyCharacter } from '#shared/characters/characters.ts'
import { bridge, optionalBridge } from '../bridge.ts'

const list = livingList({
  ask: () => bridge.listCharacters(),
  itemsIn: (answer) => answer.characters,
  order: (a, b) => b.createdAt - a.createdAt,
  listen: () => [
    optionalBridge.onCharacterUpdated?.((character, id) => {
      if (character) list.put(character)
      else list.drop(id)
    }),
  ],
})
const { items: characters, loading, hasArrived, failure, refresh } = list
const error = computed(() => failure.value?.error ?? null)
const readyCharacters = computed(() => characters.value.filter(isReadyCharacter))

/**
 * The one list of characters, the newest first. It is current as long as a component that uses it lives, or as
 * `isNeeded` holds there. The operations answer as the main process does and leave the list to its announcements.
 */
export function useCharacters(isNeeded?: () => boolean) {
  list.keepCurrent(isNeeded)
  return {
    characters,
    loading,
    hasArrived,
    error,
    /** Those that can be put into an image. */
    readyCharacters,
    refresh,
    cost: (failedId?: string) => bridge.characterCost(failedId),
    create: (draft: CharacterDraft) => bridge.createCharacter(JSON.parse(JSON.stringify(draft))),
    refine: (id: string, instruction: string) => bridge.refineCharacter(id, instruction),
    retry: (id: string) => bridge.retryCharacter(id),
    revise: (id: string, draft: CharacterDraft) =>
      bridge.reviseCharacter(id, JSON.parse(JSON.stringify(draft))),
    restore: (id: string, versionId: string) => bridge.restoreCharacter(id, versionId),
    remove: (id: string) => bridge.deleteCharacter(id),
    exportPack: (id: string) => bridge.exportCharacter(id),
    importPack: () => bridge.importCharacter(),
  }
}
