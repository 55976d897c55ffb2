import { computed } from 'vue'
import { styleMentions } from '#interface/styles/style-mentions.ts'
import { useActiveStyle } from '#interface/styles/use-active-style.ts'
import { useStyles } from '#interface/styles/use-styles.ts'

/** The style of a prompt box. Where the box offers none, the active style doesn't count. */
export function usePromptStyle(offersStyles: () => boolean) {
  const { activeStyleId, setActiveStyle } = useActiveStyle()
  const list = useStyles(offersStyles)
  /** Until the first list has come, or has failed to. */
  const loading = computed(() => list.loading.value && !list.hasArrived.value)
  const readyStyles = computed(() => (offersStyles() ? list.readyStyles.value : []))
  const style = computed(() => readyStyles.value.find(({ id }) => id === activeStyleId.value) ?? null)
  const styleMentionKind = computed(() =>
    styleMentions(readyStyles.value, style.value?.id ?? null, setActiveStyle),
  )

  return { readyStyles, loading, style, setActiveStyle, styleMentionKind }
}
