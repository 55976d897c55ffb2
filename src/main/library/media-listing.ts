/*
 * Builds the library list from the media folder and joins in favourites, tags and brands. The
 * tests on names and prompts run first, so file statuses are read only for what is left; then
 * empty files drop out, tags filter, and the rest is sorted and cut into a page. A failure on the
 * way becomes a failure answer instead of a throw. The prompt search walks the database in batches
 * and gives way to other work between them.
 */
import { readdir } from 'node:fs/promises'
import { setImmediate } from 'node:timers/promises'
import type { MediaFileEntry, MediaListPage, MediaListPayload, MediaListResult } from '#bridge/media.ts'
import { readBrandFiles } from '#main/core/brand-files.ts'
import { getDatabase, statement } from '#main/core/database/database.ts'
import { failureOf } from '#main/media/failure.ts'
import { listFavoriteFileNames } from '#main/media/favorites.ts'
import { type FileStatus, statMediaFiles } from '#main/media/file-statuses.ts'
import { requireMediaDrive } from '#main/media/media-drive.ts'
import { getMediaDirectory, reachFolder } from '#main/media/media-folder.ts'
import { isMediaFileName } from '#main/media/media-names.ts'
import { readMediaTags } from '#main/media/media-tags.ts'
import { parseReferenceFileNames } from '#main/spending/account/cost-log.ts'
import { foldLibrarySearchText, normalizeLibrarySearchQuery } from '#shared/media/library-search.ts'
import {
  matchesMediaTagFilter,
  MEDIA_TAG_BATCH,
  parseMediaTagFilter,
  type MediaTags,
} from '#shared/media/media-tags.ts'
import { isHiddenPicture } from '#shared/media/picture-kinds.ts'
import { trimmedText } from '#shared/records.ts'

export const MAX_MEDIA_PAGE_SIZE = 200
const PROMPTS_AT_ONCE = 2_000

/** Reads the folder afresh: there is no index that could miss a file. */
export async function listMediaFiles(payload?: MediaListPayload): Promise<MediaListResult> {
  try {
    const directory = getMediaDirectory()
    // Has to pass before reachFolder, which is allowed to create the folder.
    await requireMediaDrive(directory)
    const folder = await reachFolder(directory, { create: true })
    const present = await readMediaFileNames(folder)
    // Filtering keeps the favourites in their own order and drops those whose file is gone or
    // hidden.
    const favorites = listFavoriteFileNames().filter((name) => present.has(name))
    const tags = readMediaTags()

    const named = await filterByName(payload?.favoritesOnly ? favorites : [...present], payload)
    const statuses = await statMediaFiles(folder, named)
    // An empty file only holds a name: it is being written, or its writer was killed.
    const found = named.filter((name) => statuses.get(name)?.size)
    // Taken before the tag filter, so the count also covers files which that filter hides. Missing
    // or null subjects count as untagged, an empty list as done.
    const untagged = found.filter((name) => !tags.get(name)?.subjects)

    const entries = toEntries(
      filterByTags(found, tags, payload?.tagFilter),
      statuses,
      new Set(favorites),
      tags,
    )
    return {
      ok: true,
      ...pageOf(inOrder(entries, payload), payload),
      untaggedTotal: untagged.length,
      untaggedNext: untagged.slice(0, MEDIA_TAG_BATCH),
    }
  } catch (error) {
    return failureOf(error)
  }
}

async function readMediaFileNames(folder: string): Promise<Set<string>> {
  const entries = await readdir(folder, { withFileTypes: true })
  const isShown = (name: string) => isMediaFileName(name) && !isHiddenPicture(name)
  // A symbolic link is no plain file to isFile, so links are left out just as folders are.
  return new Set(entries.filter((entry) => entry.isFile() && isShown(entry.name)).map((entry) => entry.name))
}

async function filterByName(names: string[], payload: MediaListPayload | undefined): Promise<string[]> {
  const prefix = trimmedText(payload?.namePrefix)
  let found = prefix ? names.filter((name) => name.startsWith(prefix)) : names
  if (payload?.rasterOnly) found = found.filter((name) => !/\.svg$/i.test(name))
  const query = normalizeLibrarySearchQuery(trimmedText(payload?.search) ?? '')
  if (!query) return found
  const prompted = await fileNamesMatchingPrompt(query, new Set(found))
  return found.filter((name) => prompted.has(name) || foldLibrarySearchText(name).includes(query))
}

/**
 * Searches the prompts behind the files. Of a recipe or a local job only what the user typed counts, not the
 * prompt that the application made of it.
 */
export async function fileNamesMatchingPrompt(
  foldedQuery: string,
  candidates: ReadonlySet<string>,
): Promise<Set<string>> {
  const matching = new Set<string>()
  // An empty query would be contained in every prompt and match them all.
  if (!foldedQuery || candidates.size === 0) return matching
  let rows = promptsAfter(0)
  while (rows.length > 0) {
    for (const { file_name: name, prompt } of rows) {
      if (typeof name !== 'string' || typeof prompt !== 'string') continue
      if (candidates.has(name) && foldLibrarySearchText(prompt).includes(foldedQuery)) matching.add(name)
    }
    // The prompts of a large library take a while: other requests get their turn in between.
    await setImmediate()
    // The last rowid is where the next batch starts, so rows added or deleted during the pause
    // shift nothing. With 4,500 rows the batches hold 2,000, 2,000, 500 and 0, and the empty one
    // ends the loop.
    rows = promptsAfter(Number(rows.at(-1)?.['rowid']))
  }
  return matching
}

