import { hash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { basename, extname } from 'node:path'
import { cleanSvg } from '#main/media/clean-svg.ts'
import { deleteMediaFile, mediaFileSizes, requireMediaFile } from '#main/media/media-files.ts'
import {
  deleteSvgMaster,
  resolveMediaFilePath,
  resolveSvgMasterPath,
  validateMediaBytes,
  writeGeneratedMediaFile,
  writeSvgMaster,
} from '#main/media/media-folder.ts'
import { sanitizeFileName, shortMediaId } from '#main/media/media-names.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { ALL_PICTURE_KINDS } from '#shared/media/picture-kinds.ts'
import { isRecord, textOrEmpty } from '#shared/records.ts'
import { MAX_MEDIA_BYTES, MAX_PACK_BYTES, MAX_PACK_FILES, type PackEntries } from './pack-archive.ts'

/** One media file in a pack's manifest. Its bytes are the entry `media/NAME`. */
export interface PackFileEntry {
  name: string
  /** As 64 lower-case hexadecimal digits. */
  sha256: string
  bytes: number
}

/** Bytes by the file's name in the pack. */
export type PackFiles = ReadonlyMap<string, Uint8Array>

/** Which files an import brings, and what they are called here. */
export interface PackMediaPlan {
  /** The name in the media folder by the name in the pack. */
  remap: Map<string, string>
  toWrite: { source: string; name: string; bytes: Uint8Array; master?: Uint8Array | undefined }[]
}

export function sha256(bytes: Uint8Array): string {
  return hash('sha256', bytes)
}

/** A logo that was recoloured travels with its neutral master, or it would keep its colours for ever. */
function masterName(name: string): string {
  return `svg-master-${name}`
}

export function isSafeMediaName(name: string): boolean {
  return (
    name !== '' &&
    name.length <= 255 &&
    // eslint-disable-next-line no-control-regex
    !/[/\\\u0000]/.test(name) &&
    name !== '.' &&
    name !== '..' &&
    name === basename(name)
  )
}

/** How the name of a media file is compared, whatever a record holds there. */
export function mediaKey(value: unknown): string {
  return basename(textOrEmpty(value).trim())
}

/** Reads the named files for an export. Those that are gone or damaged don't keep the rest from travelling. */
export async function collectPackMedia(
  names: readonly string[],
): Promise<{ files: PackFileEntry[]; payload: PackEntries; missing: Set<string> }> {
  const sizes = new Map(Object.entries(await mediaFileSizes([...new Set(names)])))
  const totalBytes = sizes.values().reduce((sum, size) => sum + size, 0)
  if (
    sizes.size > MAX_PACK_FILES ||
    totalBytes > MAX_PACK_BYTES ||
    sizes.values().some((size) => size > MAX_MEDIA_BYTES)
  ) {
    throw failure('errors.pack.limits')
  }
  const files: PackFileEntry[] = []
  const payload = new Map<string, Uint8Array>()
  const missing = new Set<string>()
  for (const name of new Set(names)) {
    const bytes = await readPackable(name).catch(() => null)
    if (bytes) {
      files.push({ name, sha256: sha256(bytes), bytes: bytes.length })
      payload.set(`media/${name}`, bytes)
      const master = await readMaster(name)
      if (master) payload.set(`media/${masterName(name)}`, master)
    } else {
      missing.add(name)
    }
  }
  return { files, payload, missing }
}

/** A file that isn't what its name says would have the whole pack refused on its arrival. */
async function readPackable(name: string): Promise<Buffer> {
  const bytes = await readFile(await requireMediaFile(name))
  await validateMediaBytes(name, bytes)
  return bytes
}

/** Null without one, and for one that would have the pack refused, too. */
async function readMaster(name: string): Promise<Buffer | null> {
  const path = await resolveSvgMasterPath(name)
  if (!path.ok) return null
  try {
    const bytes = await readFile(path.fullPath)
    await validateMediaBytes(masterName(name), bytes)
    return bytes
  } catch {
    return null
  }
}

/**
 * The files that a pack's manifest lists, each checked against the archive, drawings as the media folder keeps them and
 * with their masters. `strict` wants a size and a digest for every file; packs of older versions may lack them.
 */
export function validatePackFiles(
  listed: unknown,
  entries: PackEntries,
  maxFiles: number,
  strict = false,
): PackFiles {
  if (strict && !Array.isArray(listed)) throw failure('errors.pack.fileList')
  const list: unknown[] = Array.isArray(listed) ? listed : []
  if (list.length > maxFiles) throw failure('errors.pack.fileCount')
  const files = new Map<string, Uint8Array>()
  for (const file of list) {
    const { name: given, bytes: size, sha256: digest } = isRecord(file) ? file : {}
    const name = textOrEmpty(given)
    if (!isSafeMediaName(name)) throw failure('errors.pack.unsafeName', { name: name || '(empty)' })
    if (files.has(name)) throw failure('errors.pack.twice', { name })
    const bytes = entries.get(`media/${name}`)
    if (!bytes) throw new Error(missingFile(name))
    if (strict && !(Number.isInteger(size) && /^[0-9a-f]{64}$/.test(textOrEmpty(digest)))) {
      throw failure('errors.pack.fileDetails', { name })
    }
    if (typeof size === 'number' && size !== bytes.length) {
      throw failure('errors.pack.otherSize', { name })
    }
    if (typeof digest === 'string' && digest !== sha256(bytes)) {
      throw failure('errors.pack.damagedFile', { name })
    }
    const isDrawing = /\.svg$/i.test(name)
    files.set(name, isDrawing ? cleanSvg(bytes) : bytes)
    const master = isDrawing && entries.get(`media/${masterName(name)}`)
    if (master) files.set(masterName(name), cleanSvg(master))
  }
  return files
}

function missingFile(name: string): string {
  return failureSentence('errors.pack.missingFile', { name })
}

/** Whether every file is an image that the media folder would take. */
export async function validatePackMedia(files: PackFiles): Promise<void> {
  for (const [name, bytes] of files) await validateMediaBytes(name, bytes)
}

const KEPT_PREFIXES = ALL_PICTURE_KINDS.flatMap(({ prefix, isKeptByPacks }) =>
  isKeptByPacks ? prefix.slice(0, -1) : [],
)

/**
 * Finds each needed file a name in the media folder. A file that lies there already, under its own name and with the
 * same bytes, is used as it is; a name that other bytes have taken is left to them.
 */
export async function planPackMedia(
  needed: readonly string[],
  files: PackFiles,
  { prefixes = KEPT_PREFIXES, extension = '.png' }: { prefixes?: readonly string[]; extension?: string } = {},
): Promise<PackMediaPlan> {
  const plan: PackMediaPlan = { remap: new Map(), toWrite: [] }
  /** By names in lower case: on many disks two that differ only in case are one. */
  const reserved = new Map<string, { name: string; digest: string }>()
  const digestUnder = async (name: string, source: string): Promise<string | null> => {
    const taken = reserved.get(name.toLowerCase())
    if (!taken) return digestInFolder(name, source)
    return taken.name === name ? taken.digest : ''
  }
  for (const source of new Set(needed)) {
    const bytes = files.get(source)
    if (!bytes) throw new Error(missingFile(source))
    const digest = sha256(bytes)
    let name = sanitizeFileName(source)
    let present = await digestUnder(name, source)
    while (present !== null && present !== digest) {
      const prefix = prefixes.find((known) => source.startsWith(`${known}-`)) ?? 'ref'
      name = `${prefix}-${shortMediaId()}${extname(source) || extension || '.png'}`
      present = await digestUnder(name, source)
    }
    if (present === null) {
      reserved.set(name.toLowerCase(), { name, digest })
      plan.toWrite.push({ source, name, bytes, master: files.get(masterName(source)) })
    }
    plan.remap.set(source, name)
  }
  return plan
}

/** Null while the name is free. */
async function digestInFolder(name: string, source: string): Promise<string | null> {
  const path = await resolveMediaFilePath(name)
  if (!path.ok) throw failure('errors.pack.unwritable', { name: source })
  return readFile(path.fullPath).then(sha256, (error: NodeJS.ErrnoException) =>
    // What can't be read still has the name.
    error.code === 'ENOENT' ? null : '',
  )
}

/** `written` grows with each file, so that the caller can remove them all when the import fails later. */
export async function writePackMedia({ toWrite, remap }: PackMediaPlan, written: string[]): Promise<void> {
  for (const { source, name, bytes, master } of toWrite) {
    const file = await writeGeneratedMediaFile(name, bytes)
    if (!file.ok) throw new Error(file.error)
    written.push(file.fileName)
    remap.set(source, file.fileName)
    if (master) await writeSvgMaster(file.fileName, master)
  }
}

/** What can't be deleted stays: the failure that led here is the one to report. */
export async function cleanupPackMedia(written: readonly string[]): Promise<void> {
  await Promise.all(written.flatMap((name) => [deleteSvgMaster(name), deleteMediaFile(name)]))
}
