/*
 * Finds the style of a prompt box by looking up the active id among the ready styles. An id that
 * isn't in the list gives null, but the active id itself is left alone, so the style counts again
 * as soon as the list contains it.
 */
import { computed } from 'vue'
import { styleMentions } from '#interface/styles/style-mentions.ts'
import { useActiveStyle } from '#interface/styles/use-active-style.ts'
import { useStyles } from '#interface/styles/use-styles.ts'

/** The style of a prompt box. Where the box offers none, the active style doesn't count. */
export function usePromptStyle(offersStyles: () => boolean) {
  const { activeStyleId, setActiveStyle } = useActiveStyle()
  const { readyStyles: known, isAwaited } = useStyles(offersStyles)
  const readyStyles = computed(() => (offersStyles() ? known.value : []))
  const style = computed(() => readyStyles.value.find(({ id }) => id === activeStyleId.value) ?? null)
  const styleMentionKind = computed(() =>
    styleMentions(readyStyles.value, style.value?.id ?? null, setActiveStyle),
  )

  return { readyStyles, loading: isAwaited, style, setActiveStyle, styleMentionKind }
}
