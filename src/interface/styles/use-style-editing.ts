import type { StyleAnswer } from '#bridge/styles.ts'
import { computed, onBeforeUnmount, onMounted, ref, shallowRef, watch } from 'vue'
import { useNotify } from '#interface/base/use-notify.ts'
import { useOneCall } from '#interface/base/use-one-call.ts'
import { optionalBridge } from '#interface/bridge.ts'
import { useMediaFiles } from '#interface/media/use-media-files.ts'
import { currentLanguage } from '#interface/messages.ts'
import { useStylesApi } from '#interface/styles/use-styles-api.ts'
import { STYLE_MIN_IMAGES } from '#shared/styles/style-dna.ts'
import { isStyleInWork, type Style, styleWork } from '#shared/styles/styles.ts'

interface StyleEditingOptions {
  open: () => boolean
  /** Null for a new style. */
  styleId: () => string | null
  /** There is another style now. */
  created: (style: Style) => void
}

export type StyleEditing = ReturnType<typeof useStyleEditing>

/** One style on its way: picked, made, shown, and changed again. */
export function useStyleEditing({ open, styleId, created }: StyleEditingOptions) {
  const api = useStylesApi()
  const { notifyError } = useNotify()
  const { savedFilesAmong } = useMediaFiles()

  const style = shallowRef<Style | null>(null)
  const picks = ref<string[]>([])
  const focus = ref('')
  const isEditing = ref(false)
  const saveAsNew = ref(false)
  const { isRunning: isBusy, run } = useOneCall()
  const stage = ref<'intro' | 'pick'>('intro')
  const cents = ref<number | null>(null)

  const view = computed(() => {
    if (isEditing.value) return 'pick'
    if (!style.value) return styleId() ? 'loading' : stage.value
    if (isStyleInWork(style.value)) return 'working'
    return style.value.status === 'done' ? 'done' : 'error'
  })
  /** What was made last, also when only the finished style before it can be used. */
  const work = computed(() => style.value && styleWork(style.value))
  const missing = computed(() => Math.max(0, STYLE_MIN_IMAGES - picks.value.length))

  watch(
    () => open() && (styleId() ?? 'new'),
    (id) => {
      if (!id) return
      if (id === 'new') void loadPrice()
      else if (id !== style.value?.id) void load(id)
    },
    { immediate: true },
  )

  /** The library shows sheets like any other picture: this one was deleted there. */
  const isSheetLost = ref(false)
  watch(
    () => style.value?.sheetFileName,
    async (sheet) => {
      isSheetLost.value = false
      if (!sheet) return
      const left = await savedFilesAmong([sheet])
      if (style.value?.sheetFileName === sheet) isSheetLost.value = !left.has(sheet)
    },
  )

  let stopListening: (() => void) | undefined
  onMounted(() => {
    stopListening = optionalBridge.onStyleUpdated?.((updated) => {
      if (updated.id === style.value?.id) style.value = updated
    })
  })
  onBeforeUnmount(() => stopListening?.())

  async function load(id: string): Promise<void> {
    try {
      const answer = await api.get(id)
      if (!answer.ok) notifyError(answer)
      else if (isShown(id)) style.value = answer.style
    } catch (error) {
      notifyError(error)
    }
  }

  /** The user may have gone on to another style while an answer was on its way. */
  function isShown(id: string | null): boolean {
    return open() && styleId() === id
  }

  async function loadPrice(): Promise<void> {
    const answer = await api.cost().catch(() => null)
    cents.value = answer?.ok ? answer.cents : null
  }

  async function generate(): Promise<void> {
    if (missing.value > 0) return
    const request = { sourceFileNames: picks.value, focus: focus.value, locale: currentLanguage.value }
    const edited = isEditing.value ? style.value : null
    const asNew = saveAsNew.value
    const made = await order(() =>
      edited ? api.regenerate({ ...request, id: edited.id, asNew }) : api.create(request),
    )
    if (made && (!edited || asNew)) created(made)
  }

  async function retry(): Promise<void> {
    const id = style.value?.id
    if (id) await order(() => api.retry(id, currentLanguage.value))
  }

  async function dropAttempt(): Promise<void> {
    const id = style.value?.id
    if (id) await order(() => api.dropAttempt(id))
  }

  /** A failure leaves everything as it is. */
  async function order(ask: () => Promise<StyleAnswer>): Promise<Style | null> {
    const shownId = styleId()
    const answer = await run(ask)
    if (answer && isShown(shownId)) {
      isEditing.value = false
      style.value = answer.style
    }
    return answer && answer.style
  }

  function edit(): void {
    picks.value = [...(work.value?.sourceFileNames ?? [])]
    focus.value = work.value?.focus ?? ''
    saveAsNew.value = false
    isEditing.value = true
    if (cents.value === null) void loadPrice()
    void forgetLostPicks()
  }

  /** Images that were deleted since the style was made. */
  async function forgetLostPicks(): Promise<void> {
    const left = await savedFilesAmong(picks.value)
    picks.value = picks.value.filter((fileName) => left.has(fileName))
  }

  /** For the next style. */
  function reset(): void {
    isEditing.value = false
    saveAsNew.value = false
    focus.value = ''
    picks.value = []
    style.value = null
    stage.value = 'intro'
  }

  return {
    style,
    work,
    picks,
    focus,
    isEditing,
    saveAsNew,
    isBusy,
    stage,
    cents,
    view,
    missing,
    isSheetLost,
    generate,
    retry,
    dropAttempt,
    edit,
    reset,
  }
}
