/*
 * Keeps the user's own formats in a table and the list of switched-on ids as JSON in the social
 * meta. Readers combine the two with the formats registered in this process, so a changed table
 * shows in the config only once loadCustomFormats has run. Adding, deleting and renaming therefore
 * share one path: change in a transaction, register anew, then answer the fresh config. A deletion
 * only marks its row, which keeps the size known for posts that use it.
 */
import { randomUUID } from 'node:crypto'
import { inTransaction, statement } from '#main/core/database/database.ts'
import { failure } from '#shared/failures.ts'
import { parseListOrNull, textOrEmpty, textStart } from '#shared/records.ts'
import {
  activeSocialFormats,
  DEFAULT_ENABLED_SOCIAL_FORMATS,
  isActiveSocialFormatId,
  registerCustomSocialFormats,
  SOCIAL_CUSTOM_FORMAT_LIMITS,
  SOCIAL_FORMATS,
  type SocialCustomFormat,
  type SocialFormatConfig,
} from '#shared/social/social-formats.ts'
import { readSocialMeta, writeSocialMeta } from './social-meta.ts'

const ENABLED_FORMATS_KEY = 'enabled-formats'
const MAX_ACTIVE_CUSTOM_FORMATS = 24

/** The oldest first, with those that were deleted. */
export function listCustomFormats(): SocialCustomFormat[] {
  return statement('SELECT * FROM social_formats ORDER BY created_at, rowid')
    .all()
    .map((row) => ({
      id: String(row['id']),
      name: String(row['name']),
      width: Number(row['width']),
      height: Number(row['height']),
      deleted: row['deleted'] === 1,
    }))
}

/** Makes the user's formats known to this process: after each change, and after a transaction that took one back. */
export function loadCustomFormats(): void {
  registerCustomSocialFormats(listCustomFormats())
}

export function getSocialFormatConfig(): SocialFormatConfig {
  // The defaults step in when nothing is stored or the stored text gives no list.
  const chosen = parseListOrNull(readSocialMeta(ENABLED_FORMATS_KEY)) ?? DEFAULT_ENABLED_SOCIAL_FORMATS
  const enabled = activeSocialFormats().map(({ id }) => id)
  // The order is that of the active formats, not of the choice, and stored ids that are no longer
  // active drop out: chosen [b, gone, a] with a, b, c active gives [a, b].
  return { enabled: enabled.filter((id) => chosen.includes(id)), custom: listCustomFormats() }
}

export function setSocialFormatEnabled(id: string, enabled: boolean): SocialFormatConfig {
  if (!isActiveSocialFormatId(id)) throw failure('errors.format.unknown')
  // Switching on a format that is already on adds its id twice here; writeEnabledFormats keeps
  // one.
  writeEnabledFormats(enabled ? [...getSocialFormatConfig().enabled, id] : enabledFormatsWithout(id))
  return getSocialFormatConfig()
}

/**
 * Throws rather than leave no format on: with only a enabled, taking out a fails, while taking out
 * b gives [a] again.
 */
function enabledFormatsWithout(id: string): string[] {
  const others = getSocialFormatConfig().enabled.filter((enabled) => enabled !== id)
  if (others.length === 0) throw failure('errors.format.keepOne')
  return others
}

function writeEnabledFormats(ids: readonly string[]): void {
  writeSocialMeta(ENABLED_FORMATS_KEY, JSON.stringify([...new Set(ids)]))
}

