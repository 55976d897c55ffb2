import { computed, ref } from 'vue'
import { characterMentions } from '#interface/characters/character-mentions.ts'
import { useCharacters } from '#interface/characters/use-characters.ts'
import type { MentionKind } from '#interface/mentions/mention-kinds.ts'
import { styleMentions } from '#interface/styles/style-mentions.ts'
import { useStyles } from '#interface/styles/use-styles.ts'

/** Who appears in the new pictures of a post, and in which look. `chosen` hears of either. */
export function usePostMentions(chosen: () => void) {
  const { readyCharacters } = useCharacters()
  const { readyStyles } = useStyles()
  const characterId = ref<string | null>(null)
  const styleId = ref<string | null>(null)

  const kinds = computed((): MentionKind[] => [
    // Whoever was chosen may be deleted meanwhile, as the last one.
    ...(readyCharacters.value.length > 0 || characterId.value
      ? [characterMentions(readyCharacters.value, characterId.value, (id) => mention(characterId, id))]
      : []),
    ...(readyStyles.value.length > 0 || styleId.value
      ? [styleMentions(readyStyles.value, styleId.value, (id) => mention(styleId, id))]
      : []),
  ])

  function mention(choice: typeof styleId, id: string | null): void {
    choice.value = id
    if (id !== null) chosen()
  }

  function choose(choices: { characterId: string | null; styleId: string | null }): void {
    characterId.value = choices.characterId
    styleId.value = choices.styleId
  }

  return { kinds, characterId, styleId, choose }
}
