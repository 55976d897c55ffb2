import { computed, ref } from 'vue'
import { translate } from '../messages.ts'
import type { MentionKind } from '#interface/mentions/mention-kinds.ts'
import { useCharacters } from './use-characters.ts'

const activeCharacterId = ref<string | null>(null)

/** The character of the next image, on every screen. Call it while a component is set up. */
export function useActiveCharacter() {
  const { readyCharacters } = useCharacters()

  const activeCharacter = computed(
    () => readyCharacters.value.find(({ id }) => id === activeCharacterId.value) ?? null,
  )
  const characterMentionKind = computed((): MentionKind => ({
    key: 'character',
    trigger: translate('characters.mentionTrigger'),
    description: translate('characters.title'),
    icon: 'i-ph-user',
    searchPlaceholder: translate('characters.search'),
    emptyText: translate('characters.noMatch'),
    items: readyCharacters.value.map(({ id, name, current }) => ({
      id,
      label: name,
      thumbFileName: current.faceFileName,
    })),
    selectedId: activeCharacterId.value,
    select: setActiveCharacter,
  }))

  return { activeCharacter, activeCharacterId, setActiveCharacter, characterMentionKind }
}

function setActiveCharacter(id: string | null): void {
  activeCharacterId.value = id
}
