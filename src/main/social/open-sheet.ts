import { socialWritingMembers } from '#bridge/social.ts'
import { onNote } from '#desktop/messages.ts'
import { idOrNull } from './social-requests.ts'

/** The post that somebody is just setting a layer of. */
let edited: string | null = null
/** How often layouts have been saved from there. */
let edits = 0
/** Whoever writes pauses sooner, and then it is saved. */
const PAUSE_MS = 4_000
const PATIENCE_MS = 30_000
/** By post: what waits until they have finished. */
const waiting = new Map<string, (isFree: boolean) => void>()

/** The window tells it. A window that is gone has no sheet open. */
export function listenToSheets(): void {
  const close = () => tellOpenSheet(null)
  onNote(socialWritingMembers.socialTellOpenSheet.channel, ({ window }, id) => {
    for (const event of ['closed', 'crashed'] as const) window.off(event, close).once(event, close)
    tellOpenSheet(idOrNull(id))
  })
}

export function tellOpenSheet(postId: string | null): void {
  edited = postId
  for (const id of waiting.keys()) if (id !== postId) endWait(id, true)
}

/** Answers at once, or when the sheet is closed; false when something else has begun on the post by then. */
export function sheetClosed(postId: string): Promise<boolean> {
  if (edited !== postId) return Promise.resolve(true)
  return new Promise((resolve) => waiting.set(postId, resolve))
}

export function noteEdit(): void {
  edits += 1
}

/**
 * For work that somebody elsewhere has ordered: it closes the sheet, and what is typed next would go nowhere. False when
 * the editing doesn't end.
 */
export async function editingPaused(postId: string): Promise<boolean> {
  const giveUpAt = Date.now() + PATIENCE_MS
  const isOpen = () => edited === postId
  while (isOpen()) {
    if (Date.now() >= giveUpAt) return false
    const before = edits
    await new Promise((resolve) => setTimeout(resolve, PAUSE_MS))
    if (edits === before) return true
  }
  return true
}

/** Something else begins on the post. */
export function dropWait(postId: string): void {
  endWait(postId, false)
}

function endWait(postId: string, isFree: boolean): void {
  waiting.get(postId)?.(isFree)
  waiting.delete(postId)
}
