/*
 * Tags pictures by colour, subject and medium, with fixed word lists as the vocabulary and guards
 * that test unknown values against them. Pixels are named one by one, and the counts of those
 * names are then cut down to a picture's dominant colours. A filter is first reduced to known
 * words and then compared with the tags of one picture.
 */
import { isRecord } from '../records.ts'

export const MEDIA_COLORS = [
  'red',
  'orange',
  'yellow',
  'green',
  'teal',
  'blue',
  'purple',
  'pink',
  'brown',
  'beige',
  'black',
  'white',
  'gray',
] as const
export const MEDIA_SUBJECTS = [
  'man',
  'woman',
  'group',
  'animal',
  'object',
  'food',
  'place',
  'text',
  'abstract',
] as const
export const MEDIA_MEDIUMS = ['photo', 'illustration', 'render_3d', 'graphic'] as const

export type MediaColor = (typeof MEDIA_COLORS)[number]
export type MediaSubject = (typeof MEDIA_SUBJECTS)[number]
export type MediaMedium = (typeof MEDIA_MEDIUMS)[number]

export interface MediaTags {
  /** Up to three, the most frequent first. */
  colors: MediaColor[]
  /** Null until tagged; an empty list means that no subject was found. */
  subjects: MediaSubject[] | null
  medium: MediaMedium | null
}

export interface MediaTagFilter {
  colors: MediaColor[]
  colorMode: 'any' | 'all'
  subjects: MediaSubject[]
  mediums: MediaMedium[]
}

export const MEDIA_TAGS_VERSION = 1
export const MEDIA_TAGS_TASK_KEY = 'library-tags'
/** Untagged names handed out with a listing. */
export const MEDIA_TAG_BATCH = 200
/** Names that one tagging request may carry. */
export const MEDIA_TAG_CHUNK_MAX = 25
export const SUBJECT_MIN_PROBABILITY = 0.6
export const MIN_COLOR_SHARE = 0.06
export const MAX_TAG_COLORS = 3

export const isMediaColor = memberOf(MEDIA_COLORS)
export const isMediaSubject = memberOf(MEDIA_SUBJECTS)
export const isMediaMedium = memberOf(MEDIA_MEDIUMS)

/**
 * The list is widened to unknown because includes would otherwise accept only values already typed
 * as members.
 */
function memberOf<T extends string>(list: readonly T[]): (value: unknown) => value is T {
  return (value): value is T => (list as readonly unknown[]).includes(value)
}

/** Channels from 0 to 255. */
export function mediaColorForRgb(red: number, green: number, blue: number): MediaColor {
  const max = Math.max(red, green, blue)
  const min = Math.min(red, green, blue)
  const lightness = (max + min) / 2 / 255
  const colorfulness = (max - min) / max
  // Pure black makes the colorfulness 0 / 0, which is NaN; this return comes before anything
  // compares it.
  if (max < 40) return 'black'
  if (colorfulness < 0.1) return neutralFor(lightness)

  const hue = hueDegrees(red, green, blue)
  // Comes before the second neutral test, so that faint warm tones keep a colour: 230, 215, 195
  // has a colorfulness of 0.15 and a hue of 34 and becomes beige, while a blue just as faint ends
  // as a neutral.
  if (hue >= 20 && hue < 60 && colorfulness < 0.4) return lightness > 0.6 ? 'beige' : 'brown'
  if (colorfulness < 0.18) return neutralFor(lightness)

  // Turning by 15 degrees joins the reds on both sides of 0: hue 350 becomes 5, hue 10 becomes 25.
  // The limits below therefore lie 15 above the real hue.
  const turned = (hue + 15) % 360
  if (turned < 30) {
    if (lightness > 0.72) return 'pink'
    return lightness < 0.3 && colorfulness < 0.6 ? 'brown' : 'red'
  }
  if (turned < 60) return lightness < 0.42 ? 'brown' : 'orange'
  if (turned < 80) return lightness < 0.3 ? 'brown' : 'yellow'
  if (turned < 175) return 'green'
  if (turned < 210) return 'teal'
  if (turned < 260) return 'blue'
  return turned < 305 ? 'purple' : 'pink'
}

function neutralFor(lightness: number): MediaColor {
  if (lightness < 0.2) return 'black'
  return lightness > 0.85 ? 'white' : 'gray'
}

function hueDegrees(red: number, green: number, blue: number): number {
  const max = Math.max(red, green, blue)
  const chroma = max - Math.min(red, green, blue)
  // Needs a chroma above zero, which the caller ensures by returning neutrals first. Adding 6
  // before the remainder keeps hues just below red positive: 255, 0, 51 gives 5.8, so 348 degrees.
  if (max === red) return 60 * (((green - blue) / chroma + 6) % 6)
  return max === green ? 60 * ((blue - red) / chroma + 2) : 60 * ((red - green) / chroma + 4)
}

export function topMediaColors(pixelCounts: ReadonlyMap<MediaColor, number>): MediaColor[] {
  const total = pixelCounts.values().reduce((sum, count) => sum + count, 0)
  // Shares are of all counted pixels: with white 90, red 6 and blue 4, blue is dropped. Equal
  // counts keep the order of the map.
  return [...pixelCounts]
    .filter(([, count]) => count > 0 && count / total >= MIN_COLOR_SHARE)
    .toSorted(([, a], [, b]) => b - a)
    .slice(0, MAX_TAG_COLORS)
    .map(([color]) => color)
}

/** Null means no filter. */
export function parseMediaTagFilter(value: unknown): MediaTagFilter | null {
  if (!isRecord(value)) return null
  const filter: MediaTagFilter = {
    colors: distinctMembers(value['colors'], isMediaColor),
    colorMode: value['colorMode'] === 'all' ? 'all' : 'any',
    subjects: distinctMembers(value['subjects'], isMediaSubject),
    mediums: distinctMembers(value['mediums'], isMediaMedium),
  }
  // A colour mode alone filters nothing, so it doesn't count.
  return filter.colors.length + filter.subjects.length + filter.mediums.length > 0 ? filter : null
}

function distinctMembers<T>(value: unknown, isMember: (entry: unknown) => entry is T): T[] {
  return Array.isArray(value) ? [...new Set(value.filter(isMember))] : []
}

/**
 * Colours, subjects and mediums must all agree, and an empty list in the filter agrees with
 * everything. Within a list one hit is enough, except for colours in the mode 'all'. Untagged
 * pictures never match.
 */
export function matchesMediaTagFilter(tags: MediaTags | undefined, filter: MediaTagFilter): boolean {
  if (!tags) return false
  const { colors, colorMode, subjects, mediums } = filter
  const hasColor = (color: MediaColor) => tags.colors.includes(color)
  return (
    (colors.length === 0 || (colorMode === 'all' ? colors.every(hasColor) : colors.some(hasColor))) &&
    (subjects.length === 0 || subjects.some((subject) => tags.subjects?.includes(subject) ?? false)) &&
    (mediums.length === 0 || (tags.medium !== null && mediums.includes(tags.medium)))
  )
}
