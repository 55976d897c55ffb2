import { randomUUID } from 'node:crypto'
import type { SQLInputValue, SQLOutputValue } from 'node:sqlite'
import { getDatabase, inTransaction, statement } from '#main/core/database/database.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import {
  isRecord,
  parseJsonOrNull,
  parseListOrNull,
  parseRecordOrNull,
  textOrEmpty,
} from '#shared/records.ts'
import { DEFAULT_SOCIAL_FORMAT, isSocialFormatId } from '#shared/social/social-formats.ts'
import { sanitizeSocialLook } from '#shared/social/social-look.ts'
import {
  sanitizeSocialCreationLayout,
  type SocialCreation,
  socialCreationFormats,
  type SocialCreationRun,
} from '#shared/social/social-posts.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { findMissingPictures } from './missing-pictures.ts'
import { NO_FOLDER } from './social-folders.ts'

/** The newest first. */
export function listSocialCreations(): SocialCreation[] {
  return statement('SELECT * FROM social_creations ORDER BY created_at DESC, rowid DESC')
    .all()
    .map(mapCreation)
}

/** How many posts each brand has, without reading them. */
export function countSocialCreationsByBrand(): Map<string, number> {
  const rows = statement(
    'SELECT brand_id, COUNT(*) AS posts FROM social_creations WHERE brand_id IS NOT NULL GROUP BY brand_id',
  ).all()
  return new Map(rows.map((row) => [String(row['brand_id']), Number(row['posts'])]))
}

export function getSocialCreation(id: string): SocialCreation | null {
  const row = statement('SELECT * FROM social_creations WHERE id = ?').get(id)
  return row ? mapCreation(row) : null
}

/** By the id that the post had in an earlier version: the oldest copy of it. */
export function getSocialCreationBySourcePost(sourcePostId: string): SocialCreation | null {
  const row = statement(
    'SELECT * FROM social_creations WHERE source_post_id = ? ORDER BY created_at, rowid LIMIT 1',
  ).get(sourcePostId)
  return row ? mapCreation(row) : null
}

export function insertSocialCreation(
  creation: Omit<SocialCreation, 'createdAt' | 'updatedAt'>,
  time = Date.now(),
): SocialCreation {
  const { id, folderId, brandId, name, formats, layouts, approved, look, run, reply, sourcePostId } = creation
  const columns: Record<string, SQLInputValue> = {
    id,
    folder_id: folderId ?? NO_FOLDER,
    brand_id: brandId,
    name,
    formats: JSON.stringify(formats),
    layouts: JSON.stringify(layouts),
    approved: Number(approved),
    look: toJson(look),
    run: toJson(run),
    reply,
    source_post_id: sourcePostId,
    created_at: time,
    updated_at: time,
  }
  const names = Object.keys(columns)
  statement(
    `INSERT INTO social_creations (${names.join(', ')}) VALUES (${names.map(() => '?').join(', ')})`,
  ).run(...Object.values(columns))
  const stored = getSocialCreation(id)
  if (!stored) throw failure('errors.post.notStored')
  return stored
}

/** Fields that are missing keep their value. Layouts are written one by one, by `writeSocialCreationLayout`. */
export type SocialCreationPatch = Partial<
  Pick<SocialCreation, 'name' | 'formats' | 'approved' | 'look' | 'run' | 'reply'>
>

/** Null when there is no such post. */
export function updateSocialCreation(id: string, patch: SocialCreationPatch): SocialCreation | null {
  const { name, formats, approved, look, run, reply } = patch
  const columns: Record<string, SQLInputValue> = {
    ...(name !== undefined && { name }),
    ...(formats !== undefined && { formats: JSON.stringify(formats) }),
    ...(approved !== undefined && { approved: Number(approved) }),
    ...(look !== undefined && { look: toJson(look) }),
    ...(run !== undefined && { run: toJson(run) }),
    ...(reply !== undefined && { reply }),
  }
  if (Object.keys(columns).length > 0) {
    const assignments = Object.keys({ ...columns, updated_at: null }).map((column) => `${column} = ?`)
    getDatabase()
      .prepare(`UPDATE social_creations SET ${assignments.join(', ')} WHERE id = ?`)
      .run(...Object.values(columns), Date.now(), id)
  }
  return getSocialCreation(id)
}

