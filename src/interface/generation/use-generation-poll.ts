import { until } from '@vueuse/core'
import { onScopeDispose, ref } from 'vue'
import { isFailure } from '#shared/failures.ts'
import { type GenerationRecord, isTerminalGenerationStatus } from '#shared/generation/generation-records.ts'
import { CLIENT_TIMEOUT_ERROR } from '#shared/generation/generation-rules.ts'
import { announce } from '#interface/base/announcements.ts'
import { keptFailureText } from '#interface/base/failure-text.ts'
import { bridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import { generationAltText } from './generation-texts.ts'
import { type GenerationSeed, startedGeneration } from './started-generation.ts'

const NOT_FOUND_LIMIT = 3
/** People watch its figure grow. */
const DOWNLOAD_INTERVAL_MS = 1000
/** Work that fails at once has settled before its id is known here, and nobody heard of it. */
const FIRST_READ_MS = 300

/**
 * Nearly three hours. Of a large canvas run only some pictures are made at once, and whoever gave up those that wait, on
 * whatever page, would pay for them all the same. The main process itself ends a call that takes too long.
 */
export const QUEUED_POLL_ATTEMPTS = 2000

interface PollOptions {
  /** How often a record is read before it is given up. */
  maxAttempts?: number
  /** The longest wait before each read: the main process tells earlier when a record settled. */
  intervalMs?: number
  /** Ends every poll with the screen that began it; otherwise they run on to their end. */
  stopWithScope?: boolean
}

/** Follows generations until nothing more will come of them. Call it while a component is set up. */
export function useGenerationPoll(options: PollOptions = {}) {
  const { maxAttempts = 200, intervalMs = 5000, stopWithScope = false } = options
  const canceled = new AbortController()
  const { signal } = canceled
  if (stopWithScope) onScopeDispose(() => canceled.abort())

  /** `onSettled` gets the record once; after a cancellation never. `onWaiting` hears of what holds it up. */
  async function poll(
    id: string,
    seed: GenerationSeed,
    onSettled: (record: GenerationRecord) => void,
    onWaiting?: (record: GenerationRecord) => void,
  ): Promise<void> {
    if (signal.aborted) return
    const alarm = listenForSettling(id, signal)
    try {
      const record =
        (await readUntilSettled(id, alarm, onWaiting)) ??
        (await unlessCanceled(read(id))) ??
        (await unlessCanceled(closeAsTimedOut(id))) ??
        timedOut(id, seed)
      announceSettled(record)
      onSettled(record)
    } catch (error) {
      if (error !== signal.reason) throw error
    } finally {
      alarm.stop()
    }
  }

  /** Nothing when the record is missing, or when it takes longer than anybody waits. */
  async function readUntilSettled(
    id: string,
    alarm: SettlingAlarm,
    onWaiting?: (record: GenerationRecord) => void,
  ): Promise<GenerationRecord | undefined> {
    let notFound = 0
    let wasWaiting = false
    let waitMs = Math.min(FIRST_READ_MS, intervalMs)
    for (let attempt = 0; attempt < maxAttempts && notFound < NOT_FOUND_LIMIT; attempt += 1) {
      await unlessCanceled(alarm.wait(waitMs))
      const answer = await unlessCanceled(bridge.getGeneration(id).catch(unreadable))
      if (answer.ok && isTerminalGenerationStatus(answer.image.status)) return answer.image
      const isWaiting = answer.ok && answer.image.modelDownload !== undefined
      if (answer.ok && (isWaiting || wasWaiting)) onWaiting?.(answer.image)
      // A large download on a slow line is no reason to give up.
      if (isWaiting) attempt = 0
      wasWaiting = isWaiting
      waitMs = isWaiting ? DOWNLOAD_INTERVAL_MS : intervalMs
      if (answer.ok) notFound = 0
      else if (isFailure(answer.error, 'errors.missing.picture')) notFound += 1
    }
    return undefined
  }

  async function unlessCanceled<Value>(work: Promise<Value>): Promise<Value> {
    const value = await work
    signal.throwIfAborted()
    return value
  }

  return { poll }
}

interface SettlingAlarm {
  /** Ends early when the record settles, also when it did since the last wait. */
  wait: (longestMs: number) => Promise<void>
  stop: () => void
}

function listenForSettling(id: string, signal: AbortSignal): SettlingAlarm {
  const settled = ref(false)
  const wake = () => (settled.value = true)
  const stopListening = bridge.onGenerationSettled((event) => {
    if (event.id === id) wake()
  })
  signal.addEventListener('abort', wake)

  return {
    async wait(longestMs) {
      await until(settled).toBe(true, { timeout: longestMs, flush: 'sync' })
      settled.value = false
    },
    stop() {
      stopListening()
      signal.removeEventListener('abort', wake)
    },
  }
}

function announceSettled(record: GenerationRecord): void {
  const { id, status, error } = record
  const text =
    status === 'completed'
      ? translate('imageTile.finished', { text: generationAltText(record) })
      : [translate('imageTile.failed'), error && keptFailureText(error)].filter(Boolean).join('. ')
  announce(text, id)
}

function unreadable(error: unknown) {
  console.error('Poll error:', error)
  return { ok: false as const, error: 'Generation read failed.' }
}

async function read(id: string): Promise<GenerationRecord | undefined> {
  const answer = await bridge.getGeneration(id).catch(() => undefined)
  return answer?.ok && isTerminalGenerationStatus(answer.image.status) ? answer.image : undefined
}

async function closeAsTimedOut(id: string): Promise<GenerationRecord | undefined> {
  const answer = await bridge.clientTimeoutGeneration(id).catch(() => undefined)
  return answer?.ok ? answer.image : undefined
}

function timedOut(id: string, seed: GenerationSeed): GenerationRecord {
  const now = Date.now()
  return {
    ...startedGeneration(id, seed),
    status: 'failed',
    error: CLIENT_TIMEOUT_ERROR,
    updatedAt: now,
    settledAt: now,
  }
}
