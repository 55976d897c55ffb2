import { computed, shallowRef } from 'vue'
import type { IpcResult } from '#bridge/ipc-result.ts'

const SAVE_DELAY_MS = 1000
const SAVED_NOTICE_MS = 2000

export type SaveStatus = 'saving' | 'saved' | 'failed' | null

/** Writes what changes, one write at a time, and the last state last. A failed write waits for the next change. */
export function createCanvasSaving(write: () => Promise<IpcResult>) {
  const saveStatus = shallowRef<SaveStatus>(null)
  /** Raised by every change. */
  const revision = shallowRef(0)
  const savedRevision = shallowRef(0)
  let waiting: ReturnType<typeof setTimeout> | undefined
  let notice: ReturnType<typeof setTimeout> | undefined
  let isWriting = false
  let isClosed = false

  function scheduleSave(delayMs = SAVE_DELAY_MS): void {
    if (isClosed) return
    revision.value += 1
    wait(delayMs)
  }

  function wait(delayMs: number): void {
    clearTimeout(waiting)
    clearTimeout(notice)
    saveStatus.value = 'saving'
    waiting = setTimeout(saveNow, delayMs)
  }

  async function saveNow(): Promise<void> {
    clearTimeout(waiting)
    waiting = undefined
    // The write under way sees at its end that there is more.
    if (isWriting) return
    isWriting = true
    saveStatus.value = 'saving'
    const written = revision.value
    const failure = await failureOf(write)
    isWriting = false
    if (isClosed) return
    if (failure !== null) console.error('Auto-save failed:', failure)
    else savedRevision.value = written
    if (revision.value !== written) wait(0)
    else if (failure === null) showSaved()
    else saveStatus.value = 'failed'
  }

  function showSaved(): void {
    saveStatus.value = 'saved'
    notice = setTimeout(() => (saveStatus.value = null), SAVED_NOTICE_MS)
  }

  /** For whoever leaves: writes the change that is still waiting, or that couldn't be written before. */
  async function flushSave(): Promise<void> {
    if (waiting !== undefined || saveStatus.value === 'failed') await saveNow()
  }

  /** From now on another copy may be at work, which a late change here must not overwrite. */
  function stopSaving(): void {
    isClosed = true
    clearTimeout(waiting)
    savedRevision.value = revision.value
  }

  return {
    saveStatus,
    hasUnsaved: computed(() => revision.value !== savedRevision.value),
    scheduleSave,
    flushSave,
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