/**
 * Writes one layout. Pictures land while people edit: whoever changes only a part passes a function, which gets the
 * layout as it is stored at that moment, or null when there is none. Null from it leaves everything as it is.
 */
export function writeSocialCreationLayout(
  id: string,
  format: string,
  next: SocialTemplate | ((stored: unknown) => SocialTemplate | null | undefined),
): SocialCreation | null {
  return inTransaction(() => {
    const row = statement('SELECT layouts FROM social_creations WHERE id = ?').get(id)
    if (!row) return null
    const layouts = parseRecordOrNull(row['layouts']) ?? {}
    const layout = typeof next === 'function' ? next(layouts[format] ?? null) : next
    if (layout) {
      const written = format === DEFAULT_SOCIAL_FORMAT ? layout : { ...layout, format }
      statement('UPDATE social_creations SET layouts = ?, updated_at = ? WHERE id = ?').run(
        JSON.stringify({ ...layouts, [format]: written }),
        Date.now(),
        id,
      )
    }
    return getSocialCreation(id)
  })
}

/** A copy beside the original, with everything but its history. Without a name of its own it keeps the old one. */
export function duplicateSocialCreation(source: SocialCreation, newName: string): SocialCreation {
  const id = randomUUID()
  const name = newName.trim() || source.name
  const formats = socialCreationFormats(source)
  const layouts = formats.flatMap((format) => {
    const layout = source.layouts[format]
    return layout ? [[format, withoutPendingPictures({ ...layout, id, name })]] : []
  })
  return insertSocialCreation({
    ...source,
    id,
    name,
    formats,
    layouts: Object.fromEntries(layouts),
    run: null,
    reply: null,
    sourcePostId: null,
  })
}

/** Pictures that are being drawn land in the original alone: a copy would wait for ever. */
export function withoutPendingPictures(layout: SocialTemplate): SocialTemplate {
  if (!layout.pendingSlots) return layout
  return { ...layout, pendingError: layout.pendingError ?? failureSentence('errors.post.pictureUnfinished') }
}

export function deleteSocialCreation(id: string): boolean {
  return statement('DELETE FROM social_creations WHERE id = ?').run(id).changes > 0
}

function mapCreation(row: Record<string, SQLOutputValue>): SocialCreation {
  const id = String(row['id'])
  const layouts = readLayouts(row['layouts'], id)
  const missing = findMissingPictures(id, Object.values(layouts), row['pictures'])
  return {
    id,
    folderId: textOrNull(row['folder_id']),
    brandId: textOrNull(row['brand_id']),
    name: String(row['name']),
    formats: readFormats(row['formats']),
    layouts,
    approved: row['approved'] === 1,
    look: sanitizeSocialLook(parseJsonOrNull(row['look'])),
    run: parseRecordOrNull(row['run']) as SocialCreationRun | null,
    reply: textOrNull(row['reply']),
    ...(missing.length > 0 && {
      missingPictures: missing.map(({ slot, modelId }) => ({ slot, modelId })),
    }),
    sourcePostId: textOrNull(row['source_post_id']),
    createdAt: Number(row['created_at']),
    updatedAt: Number(row['updated_at']),
  }
}

function readFormats(column: unknown): string[] {
  const known = new Set((parseListOrNull(column) ?? []).filter(isSocialFormatId))
  return known.size > 0 ? [...known] : [DEFAULT_SOCIAL_FORMAT]
}

/** A layout without an id of its own has that of its post: it must read the same each time. */
function readLayouts(column: unknown, id: string): Record<string, SocialTemplate> {
  const layouts = Object.entries(parseRecordOrNull(column) ?? {})
    .filter(([format]) => isSocialFormatId(format))
    .map(([format, layout]) => {
      const stored = isRecord(layout) ? layout : {}
      return [format, sanitizeSocialCreationLayout({ id, ...stored }, format)] as const
    })
  return Object.fromEntries(layouts)
}

/** An empty text counts as none. */
function textOrNull(column: unknown): string | null {
  return textOrEmpty(column) || null
}

function toJson(value: object | null): string | null {
  return value && JSON.stringify(value)
}
