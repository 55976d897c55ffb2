/*
 * Keeps small copies of images on disk, each named by a hash of its source's fingerprint and the
 * normalized options. A request computes that key, joins a run already under way for it or looks
 * for the file, and transforms the image only on a miss. Beside a thumbnail lies a JSON note with
 * its measurements, tied to it by modification time, so that a hit needs no decoding. No index
 * exists: whoever wants to delete a thumbnail must compute its key again from the source as it
 * stands on disk.
 */
import { createHash } from 'node:crypto'
import { mkdir, readdir, readFile, rm, stat } from 'node:fs/promises'
import { join, resolve } from 'node:path'
import sharp from 'sharp'
import { userDataPath } from '#desktop/app.ts'
import { createSlots } from '#main/core/call-slots.ts'
import { isRecord, parseJsonOrNull } from '#shared/records.ts'
import { writeFileAtomic } from './atomic-write.ts'
import { PICTURE_INPUT } from './encode-for-library.ts'
import { failureOf, type Failure } from './failure.ts'
import { statMediaFiles } from './file-statuses.ts'
import {
  DEFAULT_THUMB_FORMAT,
  DEFAULT_THUMB_MAX_DIMENSION,
  DEFAULT_THUMB_QUALITY,
  IMAGE_OUTPUT_QUALITIES,
  mimeTypeForFormat,
  normalizeOptions,
  stripBuffer,
  transformImageOrThrow,
  type ImageOutputFormat,
  type ImageRecord,
  type ImageTransformInput,
  type ImageTransformOptions,
} from './image-transforms.ts'
import { resolveMediaFilePath } from './media-folder.ts'

/** A change of the files' content or names needs a new one. */
const CACHE_VERSION = 1
export const THUMBNAIL_CONCURRENCY = 2
export const DEFAULT_THUMBNAIL_OPTIONS = {
  format: DEFAULT_THUMB_FORMAT,
  quality: DEFAULT_THUMB_QUALITY,
  thumbMaxDimension: DEFAULT_THUMB_MAX_DIMENSION,
} as const

export type ThumbnailOptions = Partial<Omit<ImageTransformOptions, 'thumb'>>
export type ThumbnailResult =
  | { ok: true; thumb: ImageRecord & { fullPath: string; cacheKey: string; created: boolean } }
  | Failure

/**
 * One limit for both: the transforms in `findOrCreate` and whatever callers do with a slot taken
 * through the two exports below.
 */
const slots = createSlots(THUMBNAIL_CONCURRENCY)
export const { acquire: acquireThumbnailSlot, release: releaseThumbnailSlot } = slots

/**
 * Runs that have not settled yet, by cache key. Those who join one get its very result, `created:
 * true` included.
 */
const inFlight = new Map<string, Promise<ThumbnailResult>>()

/** GIF and SVG files are shown as they are. */
export function canCreateImageThumbnail(fileName: string): boolean {
  return /\.(png|jpe?g|webp)$/i.test(fileName)
}

export async function getOrCreateImageThumbnail(
  input: ImageTransformInput,
  options: ThumbnailOptions = {},
): Promise<ThumbnailResult> {
  try {
    const place = await thumbnailPathForInput(input, options)
    // No `await` may come between this lookup and the `set` below. Otherwise two requests with the
    // same key could both find nothing, and both would transform the image and write the same
    // file.
    const shared = inFlight.get(place.cacheKey)
    // Awaited inside the `try`, so that a rejection of the shared run becomes a failure for
    // everyone who joined it.
    if (shared) return await shared
    // The entry goes after a failure too, so the next request tries again instead of meeting the
    // old error. The callback runs later than the `set` below, even if the run ends quickly.
    const result = findOrCreate(input, place).finally(() => inFlight.delete(place.cacheKey))
    inFlight.set(place.cacheKey, result)
    return await result
  } catch (error) {
    return failureOf(error)
  }
}

/** For a file that has just been written. Nobody waits for it, and the file is fine without it. */
export async function prepareLibraryThumbnail(fileName: string): Promise<void> {
  const source = canCreateImageThumbnail(fileName) && (await resolveMediaFilePath(fileName))
  // `false` for a kind of file that gets no thumbnail, a failure for a name that could not be
  // resolved. Both end here without a log entry.
  if (!source || !source.ok) return
  const thumbnail = await getOrCreateImageThumbnail({ kind: 'path', path: source.fullPath })
  if (!thumbnail.ok) console.error('[thumbnail]', fileName, thumbnail.error)
}

interface ThumbnailPlace {
  cacheKey: string
  /** The options as they went into the key. */
  options: Required<ImageTransformOptions>
  folder: string
  fullPath: string
}