/**
 * Recipe rows give user_prompt and are skipped without one. The order by rowid is what lets the
 * caller go on from the last row.
 */
function promptsAfter(rowId: number) {
  return statement(
    `SELECT rowid, file_name, iif(recipe_id IS NULL, prompt, user_prompt) AS prompt FROM generated_images
     WHERE rowid > ? AND file_name IS NOT NULL AND (recipe_id IS NULL OR user_prompt IS NOT NULL)
     ORDER BY rowid LIMIT ${PROMPTS_AT_ONCE}`,
  ).all(rowId)
}

function filterByTags(names: string[], tags: ReadonlyMap<string, MediaTags>, value: unknown): string[] {
  const filter = parseMediaTagFilter(value)
  return filter ? names.filter((name) => matchesMediaTagFilter(tags.get(name), filter)) : names
}

function toEntries(
  names: string[],
  statuses: ReadonlyMap<string, FileStatus>,
  favorites: ReadonlySet<string>,
  tags: ReadonlyMap<string, MediaTags>,
): MediaFileEntry[] {
  const brandIds = mediaBrandIds()
  return names.flatMap((name) => {
    const status = statuses.get(name)
    if (!status) return []
    const entry: MediaFileEntry = {
      name,
      ...status,
      isFavorite: favorites.has(name),
      brandIds: brandIds.get(name) ?? [],
    }
    const ownTags = tags.get(name)
    if (ownTags) entry.tags = ownTags
    return entry
  })
}

/** The brands that each file was made for or belongs to. */
export function mediaBrandIds(): Map<string, string[]> {
  const brandIds = new Map<string, string[]>()
  // Adds a brand once per file and keeps the order of first mention: 'a' from a generation, then
  // 'a' and 'b' from brand files, gives ['a', 'b'].
  const link = (fileName: string, brandId: string) => {
    const ids = brandIds.get(fileName)
    if (!ids) brandIds.set(fileName, [brandId])
    else if (!ids.includes(brandId)) ids.push(brandId)
  }
  // Newest first, so the brands of the latest generation lead a file's list. `file_name <> ''`
  // drops null names as well, because a comparison with NULL is not true.
  const generated = getDatabase()
    .prepare(
      `SELECT file_name, brand_ids FROM generated_images
       WHERE file_name <> '' AND brand_ids NOT IN ('', '[]') ORDER BY created_at DESC`,
    )
    .all()
  for (const row of generated) {
    for (const id of parseReferenceFileNames(row['brand_ids'])) link(String(row['file_name']), id)
  }
  for (const { brandId, fileNames } of readBrandFiles()) {
    for (const name of fileNames) link(name, brandId)
  }
  return brandIds
}

/** Favourites keep their own order, the latest first; everything else goes by time. */
function inOrder(entries: MediaFileEntry[], payload: MediaListPayload | undefined): MediaFileEntry[] {
  const brandId = trimmedText(payload?.prioritizeBrandId)
  // A brand to put first overrides this: favourites are then sorted by time as well.
  if (!brandId && payload?.favoritesOnly) return entries
  const byTime = entries.toSorted((a, b) => b.modifiedAt - a.modifiedAt)
  if (!brandId) return byTime
  // Grouping keeps the time order inside both parts; a part without files is undefined, hence the
  // defaults.
  const { own = [], others = [] } = Object.groupBy(byTime, ({ brandIds }) =>
    brandIds.includes(brandId) ? 'own' : 'others',
  )
  return [...own, ...others]
}

function pageOf(
  files: MediaFileEntry[],
  payload: MediaListPayload | undefined,
): Pick<MediaListPage, 'files' | 'total' | 'page' | 'pageSize' | 'hasMore'> {
  const total = files.length
  const asked = normalizeListMediaPayload(payload)
  if (!asked) return { files, total, page: 1, pageSize: total, hasMore: false }
  const { pageSize } = asked
  // A page past the end becomes the last one. Page 9 of 450 files at 200 each becomes 3, slices
  // 400 to 600 and gives 50 files with hasMore false; an empty list stays on page 1.
  const page = Math.min(asked.page, Math.max(1, Math.ceil(total / pageSize)))
  const end = page * pageSize
  return { files: files.slice(end - pageSize, end), total, page, pageSize, hasMore: end < total }
}

/** Without any payload the whole list is wanted. */
export function normalizeListMediaPayload(
  payload: MediaListPayload | undefined,
): { page: number; pageSize: number } | null {
  if (!payload) return null
  // Text that is no number, and 0, fall back to the default; negatives pass and are raised to 1
  // below. So a pageSize of 0 gives 200, -5 gives 1 and 500 gives 200.
  const page = Math.trunc(Number(payload.page)) || 1
  const pageSize = Math.trunc(Number(payload.pageSize)) || MAX_MEDIA_PAGE_SIZE
  return { page: Math.max(page, 1), pageSize: Math.min(Math.max(pageSize, 1), MAX_MEDIA_PAGE_SIZE) }
}
