export { shortMentionName } from '#shared/prompt/mention-name.ts'

/** A stretch of a text; `end` is exclusive. */
export interface MentionRange {
  start: number
  end: number
}

/** A mention that is followed through the edits around it. */
export interface TrackedRange extends MentionRange {
  token: string
}

/** Mentions of one kind. */
export interface MentionRangeGroup {
  kind: string
  /** They name the chosen item; otherwise they are bare triggers that wait for a name. */
  resolved: boolean
  ranges: MentionRange[]
}

export interface MentionSegment extends MentionRange {
  text: string
  /** Null for plain text. */
  kind: string | null
}

export interface MentionQuery extends MentionRange {
  /** What stands between the at sign and the caret. */
  text: string
}

export function mentionTrigger(trigger: string): string {
  return `@${trigger}`
}

export function mentionTokenText(trigger: string, shortName: string): string {
  return `${mentionTrigger(trigger)}-${shortName}`
}

/** The mention that is being typed at the caret. */
export function mentionQueryAt(text: string, caret: number): MentionQuery | null {
  const next = text.charAt(caret)
  if (next && !/\s/.test(next)) return null
  const typed = /(?:^|\s)@([^\s@]*)$/.exec(text.slice(0, caret))?.[1]
  return typed === undefined ? null : { start: caret - typed.length - 1, end: caret, text: typed }
}

/** Where the needle begins a word; with `wholeWord` also where it ends one. */
export function findTokenRanges(text: string, needle: string, wholeWord = false): MentionRange[] {
  const ranges: MentionRange[] = []
  let from = needle ? text.indexOf(needle) : -1
  while (from !== -1) {
    const end = from + needle.length
    const counts = isSpaceOrEdge(text[from - 1]) && (!wholeWord || isSpaceOrEdge(text[end]))
    if (counts) ranges.push({ start: from, end })
    from = text.indexOf(needle, counts ? end : from + 1)
  }
  return ranges
}

/** A name may be followed by a comma, but not by another letter. */
export function isTokenEnd(next: string | undefined): boolean {
  return next === undefined || /^[\s\p{P}\p{S}]/u.test(next)
}

/**
 * Which stretches of the text belong to which token. Where several could begin, the longest wins, unless a
 * preferred range says otherwise.
 */
export function resolveTokenRanges(
  text: string,
  tokens: readonly string[],
  preferred: readonly TrackedRange[] = [],
): Map<string, MentionRange[]> {
  const resolved = new Map(tokens.filter(Boolean).map((token): [string, MentionRange[]] => [token, []]))
  const found = findTokenRanges(text, '@').flatMap(({ start }) =>
    [...resolved.keys()]
      .filter((token) => text.startsWith(token, start) && isTokenEnd(characterAt(text, start + token.length)))
      .toSorted((a, b) => b.length - a.length)
      .map((token): TrackedRange => ({ token, start, end: start + token.length })),
  )
  const isPreferred = (range: TrackedRange) =>
    preferred.some(({ token, start }) => token === range.token && start === range.start)

  const accepted: TrackedRange[] = []
  for (const range of [...found.filter(isPreferred), ...found]) {
    if (!accepted.some((other) => rangesOverlap(other, range))) accepted.push(range)
  }
  for (const { token, start, end } of accepted.toSorted(byStart)) resolved.get(token)?.push({ start, end })
  return resolved
}

/** Where the ranges are after an edit. Those that the edit touched are gone. */
export function shiftTrackedRanges<Range extends TrackedRange>(
  before: string,
  after: string,
  ranges: readonly Range[],
): readonly Range[] {
  if (before === after || ranges.length === 0) return ranges
  const change = changedStretch(before, after)
  const growth = after.length - before.length
  return ranges.flatMap((range) => {
    if (range.end > change.start && range.start < change.end) return []
    const shift = range.end <= change.start ? 0 : growth
    const moved = { ...range, start: range.start + shift, end: range.end + shift }
    return after.startsWith(moved.token, moved.start) ? [moved] : []
  })
}

/** The range with the space that would be left over without it. */
export function widenRangeBySpace(text: string, { start, end }: MentionRange): MentionRange {
  if (text[end] === ' ') return { start, end: end + 1 }
  return { start: text[start - 1] === ' ' ? start - 1 : start, end }
}

/** The text without these mentions, and without one space beside each. */
export function removeMentionRanges(text: string, ranges: readonly MentionRange[]): string {
  const rest = replaceRanges(text, joinRanges(ranges.map((range) => widenRangeBySpace(text, range))))
  return ranges.length > 0 ? withoutLeadingCommas(rest) : rest
}

/** The comma behind a mention that was taken out would lead its line. */
function withoutLeadingCommas(text: string): string {
  return text.replaceAll(/^[ \t]*[,;][ \t]*/gm, '')
}

