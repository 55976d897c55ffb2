import { type ShallowRef, shallowRef } from 'vue'
import { createEditHistory, type EditHistory } from '#interface/base/edit-history.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'

const UNDO_STEPS = 30
/** Changes that follow each other more quickly are one step. */
const UNDO_PAUSE_MS = 350
/** A step of a full post takes up to 40 KB. Beyond this, the format that was left alone longest forgets its steps. */
const HISTORIES_MAX = 100

/** What was done to one format of a post. */
export interface LayoutHistory {
  /** As it was seen last. */
  latest: ShallowRef<SocialTemplate>
  steps: EditHistory<SocialTemplate>
}

/** They last as long as the window, whichever post and page it shows. The latest used stand last. */
const histories = new Map<string, LayoutHistory>()

/** `layout` is what a new one begins with. */
export function layoutHistory(postId: string, format: string, layout: SocialTemplate): LayoutHistory {
  const key = `${postId} ${format}`
  const history = histories.get(key) ?? {
    latest: shallowRef(layout),
    steps: createEditHistory({ maxSteps: UNDO_STEPS, pauseMs: UNDO_PAUSE_MS }),
  }
  histories.delete(key)
  histories.set(key, history)
  const [oldest] = histories.keys()
  if (histories.size > HISTORIES_MAX && oldest !== undefined) histories.delete(oldest)
  return history
}
