import { useDebounceFn } from '@vueuse/core'
import { computed, nextTick, onScopeDispose, shallowRef, watch } from 'vue'
import { createArrivingFiles } from '#interface/media/arriving-files.ts'
import { isFailure } from '#shared/failures.ts'
import { keepSocialPictures } from '#shared/social/social-pictures.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import type { SocialImageLayer, SocialTemplate } from '#shared/social/social-template.ts'
import {
  type LayoutEdit,
  layoutKey,
  type LayoutSaving,
  type LayoutStore,
  postAfterRun,
  saveLayoutEdit,
} from './late-saving.ts'
import { type LayoutHistory, layoutHistory } from './layout-histories.ts'
import { patchLayer } from './template-edits.ts'

const SAVE_PAUSE_MS = 600
/** Who types on makes no pause. */
const MAX_UNSAVED_MS = 3000

interface WorkingCopyOptions {
  store: LayoutStore
  post: () => SocialCreation | null | undefined
  format: () => string
  saved: (post: SocialCreation) => void
  failed: (error: unknown) => void
  /** Every picture that the layout shows: its own pool may hold others soon. */
  pictures: (layout: SocialTemplate) => readonly string[]
  /** The user's last change gave way to another one: it is one step back, here or where it is no longer shown. */
  overtaken: (isShown: boolean) => void
}

