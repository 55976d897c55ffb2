import { basename } from 'node:path'
import { promisify } from 'node:util'
import { crc32, inflateRaw } from 'node:zlib'
import { zipSync } from 'fflate'
import type { Entry, ZipFile } from 'yauzl'
import { failure, failureSentence } from '#shared/failures.ts'

/** Of the file, and of everything in it once unpacked. */
export const MAX_PACK_BYTES = 500_000_000
export const MAX_MEDIA_BYTES = 25_000_000
export const MAX_MANIFEST_BYTES = 16_000_000
export const MAX_PACK_FILES = 2000

export const MANIFEST_ENTRY = 'manifest.json'
const PACK_ENTRY = /^(manifest\.json|media\/[^/\\]+)$/
const TOO_LARGE = failureSentence('errors.pack.tooLarge')

/** Unpacked entries by their full name. */
export type PackEntries = ReadonlyMap<string, Uint8Array>

/**
 * Unpacks what belongs to a pack and skips the rest. The file may have been made to do harm: all limits are checked
 * on the sizes that it declares, and no entry gets to hold more than that.
 */
export async function readPackArchive(archive: Buffer): Promise<PackEntries> {
  if (archive.length > MAX_PACK_BYTES) throw new Error(TOO_LARGE)
  const { fromBufferPromise } = await import('yauzl')
  // Names stay bytes, and sizes unchecked: the library would refuse the whole file for an entry that is skipped here.
  const reading = { decodeStrings: false, validateEntrySizes: false }
  const zip = await readable(fromBufferPromise(archive, reading))
  const entries = await readable(listEntries(zip))
  if (!entries) throw failure('errors.pack.duplicates')
  const unpacked = new Map<string, Uint8Array>()
  for (const [name, entry] of entries) {
    const bytes = await readable(unpack(archive, zip, entry))
    if (crc32(bytes) !== entry.crc32) throw failure('errors.pack.damagedFile', { name: basename(name) })
    unpacked.set(name, bytes)
  }
  return unpacked
}

function readable<T>(work: Promise<T>): Promise<T> {
  return work.catch((cause: unknown) => {
    throw new Error(failureSentence('errors.pack.unreadable'), { cause })
  })
}

/** Null when there are more or larger ones than a pack can have. */
async function listEntries(zip: ZipFile): Promise<Map<string, Entry> | null> {
  const entries = new Map<string, Entry>()
  let totalBytes = 0
  let mediaFiles = 0
  for await (const entry of zip.eachEntry()) {
    const name = entry.fileNameRaw.toString()
    if (!PACK_ENTRY.test(name)) continue
    const isManifest = name === MANIFEST_ENTRY
    const { compressedSize, uncompressedSize } = entry
    totalBytes += uncompressedSize
    if (!isManifest) mediaFiles += 1
    const refused =
      entries.has(name) ||
      uncompressedSize > (isManifest ? MAX_MANIFEST_BYTES : MAX_MEDIA_BYTES) ||
      totalBytes > MAX_PACK_BYTES ||
      mediaFiles > MAX_PACK_FILES ||
      (entry.compressionMethod === 0 && compressedSize !== uncompressedSize)
    if (refused) return null
    entries.set(name, entry)
  }
  return entries
}

async function unpack(archive: Buffer, zip: ZipFile, entry: Entry): Promise<Uint8Array> {
  if (!entry.canDecodeFileData()) throw new Error('The entry is encrypted or packed in an unknown way.')
  const { fileDataStart } = await zip.readLocalFileHeaderPromise(entry, { minimal: true })
  const packed = archive.subarray(fileDataStart, fileDataStart + entry.compressedSize)
  const bytes = entry.compressionMethod === 0 ? packed : await inflate(packed, entry.uncompressedSize)
  if (bytes.length !== entry.uncompressedSize) throw new Error('The entry has another size.')
  return bytes
}

/** Gives up as soon as there is more than was declared. */
function inflate(packed: Buffer, declaredBytes: number): Promise<Buffer> {
  return promisify(inflateRaw)(packed, { maxOutputLength: Math.max(1, declaredBytes) })
}

/** The media files are compressed images already: only the manifest gets smaller. */
export function zipPack(manifest: object, media: PackEntries): Uint8Array {
  const text = Buffer.from(JSON.stringify(manifest, null, 2))
  const mediaBytes = media.values().reduce((sum, bytes) => sum + bytes.length, 0)
  if (text.length > MAX_MANIFEST_BYTES || text.length + mediaBytes > MAX_PACK_BYTES)
    throw new Error(TOO_LARGE)
  const archive = zipSync(
    { ...Object.fromEntries(media), [MANIFEST_ENTRY]: [text, { level: 6 }] },
    { level: 0 },
  )
  if (archive.length > MAX_PACK_BYTES) throw new Error(TOO_LARGE)
  return archive
}
