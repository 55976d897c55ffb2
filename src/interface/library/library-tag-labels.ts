/*
 * Supplies the swatch colours and the translated names of the tags that a library filter is made
 * of.
 */
import type { MediaColor, MediaTagFilter } from '#shared/media/media-tags.ts'
import { translate } from '../messages.ts'

/** The three lists of a filter, each with its own vocabulary. */
export type TagKey = 'colors' | 'subjects' | 'mediums'
export type TagValue<Key extends TagKey = TagKey> = MediaTagFilter[Key][number]

export const LIBRARY_COLOR_SWATCHES: Record<MediaColor, string> = {
  red: '#e03131',
  orange: '#f08c00',
  yellow: '#fcc419',
  green: '#2f9e44',
  teal: '#0ca678',
  blue: '#1c7ed6',
  purple: '#7048e8',
  pink: '#e64980',
  brown: '#8d5b3b',
  beige: '#d8c3a0',
  black: '#111111',
  white: '#ffffff',
  gray: '#868e96',
}

/**
 * Each list is tied to its own values: `colors` with `red` reads `library.tags.color.red`, and a
 * subject passed there does not compile.
 */
const LABELS: { [Key in TagKey]: (value: TagValue<Key>) => string } = {
  colors: (color) => translate(`library.tags.color.${color}`),
  subjects: (subject) => translate(`library.tags.subject.${subject}`),
  mediums: (medium) => translate(`library.tags.medium.${medium}`),
}

/**
 * The shared `Key` makes the compiler hold the value to the list that is named.
 */
export function tagLabel<Key extends TagKey>(key: Key, value: TagValue<Key>): string {
  return LABELS[key](value)
}
