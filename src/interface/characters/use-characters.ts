import { computed, onMounted, onUnmounted, ref, shallowRef } from 'vue'
import { type Character, type CharacterDraft, isReadyCharacter } from '#shared/characters/characters.ts'
import { bridge, optionalBridge } from '../bridge.ts'

const characters = shallowRef<Character[]>([])
const loading = ref(false)
const error = ref<string | null>(null)
const readyCharacters = computed(() => characters.value.filter(isReadyCharacter))

/**
 * The one list of characters. It loads when a component that uses it appears, and follows every change as long as
 * one does. The operations answer as the main process does and leave the list to its announcements.
 */
export function useCharacters() {
  let stop: (() => void) | undefined
  onMounted(() => {
    stop = optionalBridge.onCharacterUpdated?.(applyUpdate)
    void refresh()
  })
  onUnmounted(() => stop?.())

  return {
    characters,
    loading,
    error,
    /** Those that can be put into an image. */
    readyCharacters,
    refresh,
    cost: () => bridge.characterCost(),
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

let underway: Promise<void> | undefined

/** A screen asks in several places at once: one answer does for all. */
function refresh(): Promise<void> {
  underway ??= load().finally(() => (underway = undefined))
  return underway
}

async function load(): Promise<void> {
  loading.value = true
  try {
    const answer = await bridge.listCharacters()
    if (!answer.ok) throw new Error(answer.error)
    characters.value = answer.characters
    error.value = null
  } catch (cause) {
    error.value = cause instanceof Error ? cause.message : String(cause)
  } finally {
    loading.value = false
  }
}

function applyUpdate(character: Character | null, id: string): void {
  const others = characters.value.filter((other) => other.id !== id)
  characters.value = character ? [character, ...others].toSorted((a, b) => b.createdAt - a.createdAt) : others
}
