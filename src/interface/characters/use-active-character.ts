import { computed, ref } from 'vue'
import { characterMentions } from './character-mentions.ts'
import { useCharacters } from './use-characters.ts'

export const activeCharacterId = ref<string | null>(null)

/** The character of the next image, on every screen. Call it while a component is set up. */
export function useActiveCharacter() {
  const { readyCharacters } = useCharacters()

  const activeCharacter = computed(
    () => readyCharacters.value.find(({ id }) => id === activeCharacterId.value) ?? null,
  )
  const characterMentionKind = computed(() =>
    characterMentions(readyCharacters.value, activeCharacterId.value, setActiveCharacter),
  )

  return { activeCharacter, activeCharacterId, setActiveCharacter, characterMentionKind }
}

export function setActiveCharacter(id: string | null): void {
  activeCharacterId.value = id
}
