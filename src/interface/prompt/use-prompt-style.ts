import { computed, onMounted, onUnmounted, ref, shallowRef } from 'vue'
import { isReadyStyle, type Style } from '#shared/styles/styles.ts'
import { optionalBridge } from '../bridge.ts'
import { styleMentions } from '#interface/styles/style-mentions.ts'
import { useActiveStyle } from '#interface/styles/use-active-style.ts'
import { useStylesApi } from '#interface/styles/use-styles-api.ts'

/** As any box has seen them last, so that the next one opens with them. */
const styles = shallowRef<Style[]>([])

/** The style of a prompt box. Where the box offers none, the active style doesn't count. */
export function usePromptStyle(offersStyles: () => boolean) {
  const { activeStyleId, setActiveStyle } = useActiveStyle()
  const loading = ref(true)
  const readyStyles = computed(() => (offersStyles() ? styles.value.filter(isReadyStyle) : []))
  const style = computed(() => readyStyles.value.find(({ id }) => id === activeStyleId.value) ?? null)
  const styleMentionKind = computed(() =>
    styleMentions(readyStyles.value, style.value?.id ?? null, setActiveStyle),
  )

  let stop: (() => void) | undefined
  onMounted(() => {
    stop = optionalBridge.onStyleUpdated?.(() => void load())
    void load()
  })
  onUnmounted(() => stop?.())

  let latestLoad = 0
  async function load(): Promise<void> {
    latestLoad += 1
    const thisLoad = latestLoad
    const answer = await useStylesApi()
      .list()
      .catch(() => null)
    if (answer?.ok && thisLoad === latestLoad) styles.value = answer.styles
    loading.value = false
  }

  return { readyStyles, loading, style, setActiveStyle, styleMentionKind }
}
