import { basename } from 'node:path'
import type { Failure } from '#main/media/failure.ts'
import { findMediaFile } from '#main/media/media-folder.ts'
import { sanitizeFileName } from '#main/media/media-names.ts'
import { characterAssetIsInternal } from '#shared/characters/characters.ts'
import { failureSentence } from '#shared/failures.ts'
import { BRAND_LOGO_FILE_PREFIX, MAX_REFERENCE_IMAGES } from '#shared/generation/generation-rules.ts'

/** The reference images of a request, as names of media files. Each counts once. */
export function normalizeReferencePayload(payload: unknown): { ok: true; names: string[] } | Failure {
  if (payload === null || payload === undefined) return { ok: true, names: [] }
  if (!Array.isArray(payload)) return { ok: false, error: 'referenceFileNames must be an array.' }
  const names = new Set<string>()
  for (const entry of payload) {
    const name = typeof entry === 'string' && basename(entry.trim())
    if (name) names.add(libraryName(name))
    if (names.size > MAX_REFERENCE_IMAGES) {
      return { ok: false, error: failureSentence('errors.reference.tooMany', { max: MAX_REFERENCE_IMAGES }) }
    }
  }
  return { ok: true, names: [...names] }
}

/** Where the references lie, in the same order. */
export function resolveReferencePaths(names: readonly string[]): { ok: true; paths: string[] } | Failure {
  const paths: string[] = []
  for (const name of names) {
    const file = findMediaFile(name)
    if (!file.ok) return { ok: false, error: failureSentence('errors.reference.invalid', { name }) }
    if (!file.fullPath) return { ok: false, error: missingReference(name) }
    paths.push(file.fullPath)
  }
  return { ok: true, paths }
}

/** A brand's logo and a character's sheets come along by themselves: nobody knows them by their files. */
function missingReference(name: string): string {
  if (name.startsWith(BRAND_LOGO_FILE_PREFIX)) return failureSentence('errors.logo.fileGone')
  if (characterAssetIsInternal(name)) return failureSentence('errors.missing.character')
  return failureSentence('errors.referenceMissing', { name })
}

/** Files that the user put into the folder may have blanks and accents in their names. */
function libraryName(name: string): string {
  const file = findMediaFile(name)
  return file.ok && file.fullPath ? name : sanitizeFileName(name)
}