/** The new format is on at once. */
export function addSocialCustomFormat(sent: {
  name?: unknown
  width?: unknown
  height?: unknown
}): SocialFormatConfig {
  const name = readFormatName(sent.name)
  // Rounding comes before the checks, so the limits hold for the whole pixels that are stored. A
  // missing side becomes NaN, which fails both comparisons below and ends in the size error.
  const [width, height] = [Math.round(Number(sent.width)), Math.round(Number(sent.height))]
  const { min, max, maxRatio } = SOCIAL_CUSTOM_FORMAT_LIMITS
  if (![width, height].every((side) => side >= min && side <= max)) {
    throw failure('errors.format.size', { min, max })
  }
  // Longer side over shorter, so orientation doesn't matter: 1200 by 400 and 400 by 1200 both give
  // 3.
  if (Math.max(width, height) / Math.min(width, height) > maxRatio) {
    throw failure('errors.format.ratio', { max: maxRatio })
  }
  // The new id is appended by hand, because the registry learns of it only after the transaction.
  const { enabled } = getSocialFormatConfig()
  return changeCustomFormats(() => {
    writeEnabledFormats([...enabled, insertCustomFormat({ name, width, height })])
  })
}

/** Posts that use the format keep it, and are still drawn in it. */
export function deleteSocialCustomFormat(id: string): SocialFormatConfig {
  // Worked out before the transaction, so deleting the last enabled format fails with nothing
  // marked.
  const others = enabledFormatsWithout(id)
  return changeCustomFormats(() => {
    // A format that is unknown or already deleted changes no row, and requireChange then throws
    // before the enabled list is written.
    requireChange(statement('UPDATE social_formats SET deleted = 1 WHERE id = ? AND deleted = 0').run(id))
    writeEnabledFormats(others)
  })
}

export function renameSocialCustomFormat(id: string, newName: unknown): SocialFormatConfig {
  const name = readFormatName(newName)
  return changeCustomFormats(() => {
    requireChange(statement('UPDATE social_formats SET name = ? WHERE id = ? AND deleted = 0').run(name, id))
  })
}

/**
 * The registry is loaded after the transaction, not inside it, so a change that throws leaves the
 * registered formats as they were.
 */
function changeCustomFormats(change: () => void): SocialFormatConfig {
  inTransaction(change)
  loadCustomFormats()
  return getSocialFormatConfig()
}

function requireChange({ changes }: { changes: number | bigint }): void {
  if (changes === 0) throw failure('errors.missing.format')
}

function readFormatName(value: unknown): string {
  // Trimmed before it is cut, so leading spaces don't use up the length, and a name of spaces
  // alone counts as empty.
  const name = textStart(textOrEmpty(value).trim(), SOCIAL_CUSTOM_FORMAT_LIMITS.nameMax)
  if (!name) throw failure('errors.format.name')
  return name
}

type NewFormat = Pick<SocialCustomFormat, 'name' | 'width' | 'height'>

/**
 * The format for a layout of that size from another installation: one that is here, or a new one, which is not
 * switched on. Inside a transaction that fails, the new one goes with it: call `loadCustomFormats` then.
 */
export function resolveSocialImportFormat(format: NewFormat): string {
  const { width, height } = format
  const builtIn = SOCIAL_FORMATS.find(({ px }) => px.w === width && px.h === height)
  // Deleted formats are searched too: an import of that size takes up the old id, which stays
  // deleted, instead of adding a second row. A built-in format of the same size wins over both.
  const own = listCustomFormats().find((custom) => custom.width === width && custom.height === height)
  const known = builtIn ?? own
  if (known) return known.id
  const id = insertCustomFormat(format)
  loadCustomFormats()
  return id
}

function insertCustomFormat({ name, width, height }: NewFormat): string {
  // Counted before the insert: with 23 active formats this one becomes the 24th, with 24 it is
  // refused.
  assertCustomFormatCapacity()
  const id = `custom-${randomUUID()}`
  statement('INSERT INTO social_formats (id, name, width, height, created_at) VALUES (?, ?, ?, ?, ?)').run(
    id,
    name,
    width,
    height,
    Date.now(),
  )
  return id
}

export function assertCustomFormatCapacity(): void {
  const active = listCustomFormats().filter(({ deleted }) => !deleted)
  if (active.length < MAX_ACTIVE_CUSTOM_FORMATS) return
  throw failure('errors.format.tooMany', { max: MAX_ACTIVE_CUSTOM_FORMATS })
}