async function findOrCreate(
  input: ImageTransformInput,
  { cacheKey, options, folder, fullPath }: ThumbnailPlace,
): Promise<ThumbnailResult> {
  const cached = await readCachedThumbnail(fullPath, options.format)
  if (cached) return { ok: true, thumb: { ...cached, fullPath, cacheKey, created: false } }
  // Only the transform takes up a slot. The lookup before it and the writes after it run outside
  // the limit.
  const made = await slots.run(() => transformImageOrThrow(input, options))
  await mkdir(folder, { recursive: true })
  await writeFileAtomic(fullPath, made.buffer, { flush: false })
  const image = stripBuffer(made)
  // The time is read back from the finished file, so the note has to come second. If the process
  // ends between the two writes, the next reader finds a thumbnail without a note and measures it.
  await writeSidecar(fullPath, (await stat(fullPath)).mtimeMs, image)
  return { ok: true, thumb: { ...image, fullPath, cacheKey, created: true } }
}

export async function thumbnailPathForInput(
  input: ImageTransformInput,
  options: ThumbnailOptions,
): Promise<ThumbnailPlace> {
  const key = await thumbnailCacheKeyForInput(input, options)
  const folder = thumbnailFolder()
  return { ...key, folder, fullPath: join(folder, `${key.cacheKey}.${key.options.format}`) }
}

/** A source that changes gets another key, so that no outdated thumbnail is ever shown. */
export async function thumbnailCacheKeyForInput(
  input: ImageTransformInput,
  options: ThumbnailOptions,
): Promise<Pick<ThumbnailPlace, 'cacheKey' | 'options'>> {
  // Defaults are filled in before hashing, so `{}` and `{ quality: DEFAULT_THUMB_QUALITY }` lead
  // to the same file. `thumb` stands last, where no option can override it.
  const normalized = normalizeOptions({ ...DEFAULT_THUMBNAIL_OPTIONS, ...options, thumb: true })
  const fingerprint = await sourceFingerprint(input)
  // Since the version is hashed too, raising it makes older files unreachable by key. They stay on
  // disk until the folder is cleared.
  const identity = stableJson({ version: CACHE_VERSION, fingerprint, options: normalized })
  return { cacheKey: sha256(identity), options: normalized }
}

/**
 * A buffer is known by its content and names, a path by place, size and time without reading the
 * file. Equal files at two paths therefore get a thumbnail each.
 */
async function sourceFingerprint(input: ImageTransformInput): Promise<object> {
  if (input.kind === 'buffer') {
    const { buffer, sourceId = null, originalName = null } = input
    return { kind: 'buffer', sourceId, originalName, sha256: sha256(buffer), size: buffer.length }
  }
  const status = await stat(input.path)
  if (!status.isFile()) throw new Error('Image source is not a file.')
  return { kind: 'path', path: resolve(input.path), size: status.size, mtimeMs: status.mtimeMs }
}

function sha256(data: Uint8Array | string): string {
  return createHash('sha256').update(data).digest('hex')
}

