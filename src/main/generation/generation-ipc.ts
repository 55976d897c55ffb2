/*
 * Connects the interface's generation calls to the functions that do the work, after checking the
 * values that arrive. passAnswer is used around startGenerationBatch and deleteGeneratedImage,
 * whose results already say ok or not; tryAnswer goes around lookups and listings that return bare
 * data. Helpers here throw on bad input or a missing record, so those calls belong inside one of
 * the two wrappers.
 */
import { generationMembers, type GenerationBatchRequest } from '#bridge/generation.ts'
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import { passAnswer, tryAnswer } from '#main/core/channel-errors.ts'
import { requireMediaDrive } from '#main/media/media-drive.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import {
  concurrencyState,
  isGenerationPaused,
  setGenerationPaused,
} from '#main/spending/account/spend-guard.ts'
import { failure } from '#shared/failures.ts'
import type { GenerationRecord } from '#shared/generation/generation-records.ts'
import { GENERATION_LOG_PAGE_SIZE } from '#shared/generation/generation-rules.ts'
import { isRecord } from '#shared/records.ts'
import { startGenerationBatch } from './generation-batch.ts'
import { deleteGeneratedImage, listGeneratedImages, markGenerationClientTimeout } from './generation-board.ts'
import { listGenerationLog } from './generation-log.ts'
import { getGeneratedImage, getGeneratedImageByFileName } from './generation-records.ts'
import { prepareGenerationRequest } from './generation-request.ts'
import { repeatGeneration } from './repeat-generation.ts'

/**
 * The batch's own ids are UUIDs of 36 characters and fit well within this.
 */
const MAX_ID_LENGTH = 64

export function registerGenerationIpc(handle: Handle): void {
  registerHandlers(handle, generationMembers, {
    getGenerationPaused: () => ({ ok: true, paused: isGenerationPaused() }),
    setGenerationPaused: (paused) => {
      // Only a literal true pauses; any other value lifts the pause. The answer reads the state
      // back instead of echoing the argument.
      setGenerationPaused(paused === true)
      return { ok: true, paused: isGenerationPaused() }
    },
    getGenerationQueueState: () => ({ ok: true, ...concurrencyState() }),
    startGenerationBatch: (payload) =>
      passAnswer('Failed to start generation.', async () => {
        // Every field is read with care further on: a page's mistake ends as a sentence, not as a paid call.
        const request = (isRecord(payload) ? payload : {}) as unknown as GenerationBatchRequest
        // Preparation is awaited first. The duplicate check and the insert then run together
        // inside startGenerationBatch, so a wait here can't come between them.
        return startGenerationBatch(await prepareGenerationRequest(request))
      }),
    repeatGeneration: (id) =>
      passAnswer('Failed to start generation.', () => repeatGeneration(requireText(id, 'Invalid id.'))),
    getGeneration: (id) =>
      tryAnswer('Failed to load generation.', () => found(getGeneratedImage(requireText(id, 'Invalid id.')))),
    getGenerationByFileName: (fileName) =>
      tryAnswer('Failed to look up generation.', () =>
        found(getGeneratedImageByFileName(requireText(fileName, 'Invalid fileName.'))),
      ),
    clientTimeoutGeneration: (id) =>
      tryAnswer('Failed to update generation.', () =>
        found(markGenerationClientTimeout(requireText(id, 'Invalid id.'))),
      ),
    listGenerations: (page) =>
      tryAnswer('Failed to list generations.', () => {
        // A field of the wrong type becomes undefined and gets the board's default: 48 records,
        // starting from the newest. If only beforeId is dropped, the page holds records strictly
        // older than beforeCreatedAt, without others of that same millisecond.
        const { limit, beforeCreatedAt, beforeId } = isRecord(page) ? page : {}
        const isId = typeof beforeId === 'string' && beforeId.length <= MAX_ID_LENGTH
        return listGeneratedImages({
          limit: typeof limit === 'number' ? limit : undefined,
          beforeCreatedAt: typeof beforeCreatedAt === 'number' ? beforeCreatedAt : undefined,
          beforeId: isId ? beforeId : undefined,
        })
      }),
    listGenerationLog: (query) =>
      tryAnswer('Failed to load generation log.', () => {
        // A page that isn't a number means page 1, and a modelId that isn't a string is passed as
        // null.
        const { page, modelId } = isRecord(query) ? query : {}
        const log = listGenerationLog(
          typeof page === 'number' ? page : 1,
          typeof modelId === 'string' ? modelId : null,
        )
        return { ...log, pageSize: GENERATION_LOG_PAGE_SIZE }
      }),
    deleteGeneration: (id) =>
      passAnswer('Failed to delete.', async () => {
        // The id is checked before the drive is asked for, and a record without a file needs no
        // drive at all.
        const imageId = requireText(id, 'Invalid id.')
        // Its file would be back in the library with the drive.
        if (getGeneratedImage(imageId)?.fileName) await requireMediaDrive(getMediaDirectory())
        return deleteGeneratedImage(imageId)
      }),
  })
}

/**
 * Turns a missing record into a thrown failure, so the caller never gets an answer whose image is
 * null.
 */
function found(image: GenerationRecord | null): { image: GenerationRecord } {
  if (!image) throw failure('errors.missing.picture')
  return { image }
}

/**
 * Blank text is refused, but the value is returned untrimmed: ' abc ' passes and is looked up with
 * its spaces.
 */
function requireText(value: unknown, complaint: string): string {
  if (typeof value !== 'string' || !value.trim()) throw new Error(complaint)
  return value
}
