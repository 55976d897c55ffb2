/*
 * Saves a user's edit of one format, but keeps the picture fields from the stored layout. The save
 * is refused while a run is working on the post.
 */
import { failure } from '#shared/failures.ts'
import { sanitizeSocialCreationLayout, type SocialCreation } from '#shared/social/social-posts.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import { isRecord } from '#shared/records.ts'
import { announcePost, isSocialCreationRunning } from './creation-runs.ts'
import { noteEdit } from './open-sheet.ts'
import { writeSocialCreationLayout } from './social-creations.ts'
import { requirePost } from './social-requests.ts'

/** Stores what the user made of a layout. Its pictures belong to the studio: they land while people edit. */
export function saveSocialCreationLayout(id: string, format: string, raw: unknown): SocialCreation {
  requirePost(id)
  noteEdit()
  if (isSocialCreationRunning(id)) {
    throw failure('errors.post.wait')
  }
  const given = isRecord(raw) ? raw : {}
  // Dropped because the editor's copy may be older than the pictures that have landed since.
  const {
    pool: _pool,
    pendingSlots: _slots,
    pendingError: _error,
    ...edited
  } = sanitizeSocialTemplate({ ...given, format }, '', false)
  // The callback reads the stored layout inside the write's transaction, so the merge uses its
  // current picture fields.
  writeSocialCreationLayout(id, format, (stored) => {
    const { pool, pendingSlots, pendingError } = sanitizeSocialCreationLayout(stored, format)
    return {
      ...edited,
      id,
      ...(pool && { pool }),
      ...(pendingSlots && { pendingSlots }),
      ...(pendingError && { pendingError }),
    }
  })
  announcePost(id)
  return requirePost(id)
}
