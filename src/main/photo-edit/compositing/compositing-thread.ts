/*
 * Does one blend per thread: the order comes in as worker data, and one message goes back, with
 * the composite or the error's text.
 */
import { parentPort, workerData } from 'node:worker_threads'
import type { CompositeAnswer, CompositeOrder } from './compositing.ts'
import { compositePhotoEdit } from './photo-edit-pixels.ts'

const { base, generated, regions, frame, shown } = workerData as CompositeOrder

const answer: CompositeAnswer = await compositePhotoEdit(base, generated, regions, frame, shown).catch(
  (error: unknown) => ({ error: error instanceof Error ? error.message : String(error) }),
)
parentPort?.postMessage(answer, [])
