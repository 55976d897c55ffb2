import {
  BRAND_CONTEXT_MAX_CHARS,
  BRAND_TEXT_MAX_CHARS,
  clipText,
  CREATIVE_PLATFORM_FIELD_MAX_CHARS,
} from '#shared/brands/brand-text.ts'
import { isRecord } from '#shared/records.ts'

/** As the studio cuts the names of products, folders and pictures. */
const NAME_MAX_CHARS = 80
/** More than the studio ever writes into a single text. What people write of their own, it doesn't cut. */
const LONGEST_TEXT = 20_000
const DEEPEST_PLACE = 6

/** By the text's own name, wherever it stands in the record. */
const MAX_CHARS = new Map([
  ...['name', 'title', 'label', 'language', 'category'].map((name) => [name, NAME_MAX_CHARS] as const),
  ['description', BRAND_TEXT_MAX_CHARS],
  ['styleEssence', BRAND_TEXT_MAX_CHARS],
  ['brandContext', BRAND_CONTEXT_MAX_CHARS],
  ['logoIdea', BRAND_CONTEXT_MAX_CHARS],
  ['logoSummary', BRAND_CONTEXT_MAX_CHARS],
  ['reason', CREATIVE_PLATFORM_FIELD_MAX_CHARS],
])

/** A record from another computer, none of whose texts is longer than the studio would have made it. */
export function cutToStudioLimits(value: unknown, name = '', depth = 0): unknown {
  if (typeof value === 'string') return clipText(value, MAX_CHARS.get(name) ?? LONGEST_TEXT)
  if (depth > DEEPEST_PLACE) return null
  if (Array.isArray(value)) {
    return value.map((entry) => cutToStudioLimits(entry, name, depth + 1))
  }
  if (!isRecord(value)) return value
  const parts = Object.entries(value).map(([part, content]) => [
    part,
    // They have limits of their own, and long outlines.
    part === 'patterns' ? content : cutToStudioLimits(content, part, depth + 1),
  ])
  return Object.fromEntries(parts) as Record<string, unknown>
}