/** The text as a model reads it: names where somebody is spoken of, and nothing of the other mentions. */
export function spellOutMentions(
  text: string,
  spoken: readonly (MentionRange & { name: string })[],
  others: readonly MentionRange[],
): string {
  const rest = removeMentionRanges(text, [...spoken, ...others])
  // Mentions alone ask for nothing yet.
  if (spoken.length === 0 || !rest.trim()) return rest
  const silent = joinRanges(others.map((range) => widenRangeBySpace(text, range)))
  const spelledOut = replaceRanges(text, [...spoken, ...silent.map((range) => ({ ...range, name: '' }))])
  return others.length > 0 ? withoutLeadingCommas(spelledOut) : spelledOut
}

/** The ranges must not overlap. Each may bring a text of its own. */
export function replaceRanges(
  text: string,
  ranges: readonly (MentionRange & { name?: string })[],
  replacement = '',
): string {
  let result = ''
  let position = 0
  for (const { start, end, name = replacement } of ranges.toSorted(byStart)) {
    result += text.slice(position, start) + name
    position = end
  }
  return result + text.slice(position)
}

/** Puts the token in the target's place and leaves no other mention of it, nor of the one chosen before. */
export function insertMention(
  text: string,
  target: MentionRange,
  token: string,
  previousToken: string | null,
  findRanges: (text: string, token: string) => MentionRange[] = findTokenRanges,
): { text: string; caret: number } {
  const doomed: MentionRange[] = []
  for (const unwanted of new Set([previousToken, token])) {
    const found = unwanted ? findRanges(text, unwanted) : []
    doomed.push(...found.filter((range) => ![target, ...doomed].some((other) => rangesOverlap(other, range))))
  }
  const removed = joinRanges(doomed.map((range) => widenRangeBySpace(text, range)))
  const removedBefore = removed
    .filter(({ end }) => end <= target.start)
    .reduce((sum, { start, end }) => sum + end - start, 0)

  const rest = replaceRanges(text, removed, '')
  const start = target.start - removedBefore
  const after = rest.slice(start + target.end - target.start)
  const space = /^\s/.test(after) ? '' : ' '
  const caret = start + token.length + (space || after.startsWith(' ') ? 1 : 0)
  return { text: rest.slice(0, start) + token + space + after, caret }
}

/** The whole text in pieces: mentions, and what stands between them. */
export function segmentMentions(text: string, groups: readonly MentionRangeGroup[]): MentionSegment[] {
  const mentions = groups.flatMap(({ kind, ranges }) => ranges.map((range) => ({ ...range, kind })))
  const segments: MentionSegment[] = []
  let position = 0
  const add = (start: number, end: number, kind: string | null) => {
    if (end > start) segments.push({ start, end, text: text.slice(start, end), kind })
    position = end
  }
  for (const { start, end, kind } of mentions.toSorted(byStart)) {
    if (start < position) continue
    add(position, start, null)
    add(start, end, kind)
  }
  add(position, text.length, null)
  return segments
}

/** All that is needed to draw the mentions: what follows the last one can't move it, except the rest of its word. */
export function segmentsToLastMention(segments: readonly MentionSegment[]): MentionSegment[] {
  const last = segments.findLastIndex(({ kind }) => kind !== null)
  const [rest = ''] = /^\S*/.exec(segments[last + 1]?.text ?? '') ?? []
  const end = segments[last]?.end ?? 0
  const tail = last !== -1 && rest ? [{ start: end, end: end + rest.length, text: rest, kind: null }] : []
  return [...segments.slice(0, last + 1), ...tail]
}

export function rangesOverlap(a: MentionRange, b: MentionRange): boolean {
  return a.start < b.end && b.start < a.end
}

/** What an edit replaced, as a stretch of the text before it. */
function changedStretch(before: string, after: string): MentionRange {
  const shorter = Math.min(before.length, after.length)
  let start = 0
  while (start < shorter && before[start] === after[start]) start += 1
  let same = 0
  while (same < shorter - start && before.at(-1 - same) === after.at(-1 - same)) same += 1
  return { start, end: before.length - same }
}

function joinRanges(ranges: readonly MentionRange[]): MentionRange[] {
  const joined: MentionRange[] = []
  for (const range of ranges.toSorted(byStart)) {
    const last = joined.at(-1)
    if (last && range.start <= last.end) last.end = Math.max(last.end, range.end)
    else joined.push({ ...range })
  }
  return joined
}

function byStart(a: MentionRange, b: MentionRange): number {
  return a.start - b.start
}

function isSpaceOrEdge(character: string | undefined): boolean {
  return character === undefined || /\s/.test(character)
}

/** Whole, also where it takes two code units. */
function characterAt(text: string, index: number): string | undefined {
  const code = text.codePointAt(index)
  return code === undefined ? undefined : String.fromCodePoint(code)
}
