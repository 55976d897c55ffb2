/*
 * Runs cut-outs and upscales of library images in the worker and keeps a record of each. A launch
 * checks the source, opens the record and starts the work, then returns the job id with a promise
 * for the file. saveLocalJobResult produces the picture, writes it and settles the record. Callers
 * that don't wait use the start variants, which answer with the id or a failure.
 */
import type { CutoutPayload, LocalJobPayload } from '#bridge/cutout.ts'
import type { UpscalePayload } from '#bridge/upscale.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { completeLocalJob, failLocalJob, startLocalJob } from '#main/generation/local-job-records.ts'
import { failureOf, type Failure } from '#main/media/failure.ts'
import { fitToMediaLimit, resolveMediaFilePath, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { shortMediaId } from '#main/media/media-names.ts'
import { prepareLibraryThumbnail } from '#main/media/thumbnail-cache.ts'
import { removeBackground, upscaleImage } from '#main/media/worker-client.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { CUTOUT_FILE_PREFIX, CUTOUT_MODEL_ID, CUTOUT_QUALITY } from '#shared/media/cutout-recipe.ts'
import { UPSCALE_FILE_PREFIX, UPSCALE_MODEL_ID } from '#shared/media/upscale-recipe.ts'
import { isRecord, trimmedText } from '#shared/records.ts'

export interface LocalJobFile {
  fileName: string
  width: number
  height: number
}

/**
 * An object around the promise, because an async function that returned `done` itself would
 * resolve only after the job.
 */
export interface LocalJob {
  /** The id of its generation record. */
  jobId: string
  /** Settles with the record. */
  done: Promise<LocalJobFile>
}

type Launch<Payload> = (payload: Payload) => Promise<LocalJob>

/** What a finished job hands over to be stored. */
interface LocalJobProduct extends LocalJobFile {
  data: Buffer
  outputFormat?: 'png' | 'jpg'
}

/** Starts removing the background of a library image. Throws when the source can't be one. */
export async function launchCutoutJob(payload: CutoutPayload): Promise<LocalJob> {
  const fileName = trimmedText(payload.fileName)
  if (!fileName) throw failure('errors.local.sourceRequired')
  // Comes before the record is opened, so a missing source throws and leaves no record behind.
  await requireLibraryImage(fileName)
  const jobId = startRecord(payload, fileName, 'Background removal', CUTOUT_MODEL_ID)
  // Not awaited: the work runs on while the caller already gets the id.
  const done = saveLocalJobResult(jobId, async () => {
    const autoCrop = payload.autoCrop === true
    const cutout = await removeBackground(fileName, autoCrop, CUTOUT_QUALITY, payload.keyed === true)
    if (!cutout.ok) throw new Error(cutout.error)
    // The name takes the extension that comes back here, not a fixed png.
    const { data, ext } = await fitToMediaLimit(cutout.data, 'png')
    const { width, height } = cutout
    return { fileName: `${CUTOUT_FILE_PREFIX}${shortMediaId()}.${ext}`, data, width, height }
  })
  return { jobId, done }
}

/** Starts enlarging a library image. */
export async function launchUpscaleJob(payload: UpscalePayload): Promise<LocalJob> {
  const { scale } = payload
  const fileName = trimmedText(payload.fileName) ?? ''
  const sourcePath = await requireLibraryImage(fileName)
  const jobId = startRecord(payload, fileName, `Upscale ×${scale}`, UPSCALE_MODEL_ID)
  const produce = async (): Promise<LocalJobProduct> => {
    const { data, width, height, format } = await upscaleImage(sourcePath, scale)
    // A result in 'jpeg' is named .jpg and recorded as 'jpg'; one in 'png' keeps png for both.
    const ext = format === 'jpeg' ? 'jpg' : format
    const outputFormat = ext === 'jpg' ? 'jpg' : 'png'
    return { fileName: `${UPSCALE_FILE_PREFIX}${shortMediaId()}.${ext}`, data, width, height, outputFormat }
  }
  // Handed over as a callback, so an upscale counts only once its record is complete.
  const count = () => trackTelemetry('create', { kind: `upscale_x${scale}` })
  return { jobId, done: saveLocalJobResult(jobId, produce, count) }
}

/**
 * Waits for the stored file, since returning `done` from an async function resolves with its
 * outcome.
 */
export const runCutoutJob = async (payload: CutoutPayload) => (await launchCutoutJob(payload)).done
export const runUpscaleJob = launchUpscaleJob

/** For requests that don't wait: what fails later stands in the record. */
export const startCutoutJob = startInBackground(launchCutoutJob)
export const startUpscaleJob = startInBackground(launchUpscaleJob)

function startInBackground<Payload>(launch: Launch<Payload>) {
  return async (payload: Payload): Promise<{ ok: true; jobId: string } | Failure> => {
    try {
      const { jobId, done } = await launch(payload)
      // Nobody awaits `done` here, so its rejection would go unhandled; saveLocalJobResult puts
      // the failure in the record before it rejects.
      done.catch(() => {})
      return { ok: true, jobId }
    } catch (error) {
      return failureOf(error)
    }
  }
}

/** The fields of a request from outside that every local job has in common. */
export function validateLocalJobFields(payload: unknown): ({ ok: true } & LocalJobPayload) | Failure {
  const { fileName, recipeId, label, recipeTitle, orchestrationId } = isRecord(payload) ? payload : {}
  if (typeof fileName !== 'string' || !fileName.trim())
    return { ok: false, error: failureSentence('errors.file.invalidName') }
  if (typeof recipeId !== 'string' || !recipeId.trim()) return { ok: false, error: 'Invalid recipe.' }
  // The name goes on untrimmed, since both launches trim it. An orchestrationId must already be a
  // whole number: 7 stays 7, while '7' and 7.5 become null.
  return {
    ok: true,
    fileName,
    recipeId,
    ...(typeof label === 'string' && { label }),
    recipeTitle: typeof recipeTitle === 'string' ? recipeTitle : null,
    orchestrationId: Number.isInteger(orchestrationId) ? Number(orchestrationId) : null,
  }
}

/** Stores what `produce` makes and settles the record with it, or with its failure. */
export async function saveLocalJobResult(
  jobId: string,
  produce: () => Promise<LocalJobProduct>,
  onCompleted?: () => void,
): Promise<LocalJobFile> {
  try {
    const { data, width, height, outputFormat, ...wanted } = await produce()
    // The file comes before the record, so a completed job names a picture that was written. The
    // name used from here on is the one the write returns.
    const written = await writeGeneratedMediaFile(wanted.fileName, data)
    if (!written.ok) throw new Error(written.error)
    const { fileName } = written
    void prepareLibraryThumbnail(fileName)
    // The size goes in as it is: 1024 by 768 is recorded as '1024:768', not reduced to 4:3.
    await patientTransaction(() =>
      completeLocalJob(jobId, { fileName, aspectRatio: `${width}:${height}`, outputFormat }),
    )
    onCompleted?.()
    return { fileName, width, height }
  } catch (error) {
    // The record fails first, then the error goes on, so whoever awaits `done` learns of it too.
    await patientTransaction(() => failLocalJob(jobId, failureOf(error).error))
    throw error
  }
}

async function requireLibraryImage(fileName: string): Promise<string> {
  const source = await resolveMediaFilePath(fileName)
  if (!source.ok) throw failure('errors.missing.image')
  return source.fullPath
}

function startRecord(
  payload: LocalJobPayload,
  sourceFileName: string,
  label: string,
  modelId: string,
): string {
  const { recipeId, recipeTitle, orchestrationId } = payload
  return startLocalJob({
    label: trimmedText(payload.label) ?? label,
    modelId,
    sourceFileName,
    recipeId,
    recipeTitle,
    orchestrationId,
  })
}
