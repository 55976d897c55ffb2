/*
 * Settles at startup what the previous process left unfinished in the table of posts. Runs and
 * layouts that wait for pictures are handled apart, and a row is written only if one of the two
 * has changed. It must run before new work begins, since it takes each open run for one that was
 * cut off.
 */
import type { SQLOutputValue } from 'node:sqlite'
import { getDatabase } from '#main/core/database/database.ts'
import { isRecord, parseRecordOrNull } from '#shared/records.ts'
import { SOCIAL_RUN_INTERRUPTED } from '#shared/social/social-posts.ts'

/** What the last exit cut off won't go on. The post says so, and whoever opens it can try again. */
export function failOrphanedSocialRuns(): void {
  const unfinished = getDatabase()
    .prepare(
      `SELECT id, run, layouts FROM social_creations
       WHERE run IS NOT NULL OR layouts LIKE '%"pendingSlots"%'`,
    )
    .all()
  const write = getDatabase().prepare('UPDATE social_creations SET run = ?, layouts = ? WHERE id = ?')
  for (const { id = null, run = null, layouts = null } of unfinished) {
    const settled = [settleRun(run), settleLayouts(layouts)] as const
    // Both helpers hand back the stored text itself when nothing is to be done, so a plain
    // comparison finds the changed rows.
    if (settled[0] !== run || settled[1] !== layouts) write.run(...settled, id)
  }
}

function settleRun(stored: SQLOutputValue): SQLOutputValue {
  const run = parseRecordOrNull(stored)
  // A run that already has an error keeps it, along with its message.
  if (!run || run['error']) return stored
  // A review that nobody asked for is missed by nobody. Earlier versions reviewed whole posts.
  if (run['unasked'] || (run['kind'] === 'refine' && run['format'] == null)) return null
  return JSON.stringify({ ...run, error: SOCIAL_RUN_INTERRUPTED })
}

function settleLayouts(stored: SQLOutputValue): SQLOutputValue {
  const layouts = Object.entries(parseRecordOrNull(stored) ?? {})
  if (!layouts.some(([, layout]) => isWaiting(layout))) return stored
  // `pendingSlots` stays beside the error, so it is still known which pictures are missing.
  // Layouts of the same post that wait for nothing are kept as they are.
  const settled = layouts.map(([format, layout]) => [
    format,
    isWaiting(layout) ? { ...layout, pendingError: SOCIAL_RUN_INTERRUPTED } : layout,
  ])
  return JSON.stringify(Object.fromEntries(settled))
}

/**
 * A layout with an error no longer waits, so a second start leaves it alone.
 */
function isWaiting(layout: unknown): layout is Record<string, unknown> {
  if (!isRecord(layout) || layout['pendingError']) return false
  const { pendingSlots } = layout
  return Array.isArray(pendingSlots) && pendingSlots.length > 0
}
