import sharp from 'sharp'
import { isQuitting } from '#desktop/life-cycle.ts'
import { flushDatabase, patientTransaction } from '#main/core/database/database.ts'
import { failureOf } from '#main/media/failure.ts'
import { awaitMediaDrive } from '#main/media/media-drive.ts'
import { getMediaDirectory, writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { shortMediaId } from '#main/media/media-names.ts'
import { prepareLibraryThumbnail } from '#main/media/thumbnail-cache.ts'
import { isWholeImage } from '#main/media/whole-image.ts'
import { applyOpenRouterUsage } from '#main/spending/account/cost-log.ts'
import { settlePaidCall } from '#main/spending/account/paid-call.ts'
import type { BoughtImage } from '#main/spending/models/paid-image.ts'
import {
  downloadImage,
  extractOpenRouterFailureReason,
  extractOpenRouterImage,
} from '#main/spending/openrouter/image-answers.ts'
import { parseOpenRouterUsage } from '#shared/account/openrouter-errors.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import type { KeyColorName } from '#shared/generation/key-colors.ts'
import { completeGeneratedImageRow } from '../generation-completions.ts'
import { insertGeneratedImageRow, readGeneratedImageRow } from '../generation-records.ts'
import { type Encoded, finishPicture, seenExtension } from './finish-picture.ts'
import { type FirstCopy, type PictureNote, removeFirstCopy, writeFirstCopy } from './first-copies.ts'
import { keepUnsavedImage } from './unsaved-images.ts'

/** A paid picture that stands in the library. */
export interface PaidPicture {
  /** The record of its paid call. */
  recordId: string
  fileName: string
  ext: string
  /** As it was asked for; a transparent picture has the shape of its subject. */
  aspectRatio: string
}

/** What `store` answers: the file of the record, and whatever else `complete` wants to know. */
interface StoredPicture {
  fileName: string
  ext: string
}

/** What a feature does with the pictures that it buys. */
export interface PictureUse<Details, Stored extends StoredPicture = StoredPicture> {
  /** Stands beside pictures that wait on the disk: an update must still know it. */
  name: string
  /**
   * Gives the picture to whoever ordered it, in one transaction with the settlement of its call. After a restart it
   * runs as well: look whether the picture is still awaited. It may run again when the disk is full.
   */
  complete: (picture: PaidPicture & Stored, details: Details) => void
  /** For the record, when an answer holds no picture and doesn't say why. */
  noImage?: string
  /**
   * Makes something else of the picture than one file as it came, such as a drawing with its preview. Writes under
   * the name `stem`, over what an earlier run may have left there, and answers the file of the record.
   */
  store?: (received: Encoded, stem: string, details: Details) => Promise<Stored>
}

export interface PictureOrder<Details> {
  use: PictureUse<Details>
  /** For `complete`. They are kept as JSON. */
  details: Details
  /** The new file's kind, such as `gen`. */
  namePrefix: string
  /** For a picture whose format nobody can tell. */
  fallbackExt?: 'png' | 'jpg'
  /** The plain background that it was painted on, to be removed. */
  transparentBgColor?: KeyColorName | null
  /** The model was asked to leave the background out. */
  transparentNative?: boolean
  /** Crops a transparent picture to its subject unless told otherwise. */
  transparentAutoCrop?: boolean
}

const uses = new Map<string, PictureUse<unknown>>()

/** To be called while the feature's module loads, so that the start finds it. */
export function definePictureUse<Details, Stored extends StoredPicture = StoredPicture>(
  use: PictureUse<Details, Stored>,
): PictureUse<Details> {
  // A use only ever meets the details and the files that are its own.
  const known = use as unknown as PictureUse<unknown>
  uses.set(use.name, known)
  return known
}

/**
 * The one way from a paid answer into the library. First the picture is written down, then it is finished, stored and
 * given to its feature, and the call is settled: also by the next start, when this run ends too early. Rejects with
 * the sentence that stands in the record when no picture came of the call.
 */
export async function persistGeneratedImageFile<Details>(
  call: BoughtImage,
  order: PictureOrder<Details>,
): Promise<PaidPicture> {
  const recordId = call.logRowId
  let received: Received
  try {
    received = await receivePicture(call, order)
  } catch (error) {
    return failRecord(recordId, failureOf(error).error)
  }
  return finishPaidPicture(received)
}

const NO_IMAGE = failureSentence('errors.picture.none')

interface Received {
  recordId: string
  note: PictureNote
  data: Buffer
  copy: FirstCopy
  /** An earlier run may have stored the file already. */
  again?: boolean
}

async function receivePicture<Details>(
  { data: answer, logRowId: recordId, aspectRatio }: BoughtImage,
  order: PictureOrder<Details>,
): Promise<Received> {
  const image = extractOpenRouterImage(answer)
  if (!image) throw new Error(extractOpenRouterFailureReason(answer) || order.use.noImage || NO_IMAGE)
  const { buffer: data, ext } = await downloadImage(image)
  const note: PictureNote = {
    use: order.use.name,
    details: order.details,
    stem: `${order.namePrefix}-${shortMediaId()}`,
    ext: ext || (order.fallbackExt ?? 'jpg'),
    transparentBgColor: order.transparentBgColor ?? null,
    transparentNative: order.transparentNative ?? false,
    transparentAutoCrop: order.transparentAutoCrop ?? true,
    aspectRatio,
    usage: parseOpenRouterUsage(answer),
    bytes: data.length,
    record: readGeneratedImageRow(recordId),
  }
  return { recordId, note, data, copy: await writeFirstCopy(recordId, data, note) }
}

/** Everything behind the first copy. */
export async function finishPaidPicture(received: Received): Promise<PaidPicture> {
  const { recordId, note, copy } = received
  const use = uses.get(note.use)
  const picture = await storePicture(received, use).catch((error: unknown) => giveUp(received, error))
  try {
    await patientTransaction(() => {
      if (note.record && !readGeneratedImageRow(recordId)) insertGeneratedImageRow(note.record)
      if (note.usage) applyOpenRouterUsage(recordId, note.usage)
      settlePaidCall(recordId, { ok: true })
      if (use) use.complete(picture, note.details)
      else completeGeneratedImageRow(recordId, picture)
    })
  } catch (error) {
    await failRecord(recordId, failureOf(error).error)
  } finally {
    void forget(copy)
  }
  return picture
}

/** What the finished picture would have been, had the library taken it. */
class NotStored extends Error {
  readonly picture: Encoded

  constructor(reason: string, picture: Encoded) {
    super(reason)
    this.picture = picture
  }
}

async function storePicture(
  { recordId, note, data, copy, again = false }: Received,
  use: PictureUse<unknown> | undefined,
): Promise<PaidPicture> {
  const { stem, aspectRatio } = note
  const seen = await seenExtension(data)
  if (seen && !(await isWholeImage(data))) throw failure('errors.picture.incomplete')
  const received = { data, ext: seen ?? note.ext }
  await awaitMediaDrive(getMediaDirectory())
  if (use?.store) return { recordId, aspectRatio, ...(await use.store(received, stem, note.details)) }
  const finished = await finishPicture(received, copy.path, note)
  const written = await writeGeneratedMediaFile(`${stem}.${finished.ext}`, finished.data, {
    overwrite: again,
    ...(finished.data === data && { twin: copy.path }),
  })
  if (!written.ok) throw new NotStored(written.error, finished)
  void prepareLibraryThumbnail(written.fileName)
  const isTransparent = note.transparentNative || note.transparentBgColor !== null
  return {
    recordId,
    fileName: written.fileName,
    ext: finished.ext,
    aspectRatio: (isTransparent && (await pixelRatio(finished.data))) || aspectRatio,
  }
}

async function pixelRatio(image: Buffer): Promise<string | null> {
  const { width, height } = await sharp(image).metadata()
  return width && height ? `${width}:${height}` : null
}

/** The picture can't be finished or stored: it is kept where the user finds it, and the record says where. */
async function giveUp({ recordId, note, data, copy }: Received, error: unknown): Promise<never> {
  // The application ends and has stopped what this picture needed. The next start finishes it.
  if (isQuitting()) return new Promise(() => {})
  const picture = error instanceof NotStored ? error.picture : { data, ext: note.ext }
  const { error: reason } = failureOf(error)
  const told = await keepUnsavedImage(picture.data, `${note.stem}.${picture.ext}`, reason)
  if (told !== reason) return failRecord(recordId, told).finally(() => void forget(copy))
  // It couldn't be kept there either: the first copy stays, and the next start tries again.
  return failRecord(recordId, failureSentence('errors.picture.kept', { reason, path: copy.path }))
}

async function failRecord(recordId: string, reason: string): Promise<never> {
  await patientTransaction(() => settlePaidCall(recordId, { ok: false, error: reason }))
  throw new Error(reason)
}

/** Not before the record would outlive a power cut as well. */
async function forget(copy: FirstCopy): Promise<void> {
  await flushDatabase()
  await removeFirstCopy(copy)
}