/** The same text for the same content, whatever the order of its keys. */
export function stableJson(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(stableJson).join(',')}]`
  if (!isRecord(value)) return JSON.stringify(value)
  // Sorted at each depth, while lists keep their order: `{ b: 1, a: [2] }` becomes
  // `{"a":[2],"b":1}`. Any change to this text changes the keys.
  const keys = Object.keys(value).toSorted()
  return `{${keys.map((key) => `${JSON.stringify(key)}:${stableJson(value[key])}`).join(',')}}`
}

/** The decoder is only needed when the note beside the thumbnail is missing or speaks of another file. */
async function readCachedThumbnail(path: string, format: ImageOutputFormat): Promise<ImageRecord | null> {
  const status = await stat(path).catch(() => null)
  if (!status?.isFile()) return null
  const text = await readFile(sidecarPath(path), 'utf8').catch(() => null)
  const sidecar = parseJsonOrNull(text)
  // An exact comparison works because a number comes back from JSON unchanged, fractions included.
  // A thumbnail written anew has another time, which rules out a note left from before.
  if (isRecord(sidecar) && sidecar['mtimeMs'] === status.mtimeMs) {
    const image = sidecar['image']
    if (isRecordOf(image, format, status.size)) return image
  }
  const image = await readThumbnailHeader(path, format, status.size)
  if (image) await writeSidecar(path, status.mtimeMs, image)
  return image
}

/**
 * Parsed JSON can hold anything, so each field is tested before the type is claimed. A side of 320
 * passes; 0, 1.5 and the text "320" do not.
 */
function isRecordOf(image: unknown, format: ImageOutputFormat, size: number): image is ImageRecord {
  return (
    isRecord(image) &&
    image['size'] === size &&
    image['format'] === format &&
    image['extension'] === format &&
    image['mimeType'] === mimeTypeForFormat(format) &&
    [image['width'], image['height']].every((side) => Number.isInteger(side) && Number(side) > 0)
  )
}

async function readThumbnailHeader(
  path: string,
  format: ImageOutputFormat,
  size: number,
): Promise<ImageRecord | null> {
  try {
    const { width, height } = await sharp(path, PICTURE_INPUT).metadata()
    return { format, extension: format, mimeType: mimeTypeForFormat(format), width, height, size }
  } catch {
    // An unreadable thumbnail counts as missing, so `findOrCreate` makes it anew at the same path.
    return null
  }
}

async function writeSidecar(path: string, mtimeMs: number, image: ImageRecord): Promise<void> {
  const text = JSON.stringify({ mtimeMs, image })
  // Without it the next reader looks into the thumbnail itself.
  await writeFileAtomic(sidecarPath(path), text, { flush: false }).catch(() => {})
}

function sidecarPath(path: string): string {
  return `${path}.json`
}

/**
 * `getImageTransformCacheInfo` looks through this whole folder, whereas clearing removes only
 * `thumbs` within it.
 */
function cacheFolder(): string {
  return join(userDataPath(), 'image-cache')
}

function thumbnailFolder(): string {
  return join(cacheFolder(), 'thumbs')
}

/** To be called before the source is deleted: its thumbnails are found through its size and time. */
export async function deleteImageThumbnailsForPath(path: string): Promise<void> {
  // Quality is part of the key, so each one is tried, with format and largest side at their
  // defaults. The `try` is inside the loop so that a failure at one quality does not keep the
  // others from being deleted.
  for (const quality of IMAGE_OUTPUT_QUALITIES) {
    try {
      const { fullPath } = await thumbnailPathForInput({ kind: 'path', path }, { quality })
      await rm(fullPath, { force: true })
      await rm(sidecarPath(fullPath), { force: true })
    } catch {
      // A thumbnail left behind only takes room until the cache is cleared.
    }
  }
}

export async function clearImageThumbnailCache(): Promise<{ ok: true } | Failure> {
  try {
    // A thumbnail that is written meanwhile keeps the folder from being removed at once.
    await rm(thumbnailFolder(), { recursive: true, force: true, maxRetries: 5 })
    return { ok: true }
  } catch (error) {
    return failureOf(error)
  }
}

export async function getImageTransformCacheInfo(): Promise<
  { ok: true; bytes: number; fileCount: number } | Failure
> {
  try {
    const folder = cacheFolder()
    const names = await readdir(folder, { recursive: true }).catch(nothingIfMissing)
    const files = await statMediaFiles(folder, names)
    const bytes = files.values().reduce((sum, { size }) => sum + size, 0)
    return { ok: true, bytes, fileCount: files.size }
  } catch (error) {
    return failureOf(error)
  }
}

/**
 * Before the first thumbnail there is no folder, which counts as zero files. Other errors are
 * thrown on and end as a failure.
 */
function nothingIfMissing(error: NodeJS.ErrnoException): string[] {
  if (error.code === 'ENOENT') return []
  throw error
}

/**
 * Clears first and stops if that fails, then takes the folder's direct entries one after another.
 * A picture that fails only raises its count, while an unreadable folder ends the run. With two
 * good PNGs, a damaged one, a GIF and a subfolder, the result is total 3, generated 2, failed 1.
 */
export async function rebuildImageThumbnailCacheForDirectory(
  folder: string,
): Promise<{ ok: true; total: number; generated: number; failed: number } | Failure> {
  const cleared = await clearImageThumbnailCache()
  if (!cleared.ok) return cleared
  const counts = { total: 0, generated: 0, failed: 0 }
  try {
    await mkdir(folder, { recursive: true })
    for (const name of await readdir(folder)) {
      const path = join(folder, name)
      if (!canCreateImageThumbnail(name) || !(await isFile(path))) continue
      counts.total += 1
      counts[(await getOrCreateImageThumbnail({ kind: 'path', path })).ok ? 'generated' : 'failed'] += 1
    }
  } catch (error) {
    return failureOf(error)
  }
  return { ok: true, ...counts }
}

async function isFile(path: string): Promise<boolean> {
  // An entry that vanished after the listing is passed over rather than ending the rebuild.
  const status = await stat(path).catch(() => null)
  return status?.isFile() ?? false
}
