/*
 * Hands each blend to a fresh worker and turns its answer into a result or a thrown error. The
 * order travels as worker data, the answer returns as a message, and the thread is terminated
 * however the wait ends.
 */
import { Worker } from 'node:worker_threads'
import { createSlots } from '#main/core/call-slots.ts'
import { failure } from '#shared/failures.ts'
import type { PhotoEditFrame, PhotoEditRegion } from '#shared/photo-edit/photo-edit.ts'
import { AS_IT_IS, type PhotoEditComposite, type ShownAs } from './photo-edit-pixels.ts'

export interface CompositeOrder {
  base: Uint8Array
  generated: Uint8Array
  regions: readonly PhotoEditRegion[]
  frame: PhotoEditFrame | null
  shown: ShownAs
}

export type CompositeAnswer = PhotoEditComposite | { error: string }

const THREAD_PROGRAM = new URL(
  import.meta.url.endsWith('.ts') ? './compositing-thread.ts' : './compositing-thread.js',
  import.meta.url,
)

/** A large canvas takes some hundred megabytes while it is blended. */
const slots = createSlots(1)

/** `compositePhotoEdit` in a thread of its own, which goes with its memory: no window waits meanwhile. */
export function compositeInThread(
  base: Uint8Array,
  generated: Uint8Array,
  regions: readonly PhotoEditRegion[],
  frame: PhotoEditFrame | null,
  shown: ShownAs = AS_IT_IS,
): Promise<PhotoEditComposite & { buffer: Buffer }> {
  return slots.run(async () => {
    const answer = await runThread({ base, generated, regions, frame, shown })
    if ('error' in answer) throw new Error(answer.error)
    const { buffer, byteOffset, length } = answer.buffer
    // A message brings bytes as a plain `Uint8Array`. This wraps the same memory without a copy;
    // offset and length matter where the view covers only part of it.
    return { ...answer, buffer: Buffer.from(buffer, byteOffset, length) }
  })
}

function runThread(workerData: CompositeOrder): Promise<CompositeAnswer> {
  const thread = new Worker(THREAD_PROGRAM, { workerData })
  return new Promise<CompositeAnswer>((resolve, reject) => {
    thread.once('message', resolve)
    thread.once('error', reject)
    // After an answer this does nothing, as a promise settles once. It counts when the thread ends
    // without a word, which would otherwise leave the caller waiting.
    thread.once('exit', () => reject(failure('errors.photo.blend')))
  }).finally(() => void thread.terminate())
}
