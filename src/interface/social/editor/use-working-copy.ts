import { computed, nextTick, onScopeDispose, shallowRef, watch } from 'vue'
import { createEditHistory } from '#interface/base/edit-history.ts'
import { pinSocialPictures } from '#shared/social/social-pictures.ts'
import { isSocialPostBusy, type SocialCreation } from '#shared/social/social-posts.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import {
  type LayoutEdit,
  layoutKey,
  type LayoutSaving,
  type LayoutStore,
  saveLayoutEdit,
} from './late-saving.ts'

const SAVE_PAUSE_MS = 600
const UNDO_STEPS = 30
/** Changes that follow each other more quickly are one step. */
const UNDO_PAUSE_MS = 350

interface WorkingCopyOptions {
  store: LayoutStore
  post: () => SocialCreation | null | undefined
  format: () => string
  saved: (post: SocialCreation) => void
  failed: (error: unknown) => void
  /** Every picture that the layout shows: its own pool may hold others soon. */
  pictures: (layout: SocialTemplate) => readonly string[]
  /** The user's last change gave way to another one. It may be one step back from what is shown now. */
  overtaken: (canUndo: boolean) => void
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
  const copy = shallowRef<SocialTemplate | null>(null)
  const history = createEditHistory<SocialTemplate>({ maxSteps: UNDO_STEPS, pauseMs: UNDO_PAUSE_MS })
  /** Of the layout that was loaded or sent last. */
  let baseline = ''
  let waiting: LayoutEdit | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  const underway = new Set<LayoutEdit>()
  /** What models have changed since the editor was opened, by format: each change can be taken back. */
  let beforeModels: Record<string, SocialTemplate[]> = {}

  const stored = () => post()?.layouts[format()] ?? null

  // Synchronously: a change made just before belongs to the format that was shown then.
  watch(
    [() => post()?.id, format],
    ([id], [before]) => {
      void flush()
      if (id !== before) beforeModels = {}
      load()
    },
    { flush: 'sync', immediate: true },
  )
  watch(
    post,
    (now, before) => {
      if (!now || now.id !== before?.id) return
      if (isSocialPostBusy(before)) rememberModelChanges(before, now)
      const [layout, earlier] = [now, before].map(({ layouts }) => layouts[format()] ?? null)
      if (layout !== earlier) takeIn(layout ?? null)
    },
    { flush: 'sync' },
  )
  onScopeDispose(() => void flush())

  function load(): void {
    copy.value = stored()
    baseline = layoutKey(copy.value, format())
    forgetSteps()
  }

  /** Those of the user. What models did can still be taken back. */
  function forgetSteps(): void {
    history.forget()
    const now = layoutKey(copy.value, format())
    for (const layout of beforeModels[format()] ?? []) {
      if (layoutKey(layout, format()) !== now) history.record(layout)
    }
  }

  function rememberModelChanges(before: SocialCreation, { layouts }: SocialCreation): void {
    for (const [id, layout] of Object.entries(before.layouts)) {
      if (layoutKey(layouts[id], id) === layoutKey(layout, id)) continue
      const shown = pinSocialPictures(layout, pictures(layout))
      beforeModels[id] = [...(beforeModels[id] ?? []), shown]
    }
  }

  function isShown(edit: LayoutEdit): boolean {
    return edit.id === post()?.id && edit.format === format()
  }

  function takeIn(layout: SocialTemplate | null): void {
    const isSaving = waiting !== null || [...underway].some(isShown)
    const isOwn = isSaving || layoutKey(layout, format()) === baseline
    if (!isOwn || !layout || !copy.value) return load()
    copy.value = withPicturesOf(layout, copy.value)
  }

  function change(next: SocialTemplate): void {
    const before = copy.value
    if (!before || next === before) return
    copy.value = next
    if (layoutKey(next, format()) === layoutKey(before, format())) return
    history.record(before, 'edit')
    save()
  }

  /** After a pause, so that a gesture of many small steps is stored once. */
  function save(): void {
    clearTimeout(timer)
    const { id } = post() ?? {}
    if (!id || !copy.value) return
    const isChanged = layoutKey(copy.value, format()) !== baseline
    waiting = isChanged ? { id, format: format(), layout: copy.value, before: baseline } : null
    if (waiting) timer = setTimeout(() => void flush(), SAVE_PAUSE_MS)
  }

  /** Answers whether everything is stored. */
  async function flush(): Promise<boolean> {
    clearTimeout(timer)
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
      saved(answer.creation)
      return true
    }
    if (answer.overtakenBy) {
      saved(answer.overtakenBy)
      // The page passes it on.
      await nextTick()
    } else {
      failed(answer.error)
    }
    const isFree = isShown(edit) && !waiting && ![...underway].some(isShown)
    if (isFree) load()
    if (answer.overtakenBy) {
      if (isFree) history.record(edit.layout)
      overtaken(isFree)
    }
    return false
  }

  function travel(direction: 'undo' | 'redo'): void {
    if (!copy.value) return
    const now = layoutKey(copy.value, format())
    let step = history[direction](copy.value)
    // A change and its opposite, made quickly, are a step that leads nowhere.
    while (step && layoutKey(step, format()) === now) step = history[direction](step)
    if (!step) return
    copy.value = withPicturesOf(copy.value, step)
    save()
  }

  return {
    layout: computed({
      get: () => copy.value,
      set: (next) => next && change(next),
    }),
    flush,
    forgetSteps,
    /** The editor closes. */
    forgetAll(): void {
      beforeModels = {}
      forgetSteps()
    },
    undo: () => travel('undo'),
    redo: () => travel('redo'),
    canUndo: computed(() => history.canUndo()),
    canRedo: computed(() => history.canRedo()),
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
