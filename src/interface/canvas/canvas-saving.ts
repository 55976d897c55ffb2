import { computed, shallowRef } from 'vue'
import type { IpcResult } from '#bridge/ipc-result.ts'

const SAVE_DELAY_MS = 1000
/** Who types on makes no pause. */
const MAX_UNSAVED_MS = 3000
const SAVED_NOTICE_MS = 2000

export type SaveStatus = 'saving' | 'saved' | 'failed' | null

/**
 * Writes what changes once it pauses, or soon anyway: one write at a time, and the last state last. A failed write waits
 * for the next change.
 */
export function createCanvasSaving(write: () => Promise<IpcResult>) {
  const saveStatus = shallowRef<SaveStatus>(null)
  /** Raised by every change. */
  const revision = shallowRef(0)
  const savedRevision = shallowRef(0)
  const hasUnsaved = computed(() => revision.value !== savedRevision.value)
  let waiting: ReturnType<typeof setTimeout> | undefined
  /** Runs from the first change that no write has taken along. */
  let latest: ReturnType<typeof setTimeout> | undefined
  let notice: ReturnType<typeof setTimeout> | undefined
  let isWriting = false
  /** The next write was due while one was under way. */
  let isOverdue = false
  let isClosed = false

  function scheduleSave(delayMs = SAVE_DELAY_MS): void {
    if (isClosed) return
    revision.value += 1
    clearTimeout(waiting)
    clearTimeout(notice)
    saveStatus.value = 'saving'
    waiting = setTimeout(saveNow, delayMs)
    latest ??= setTimeout(saveNow, MAX_UNSAVED_MS)
  }

  async function saveNow(): Promise<void> {
    stopWaiting()
    isOverdue = isWriting
    if (isWriting) return
    isWriting = true
    saveStatus.value = 'saving'
    const written = revision.value
    const failure = await failureOf(write)
    isWriting = false
    if (isClosed) return
    if (failure !== null) console.error('Auto-save failed:', failure)
    else savedRevision.value = written
    if (isOverdue) void saveNow()
    // Otherwise what has changed since waits for its own time.
    else if (revision.value === written) showOutcome(failure === null)
  }

  function stopWaiting(): void {
    clearTimeout(waiting)
    clearTimeout(latest)
    waiting = latest = undefined
  }

  function showOutcome(isSaved: boolean): void {
    saveStatus.value = isSaved ? 'saved' : 'failed'
    if (isSaved) notice = setTimeout(() => (saveStatus.value = null), SAVED_NOTICE_MS)
  }

  /** For whoever leaves: writes the change that is still waiting, or that couldn't be written before. */
  async function flushSave(): Promise<void> {
    if (waiting !== undefined || saveStatus.value === 'failed') await saveNow()
  }

  /** For a page that ends: nothing could follow a write that is under way. */
  function saveAtEnd(): void {
    if (hasUnsaved.value) void failureOf(write)
  }

  /** From now on another copy may be at work, which a late change here must not overwrite. */
  function stopSaving(): void {
    isClosed = true
    stopWaiting()
    savedRevision.value = revision.value
  }

  return {
    saveStatus,
    hasUnsaved,
    scheduleSave,
    flushSave,
    saveAtEnd,
    stopSaving,
  }
}

async function failureOf(write: () => Promise<IpcResult>): Promise<unknown> {
  try {
    const answer = await write()
    return answer.ok ? null : answer.error
  } catch (error) {
    return error
  }
}