/** The layout that the user edits: it is saved by itself, can be undone, and takes in what arrives meanwhile. */
export function useWorkingCopy({
  store,
  post,
  format,
  saved,
  failed,
  pictures,
  overtaken,
}: WorkingCopyOptions) {
  const history = shallowRef<LayoutHistory | null>(null)
  const copy = computed(() => history.value?.latest.value ?? null)
  /** Of the layout that was loaded or sent last. */
  let baseline = ''
  /** What somebody else has stored while a change was on its way: the change replaces it. */
  let covered: SocialTemplate | null = null
  let waiting: LayoutEdit | null = null
  const underway = new Set<LayoutEdit>()
  /** So that a gesture of many small steps is stored once. */
  const flushInPause = useDebounceFn(() => flush(), SAVE_PAUSE_MS, { maxWait: MAX_UNSAVED_MS })
  /** Uploaded pictures on their way to their layers. */
  const arriving = createArrivingFiles()

  const stored = () => post()?.layouts[format()] ?? null

  // Synchronously: a change made just before belongs to the format that was shown then.
  watch(
    [() => post()?.id, format],
    () => {
      void flush()
      load()
    },
    { flush: 'sync', immediate: true },
  )
  watch(
    post,
    (now, before) => {
      if (!now || now.id !== before?.id) return
      rememberOtherFormats(before, now)
      const [layout, earlier] = [now, before].map(({ layouts }) => layouts[format()] ?? null)
      if (layout !== earlier) takeIn(layout ?? null)
    },
    { flush: 'sync' },
  )
  let isOver = false
  onScopeDispose(() => {
    isOver = true
    void flush()
  })

  /** Whatever has changed the layout since it was seen last is one more step. */
  function load(): void {
    const { id } = post() ?? {}
    const layout = stored()
    covered = null
    history.value = id && layout ? layoutHistory(id, format(), layout) : null
    const unsaved = [...underway].findLast(isShown)?.layout
    baseline = layoutKey(unsaved ?? layout, format())
    if (!history.value || !layout) return
    const { latest, steps } = history.value
    if (layoutKey(latest.value, format()) !== baseline) steps.record(latest.value)
    latest.value = unsaved ? withPicturesOf(layout, unsaved) : layout
  }

  /** What changes them now can be taken back once they are shown. */
  function rememberOtherFormats(before: SocialCreation, { id, layouts }: SocialCreation): void {
    for (const [other, layout] of Object.entries(before.layouts)) {
      const isChanged = other !== format() && JSON.stringify(layouts[other]) !== JSON.stringify(layout)
      if (isChanged) layoutHistory(id, other, layout)
    }
  }

  function isShown(edit: Pick<LayoutEdit, 'id' | 'format'>): boolean {
    return edit.id === post()?.id && edit.format === format()
  }

  function takeIn(layout: SocialTemplate | null): void {
    const isSaving = waiting !== null || [...underway].some(isShown)
    const key = layoutKey(layout, format())
    if (!history.value || !layout || (!isSaving && key !== baseline)) return load()
    // What a change on its way was made from is nobody else's.
    if (key !== baseline && ![...underway].some((edit) => isShown(edit) && edit.before === key)) {
      covered = layout
      baseline = key
    }
    show(withPicturesOf(layout, history.value.latest.value))
  }

  function show(layout: SocialTemplate): void {
    if (history.value) history.value.latest.value = layout
  }

  function change(next: SocialTemplate, kind = 'edit'): void {
    const before = copy.value
    if (!before || next === before) return
    show(next)
    if (layoutKey(next, format()) === layoutKey(before, format())) return
    history.value?.steps.record(before, kind)
    save()
  }

  function save(): void {
    const { id } = post() ?? {}
    if (!id || !copy.value) return
    const isChanged = layoutKey(copy.value, format()) !== baseline
    waiting = isChanged ? { id, format: format(), layout: copy.value, before: baseline } : null
    if (waiting) void flushInPause()
    else flushInPause.cancel()
  }

  /** Answers whether everything is stored. */
  async function flush(): Promise<boolean> {
    flushInPause.cancel()
    const edit = waiting
    waiting = null
    if (!edit) return true
    baseline = layoutKey(edit.layout, edit.format)
    underway.add(edit)
    const answer: LayoutSaving = await saveLayoutEdit(store, edit).catch((cause: unknown) => ({
      ok: false,
      error: cause instanceof Error ? cause.message : String(cause),
    }))
    underway.delete(edit)
    if (answer.ok) {
      if (covered && isShown(edit)) history.value?.steps.record(covered)
      covered = null
      saved(answer.creation)
      return true
    }
    // A later change brings this one along.
    const isFollowed = isShown(edit) && (waiting !== null || [...underway].some(isShown))
    if (answer.overtakenBy) {
      saved(answer.overtakenBy)
      // The page passes it on.
      await nextTick()
    } else if (!isFailure(answer.error, 'errors.missing.post')) {
      // That a post was deleted meanwhile is told once, by its editor.
      failed(answer.error)
    }
    if (isFollowed) return false
    if (isShown(edit)) load()
    if (answer.overtakenBy) overtaken(isShown(edit))
    return false
  }

  /** Answers whether everything is stored, also the pictures that were chosen last. */
  async function settle(): Promise<boolean> {
    await arriving.arrived()
    return flush()
  }

  /** An uploaded picture gets to its layer, whatever is shown by then. One that was chosen after it stays. */
  function awaitPicture(layer: SocialImageLayer, saving: Promise<string[]>): void {
    const place = { id: post()?.id ?? '', format: format() }
    // The picker says why none came.
    arriving.add(saving, 1, async ([uploaded]) => {
      if (uploaded) await takePicture(place, layer, uploaded).catch(failed)
    })
  }

  async function takePicture(
    place: Pick<LayoutEdit, 'id' | 'format'>,
    { id: layerId, fileName }: SocialImageLayer,
    uploaded: string,
  ): Promise<void> {
    const free = await postAfterRun(store, place.id)
    if (!free) return
    const isHere = isShown(place) && !isOver
    const layout = isHere ? copy.value : free.layouts[place.format]
    const layer = layout?.layers.find(({ id }) => id === layerId)
    if (!layout || layer?.type !== 'image' || layer.fileName !== fileName) return
    const next = patchLayer(layout, layerId, 'image', { fileName: uploaded })
    if (isHere) return change(next, 'picture')
    const answer = await store.saveLayout(place.id, place.format, next)
    if (answer.ok) saved(answer.creation)
    else failed(answer.error)
  }

  function travel(direction: 'undo' | 'redo'): void {
    if (!history.value || !copy.value) return
    const { steps } = history.value
    const now = layoutKey(copy.value, format())
    let step = steps[direction](copy.value)
    // A change and its opposite, made quickly, are a step that leads nowhere.
    while (step && layoutKey(step, format()) === now) step = steps[direction](step)
    if (!step) return
    // Models may have put other pictures into its places since.
    const kept = keepSocialPictures(step, pictures(step), pictures(copy.value))
    show(withPicturesOf(copy.value, kept))
    save()
  }

  return {
    layout: computed({
      get: () => copy.value,
      set: (next) => next && change(next),
    }),
    flush,
    settle,
    awaitPicture,
    undo: () => travel('undo'),
    redo: () => travel('redo'),
    canUndo: computed(() => history.value?.steps.canUndo() ?? false),
    canRedo: computed(() => history.value?.steps.canRedo() ?? false),
  }
}

/** Which pictures there are is the main process's knowledge: no edit and no step back may change it. */
function withPicturesOf(source: SocialTemplate, layout: SocialTemplate): SocialTemplate {
  const { pool, pendingSlots, pendingError } = source
  const isSame =
    JSON.stringify([pool, pendingSlots, pendingError]) ===
    JSON.stringify([layout.pool, layout.pendingSlots, layout.pendingError])
  if (isSame) return layout
  const { pool: _pool, pendingSlots: _slots, pendingError: _error, ...design } = layout
  return {
    ...design,
    ...(pool && { pool }),
    ...(pendingSlots && { pendingSlots }),
    ...(pendingError && { pendingError }),
  }
}
