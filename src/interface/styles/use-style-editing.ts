/*
 * Drives the making and changing of one style, from picked images to a finished or failed result.
 * Opening takes up the wishes that wait for that style and loads it if it isn't held yet; `view`
 * then derives the screen from the style, the editing flag and the stage. Paid and repairing
 * actions go through `order`, which shows an answer only while its style is still open. Updates
 * pushed over the bridge replace the style in place.
 */
import type { StyleAnswer } from '#bridge/styles.ts'
import { computed, onBeforeUnmount, onMounted, ref, shallowRef, watch } from 'vue'
import { fieldsLike, unsentForms } from '#interface/base/unsent-forms.ts'
import { useNotify } from '#interface/base/use-notify.ts'
import { useOneCall } from '#interface/base/use-one-call.ts'
import { optionalBridge } from '#interface/bridge.ts'
import { awaitFiles, withArrived } from '#interface/media/arriving-files.ts'
import { useMediaFiles } from '#interface/media/use-media-files.ts'
import { currentLanguage } from '#interface/messages.ts'
import { useStylesApi } from '#interface/styles/use-styles-api.ts'
import { STYLE_MAX_IMAGES, STYLE_MIN_IMAGES } from '#shared/styles/style-dna.ts'
import { isStyleInWork, type Style, styleWork } from '#shared/styles/styles.ts'

interface StyleEditingOptions {
  open: () => boolean
  /** Null for a new style. */
  styleId: () => string | null
  /** There is another style now. */
  created: (style: Style) => void
}

/** What a style is to be read from. */
interface StyleWishes {
  picks: string[]
  focus: string
  saveAsNew: boolean
  /** Images that the picker is still saving. */
  arriving: number
}

/** By the style's id, or `''` for a new one. */
const waiting = unsentForms<StyleWishes>('style', (stored, begun) => ({
  ...fieldsLike(stored, begun),
  arriving: 0,
}))

