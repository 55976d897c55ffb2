import { basename } from 'node:path'
import type { Failure } from '#main/media/failure.ts'
import { mediaFileExists, resolveMediaFilePath } from '#main/media/media-folder.ts'
import { sanitizeFileName } from '#main/media/media-names.ts'
import { MAX_REFERENCE_IMAGES } from '#shared/generation-rules.ts'

/** The reference images of a request, as names of media files. Each counts once. */
export async function normalizeReferencePayload(
  payload: unknown,
): Promise<{ ok: true; names: string[] } | Failure> {
  if (payload === null || payload === undefined) return { ok: true, names: [] }
  if (!Array.isArray(payload)) return { ok: false, error: 'referenceFileNames must be an array.' }
  const names = new Set<string>()
  for (const entry of payload) {
    const name = typeof entry === 'string' && basename(entry.trim())
    if (name) names.add(await libraryName(name))
    if (names.size > MAX_REFERENCE_IMAGES) {
      return { ok: false, error: `Maximum ${MAX_REFERENCE_IMAGES} reference images are allowed.` }
    }
  }
  return { ok: true, names: [...names] }
}

/** Where the references lie, in the same order. */
export async function resolveReferencePaths(
  names: readonly string[],
): Promise<{ ok: true; paths: string[] } | Failure> {
  const paths: string[] = []
  for (const name of names) {
    const resolved = await resolveMediaFilePath(name)
    if (!resolved.ok) return { ok: false, error: `Invalid reference file: ${name}` }
    if (!(await mediaFileExists(name))) return { ok: false, error: `Reference file not found: ${name}` }
    paths.push(resolved.fullPath)
  }
  return { ok: true, paths }
}

/** Files that the user put into the folder may have blanks and accents in their names. */
async function libraryName(name: string): Promise<string> {
  return (await mediaFileExists(name)) ? name : sanitizeFileName(name)
}
