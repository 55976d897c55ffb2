import {
  type MentionRange,
  type MentionRangeGroup,
  isTokenEnd,
  rangesOverlap,
  widenRangeBySpace,
} from './mention-tokens.ts'

/** `inserted` takes the place of the stretch. */
export interface TextEdit extends MentionRange {
  inserted: string
}

/** What an edit has to become so that mentions stay whole; null when it may happen as it is. */
export function guardMentionEdit(
  text: string,
  selection: MentionRange,
  inputType: string,
  inserted: string,
  groups: readonly MentionRangeGroup[],
): TextEdit | null {
  const caret = selection.start
  if (selection.end > caret) return guardReplacement(selection, inserted, resolvedRanges(groups))
  if (inputType.startsWith('delete')) return guardDeletion(text, caret, inputType, groups)

  const around = resolvedRanges(groups).find(({ start, end }) => start < caret && caret < end)
  const position = around?.end ?? caret
  const apart = keepApart({ start: position, end: position }, inserted, resolvedRanges(groups))
  return position === caret && apart === inserted ? null : { start: position, end: position, inserted: apart }
}

/**
 * Deleting a word or a line can take half a mention with it. Gives the stretch that has to go as a whole, or null
 * when no mention was cut.
 */
export function completeDeletion(
  deleted: MentionRange,
  groups: readonly MentionRangeGroup[],
): MentionRange | null {
  const whole = widenOver(deleted, resolvedRanges(groups))
  return whole.start === deleted.start && whole.end === deleted.end ? null : whole
}

/** The selection with every mention that it touches. */
export function widenSelection(selection: MentionRange, groups: readonly MentionRangeGroup[]): MentionRange {
  return selection.end > selection.start ? widenOver(selection, resolvedRanges(groups)) : selection
}

function guardDeletion(
  text: string,
  caret: number,
  inputType: string,
  groups: readonly MentionRangeGroup[],
): TextEdit | null {
  const backward = inputType.endsWith('Backward')
  if (!backward && !inputType.endsWith('Forward')) return null
  const hit = groups
    .flatMap(({ ranges }) => ranges)
    .find(({ start, end }) => (backward ? start < caret && caret <= end : start <= caret && caret < end))
  return hit ? { ...widenRangeBySpace(text, hit), inserted: '' } : null
}

function guardReplacement(
  selection: MentionRange,
  inserted: string,
  mentions: readonly MentionRange[],
): TextEdit | null {
  const whole = widenOver(selection, mentions)
  const apart = keepApart(whole, inserted, mentions)
  const touched = mentions.some((range) => rangesOverlap(range, selection))
  return touched || apart !== inserted ? { ...whole, inserted: apart } : null
}

/** What is typed beside a mention must not become part of it. */
function keepApart(
  { start, end }: MentionRange,
  inserted: string,
  mentions: readonly MentionRange[],
): string {
  const before = !isTokenEnd(inserted[0]) && mentions.some((range) => range.end === start) ? ' ' : ''
  const after = /\S$/.test(inserted) && mentions.some((range) => range.start === end) ? ' ' : ''
  return before + inserted + after
}

function widenOver(selection: MentionRange, mentions: readonly MentionRange[]): MentionRange {
  const touched = mentions.filter((range) => rangesOverlap(range, selection))
  return {
    start: Math.min(selection.start, ...touched.map(({ start }) => start)),
    end: Math.max(selection.end, ...touched.map(({ end }) => end)),
  }
}

function resolvedRanges(groups: readonly MentionRangeGroup[]): MentionRange[] {
  return groups.filter(({ resolved }) => resolved).flatMap(({ ranges }) => ranges)
}
