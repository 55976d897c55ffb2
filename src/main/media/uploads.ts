import { createHash } from 'node:crypto'
import { readdir, readFile, stat } from 'node:fs/promises'
import { extname, join } from 'node:path'
import sharp from 'sharp'
import { failure } from '#shared/failures.ts'
import { PICTURE_KINDS } from '#shared/media/picture-kinds.ts'
import { encodeFineJpeg, encodeForLibrary, PICTURE_INPUT, toBuffer } from './encode-for-library.ts'
import { orFailure, type Failure } from './failure.ts'
import { getMediaDirectory, writeGeneratedMediaFile, type MediaWriteResult } from './media-folder.ts'
import { FORMAT_BY_EXTENSION, sanitizeFileName, shortMediaId } from './media-names.ts'

const REFERENCE_PREFIX = PICTURE_KINDS.upload.prefix
const MAX_SLOT_LENGTH = 48
const UPLOAD_EXTENSIONS = ['.png', '.jpg', '.jpeg', '.webp', '.gif']

/** Keeps any image of the interface under its own name and the time. */
export async function saveMediaFile(
  fileName: unknown,
  data: unknown,
): Promise<{ ok: true; savedPath: string } | Failure> {
  const saved = await orFailure(async () => {
    const bytes = await takeIn(data)
    if (typeof fileName !== 'string') throw failure('errors.file.noName')
    return writeGeneratedMediaFile(`${Date.now()}-${sanitizeFileName(fileName)}`, bytes)
  })
  return saved.ok ? { ok: true, savedPath: join(getMediaDirectory(), saved.fileName) } : saved
}

/** An image that is a reference already is not kept twice. */
export function saveReferenceUpload(originalName: unknown, data: unknown): Promise<MediaWriteResult> {
  return orFailure(async () => {
    const bytes = await takeIn(data)
    const existing = await findIdenticalReference(bytes)
    if (existing) return { ok: true, fileName: existing }
    const name = REFERENCE_PREFIX + shortMediaId() + (await extensionOf(bytes, originalName))
    return writeGeneratedMediaFile(name, bytes)
  })
}

/** A slot keeps one pose, which the next upload replaces. */
export function savePoseUpload(
  originalName: unknown,
  data: unknown,
  slot?: unknown,
): Promise<MediaWriteResult> {
  return orFailure(async () => {
    const bytes = await takeIn(data)
    const safeSlot =
      typeof slot === 'string' ? slot.replaceAll(/[^A-Za-z0-9_-]/g, '').slice(0, MAX_SLOT_LENGTH) : ''
    const name = `${PICTURE_KINDS.pose.prefix}${safeSlot || shortMediaId()}${extensionFromOriginalName(originalName)}`
    return writeGeneratedMediaFile(name, bytes, { overwrite: safeSlot !== '' })
  })
}

/**
 * A photo made for print gets the colours of screens, by its own profile: the browser would show it without the profile,
 * and everything else goes by it.
 */
async function takeIn(data: unknown): Promise<Buffer> {
  const bytes = toBuffer(data)
  const photo = sharp(bytes, PICTURE_INPUT)
  const header = await photo
    .metadata()
    // Whether it can be stored at all is asked when it is written.
    .catch(() => null)
  if (header?.format !== 'jpeg' || header.space !== 'cmyk') return bytes
  const upright = photo.autoOrient().toColourspace('srgb')
  return (await encodeFineJpeg(upright)) ?? (await encodeForLibrary(upright, false)).data
}

/** Websites often name a picture like another format than it has. */
async function extensionOf(bytes: Buffer, originalName: unknown): Promise<string> {
  const named = extensionFromOriginalName(originalName)
  const header = await sharp(bytes, PICTURE_INPUT)
    .metadata()
    .catch(() => null)
  if (!header) return named
  const fits = (extension: string) => FORMAT_BY_EXTENSION[extension] === header.format
  const fitting = fits(named) ? named : UPLOAD_EXTENSIONS.find(fits)
  if (!fitting) throw failure('errors.file.pictureFormats')
  return fitting
}

function extensionFromOriginalName(originalName: unknown): string {
  const extension = typeof originalName === 'string' ? extname(originalName).toLowerCase() : ''
  return UPLOAD_EXTENSIONS.includes(extension) ? extension : '.jpg'
}

/** Only files of the same size are read. */
export async function findIdenticalReference(bytes: Uint8Array): Promise<string | null> {
  const folder = getMediaDirectory()
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => [])
  let digest: string | null = null
  for (const entry of entries) {
    if (!entry.isFile() || !entry.name.startsWith(REFERENCE_PREFIX)) continue
    const path = join(folder, entry.name)
    const status = await stat(path).catch(() => null)
    if (status?.size !== bytes.length) continue
    const content = await readFile(path).catch(() => null)
    digest ??= sha256(bytes)
    if (content && sha256(content) === digest) return entry.name
  }
  return null
}

function sha256(bytes: Uint8Array): string {
  return createHash('sha256').update(bytes).digest('hex')
}
