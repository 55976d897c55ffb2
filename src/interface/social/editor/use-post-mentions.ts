import { computed, ref, shallowRef } from 'vue'
import { characterMentions } from '#interface/characters/character-mentions.ts'
import { useCharacters } from '#interface/characters/use-characters.ts'
import type { MentionKind } from '#interface/mentions/mention-kinds.ts'
import { styleMentions } from '#interface/styles/style-mentions.ts'
import { useStylesApi } from '#interface/styles/use-styles-api.ts'
import { isReadyStyle, type ReadyStyle } from '#shared/styles/styles.ts'

/** Who appears in the new pictures of a post, and in which look. `chosen` hears of either. */
export function usePostMentions(chosen: () => void) {
  const { readyCharacters } = useCharacters()
  const styles = shallowRef<ReadyStyle[]>([])
  const characterId = ref<string | null>(null)
  const styleId = ref<string | null>(null)

  const kinds = computed((): MentionKind[] => [
    ...(readyCharacters.value.length > 0
      ? [characterMentions(readyCharacters.value, characterId.value, (id) => choose(characterId, id))]
      : []),
    ...(styles.value.length > 0
      ? [styleMentions(styles.value, styleId.value, (id) => choose(styleId, id))]
      : []),
  ])

  function choose(choice: typeof styleId, id: string | null): void {
    choice.value = id
    if (id !== null) chosen()
  }

  async function reset(): Promise<void> {
    characterId.value = null
    styleId.value = null
    // Without an answer none are offered.
    const answer = await useStylesApi()
      .list()
      .catch(() => null)
    if (answer?.ok) styles.value = answer.styles.filter(isReadyStyle)
  }

  return { kinds, characterId, styleId, reset }
}
