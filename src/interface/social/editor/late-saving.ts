import { useLocalStorage } from '@vueuse/core'
import type { SocialPostAnswer } from '#bridge/social.ts'
import {
  isSocialPostBusy,
  sanitizeSocialCreationLayout,
  type SocialCreation,
} from '#shared/social/social-posts.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import type { useSocialStore } from '../use-social-store.ts'
import { layoutHistory } from './layout-histories.ts'

/**
 * The same for two layouts that look the same, however they were written down. Pictures on their way don't count:
 * they are the main process's.
 */
export function layoutKey(layout: SocialTemplate | null | undefined, format: string): string {
  if (!layout) return ''
  const { pool: _pool, pendingSlots: _slots, pendingError: _error, ...design } = layout
  // A stored layout is called after its post.
  return JSON.stringify(sanitizeSocialCreationLayout({ ...design, id: 'layout' }, format))
}

export interface LayoutEdit {
  id: string
  format: string
  layout: SocialTemplate
  /** `layoutKey` of the layout that was changed. */
  before: string
}

/** What came of it. `overtakenBy` is the post with another change that was stored first. */
export type LayoutSaving = SocialPostAnswer & { overtakenBy?: SocialCreation }

export type LayoutStore = Pick<ReturnType<typeof useSocialStore>, 'saveLayout' | 'getCreation' | 'onChanged'>

/**
 * Changes that aren't stored yet, the oldest first. They outlive a window that closes while a review holds one back.
 */
const unsaved = useLocalStorage<LayoutEdit[]>('vellumtide.layoutEdits.v1', [], {
  flush: 'sync',
  shallow: true,
  listenToStorageChanges: false,
  writeDefaults: false,
})
/** By an earlier window. */
let left = unsaved.value

function forgetEdit(edit: LayoutEdit): void {
  unsaved.value = unsaved.value.filter((other) => other !== edit)
}

/**
 * Saves what an earlier window had no time for. Where the post has been changed since, it is one step back; answers
 * whether there is such a post.
 */
export async function saveLeftEdits(store: LayoutStore): Promise<boolean> {
  const edits = left
  left = []
  let isOvertaken = false
  for (const edit of edits) {
    const { id, format, layout, before } = edit
    const free = await postAfterRun(store, id)
    const stored = free?.layouts[format]
    const key = layoutKey(stored, format)
    if (stored && key === before) {
      const answer = await store.saveLayout(id, format, layout)
      if (!answer.ok) continue
    } else if (stored && key !== layoutKey(layout, format)) {
      layoutHistory(id, format, stored).steps.record(layout)
      isOvertaken = true
    }
    forgetEdit(edit)
  }
  return isOvertaken
}

/** The latest change of each format that is on its way: the next one follows it. */
const latestSavings = new Map<string, Promise<LayoutSaving>>()

/**
 * Saves a layout. When the last picture of a post has arrived, a review of it begins by itself, and refuses what the
 * user is just changing: then the change waits, and counts if the review has left the layout as it was.
 */
export async function saveLayoutEdit(store: LayoutStore, edit: LayoutEdit): Promise<LayoutSaving> {
  unsaved.value = [...unsaved.value, edit]
  const place = `${edit.id} ${edit.format}`
  const saving = saveAfter(latestSavings.get(place), store, edit)
  latestSavings.set(place, saving)
  try {
    return await saving
  } finally {
    if (latestSavings.get(place) === saving) latestSavings.delete(place)
    forgetEdit(edit)
  }
}

async function saveAfter(
  earlier: Promise<LayoutSaving> | undefined,
  store: LayoutStore,
  edit: LayoutEdit,
): Promise<LayoutSaving> {
  const outcome = earlier && (await earlier.catch(() => null))
  // It was made from what gave way.
  return outcome?.overtakenBy ? outcome : sendLayoutEdit(store, edit)
}

async function sendLayoutEdit(store: LayoutStore, edit: LayoutEdit): Promise<LayoutSaving> {
  const { id, format, layout, before } = edit
  const answer = await store.saveLayout(id, format, layout)
  if (answer.ok) return answer
  const free = await postAfterRun(store, id)
  if (!free) return answer
  if (layoutKey(free.layouts[format], format) !== before) return { ...answer, overtakenBy: free }
  return store.saveLayout(id, format, layout)
}

/** As it is once nobody works on it any more; null when it is gone. */
export function postAfterRun(store: LayoutStore, id: string): Promise<SocialCreation | null> {
  return new Promise((resolve) => {
    const stop = store.onChanged((changed) => {
      if (changed === id) void look()
    })
    void look()

    async function look(): Promise<void> {
      const answer = await store.getCreation(id).catch(() => null)
      if (answer?.ok && isSocialPostBusy(answer.creation)) return
      stop()
      resolve(answer?.ok ? answer.creation : null)
    }
  })
}