/** One style on its way: picked, made, shown, and changed again. */
export function useStyleEditing({ open, styleId, created }: StyleEditingOptions) {
  const api = useStylesApi()
  const { notifyError } = useNotify()
  const { savedFilesAmong } = useMediaFiles()

  const style = shallowRef<Style | null>(null)
  const wishes = shallowRef<StyleWishes>({ picks: [], focus: '', saveAsNew: false, arriving: 0 })
  const isEditing = ref(false)
  const { isRunning: isBusy, run } = useOneCall()
  const stage = ref<'intro' | 'pick'>('intro')
  const cents = ref<number | null>(null)

  // The order decides: editing hides even a style in work, and the stage counts only when there is
  // neither a style nor an id to load.
  const view = computed(() => {
    if (isEditing.value) return 'pick'
    if (!style.value) return styleId() ? 'loading' : stage.value
    if (isStyleInWork(style.value)) return 'working'
    return style.value.status === 'done' ? 'done' : 'error'
  })
  /** What was made last, also when only the finished style before it can be used. */
  const work = computed(() => style.value && styleWork(style.value))
  const isAwaitingPicks = computed(() => wishes.value.arriving > 0)
  const missing = computed(() => Math.max(0, STYLE_MIN_IMAGES - wishes.value.picks.length))

  // The source is false while closed, so opening the same style again counts as a change and takes
  // up its wishes anew.
  watch(
    () => open() && (styleId() ?? 'new'),
    (id) => {
      if (!id) return
      takeUp(styleId() ?? '')
      if (id === 'new') void loadPrice()
      else if (id !== style.value?.id) void load(id)
    },
    { immediate: true },
  )

  /** What was chosen and typed before waits. */
  function takeUp(subject: string): void {
    const isWaiting = waiting.waits(subject)
    isEditing.value = isWaiting && subject !== ''
    stage.value = isWaiting ? 'pick' : 'intro'
    // An existing style with nothing waiting gets its wishes later, in `edit`, because they are
    // filled from the loaded style.
    if (isWaiting || !subject) openWishes(subject)
    if (isEditing.value) void loadPrice()
  }

  function openWishes(subject: string): void {
    // The picks are copied, so that changing the wishes leaves the style's own list alone.
    wishes.value = waiting.open(subject, () => ({
      picks: [...(work.value?.sourceFileNames ?? [])],
      focus: work.value?.focus ?? '',
      saveAsNew: false,
      arriving: 0,
    }))
    void forgetLostPicks(wishes.value)
  }

  /** The library shows sheets like any other picture: this one was deleted there. */
  const isSheetLost = ref(false)
  watch(
    () => style.value?.sheetFileName,
    async (sheet) => {
      isSheetLost.value = false
      if (!sheet) return
      const left = await savedFilesAmong([sheet])
      // The style may have got another sheet during the wait; an answer about the old one is then
      // ignored.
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
    cents.value = await costOf()
  }

  /** Of another try, where one is offered. */
  const retryCents = ref<number | null>(null)
  // The id stays the same while the failure lasts, so further updates of that style don't ask for
  // the price again.
  watch(
    () => (work.value?.status === 'error' || isSheetLost.value ? style.value?.id : undefined),
    async (failedId) => {
      retryCents.value = null
      if (failedId) retryCents.value = await costOf(failedId)
    },
  )

  async function costOf(failedId?: string): Promise<number | null> {
    // A rejected or refused request gives null without a notice: the price is just not known.
    const answer = await api.cost(failedId).catch(() => null)
    return answer?.ok ? answer.cents : null
  }

  async function generate(): Promise<void> {
    const edited = isEditing.value ? style.value : null
    // The last condition matters because without a loaded style the order below would create a new
    // one instead of changing the one being edited.
    if (missing.value > 0 || isAwaitingPicks.value || (isEditing.value && !edited)) return
    const { picks, focus, saveAsNew: asNew } = wishes.value
    const request = { sourceFileNames: picks, focus, locale: currentLanguage.value }
    const made = await order(() =>
      edited ? api.regenerate({ ...request, id: edited.id, asNew }) : api.create(request),
    )
    // After a failure `made` is null and the wishes go on waiting. The id was taken before the
    // wait, so the right form is dropped even if the user has moved on.
    if (made) waiting.drop(edited?.id ?? '')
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
    // Remembered before the wait, and null for a new style. If another style is open when the
    // answer comes, the display stays untouched, but the caller still gets the result.
    const shownId = styleId()
    const answer = await run(ask)
    if (answer && isShown(shownId)) {
      isEditing.value = false
      style.value = answer.style
    }
    return answer && answer.style
  }

  function edit(): void {
    openWishes(style.value?.id ?? '')
    isEditing.value = true
    if (cents.value === null) void loadPrice()
  }

  function awaitPicks(saving: Promise<string[]>): void {
    // The form is held on to: images that arrive after a switch to another style still land where
    // they were picked.
    const chosen = wishes.value
    void awaitFiles(chosen, saving, (names) => {
      chosen.picks = withArrived(chosen.picks, names, STYLE_MAX_IMAGES)
    })
  }

  /** Nobody wants what was chosen and typed any more. */
  function dropWishes(): void {
    // Outside editing this comes to `''`, the key of the new style's form.
    waiting.drop((isEditing.value && style.value?.id) || '')
    isEditing.value = false
  }

  /** Images that were deleted since they were chosen. */
  async function forgetLostPicks(chosen: StyleWishes): Promise<void> {
    const { picks } = chosen
    if (picks.length === 0) return
    const left = await savedFilesAmong(picks)
    // Picks are read again after the wait, and those that weren't asked about stay. If a and b
    // were asked about, b is gone and c came meanwhile, a and c remain.
    chosen.picks = chosen.picks.filter((fileName) => left.has(fileName) || !picks.includes(fileName))
  }

  /** For the next style. */
  function reset(): void {
    // `view` shows the stages of a new style only while `style` is null, and opening doesn't clear
    // it. Waiting wishes are kept.
    isEditing.value = false
    style.value = null
  }

  return {
    style,
    work,
    wishes,
    isEditing,
    isBusy,
    stage,
    cents,
    retryCents,
    view,
    missing,
    isSheetLost,
    generate,
    retry,
    dropAttempt,
    edit,
    dropWishes,
    awaitPicks,
    isAwaitingPicks,
    reset,
  }
}
