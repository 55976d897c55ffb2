import { computed, ref, shallowRef, watch } from 'vue'
import { createEditHistory } from '#interface/base/edit-history.ts'
import {
  itemToken,
  type MentionItem,
  type MentionKind,
  selectedItem,
  selectedToken,
} from './mention-kinds.ts'
import {
  findTokenRanges,
  insertMention,
  type MentionRange,
  type MentionRangeGroup,
  mentionTrigger,
  rangesOverlap,
  removeMentionRanges,
  replaceRanges,
  resolveTokenRanges,
  segmentMentions,
  shiftTrackedRanges,
  spellOutMentions,
  type TrackedRange,
} from './mention-tokens.ts'

type KindKey = MentionKind['key']

interface Mention extends TrackedRange {
  kind: KindKey
}

type Choices = Map<KindKey, { id: string | null; token: string | null; name: string }>

interface TextState {
  text: string
  mentions: readonly Mention[]
  choices: Choices
  selection: MentionRange
}

export type MentionMemory = ReturnType<typeof createMentionMemory>

/** What a field knows of its text beside the words. It can outlive the field, like the text itself. */
export function createMentionMemory() {
  return {
    text: ref(''),
    /** Followed through every edit: the text alone wouldn't tell "Anna" from the beginning of "Anna K". */
    mentions: shallowRef<readonly Mention[]>([]),
    history: createEditHistory<TextState>(),
    /** What the mentions stand for. Null before the first field. */
    choices: shallowRef<Choices | null>(null),
  }
}

export interface MentionTextOptions {
  text: string
  /** Of an earlier field with the same text. */
  memory?: MentionMemory | undefined
  kinds: () => readonly MentionKind[]
  /** What is selected in the field before a change, for the way back. */
  selection: () => MentionRange
}

/**
 * A text with mentions. A mention that the user writes or deletes changes the choice of its kind; a choice made
 * elsewhere rewrites its mention.
 */
export function useMentionText({
  text: initialText,
  memory = createMentionMemory(),
  kinds,
  selection,
}: MentionTextOptions) {
  const { text, mentions, history, choices } = memory
  /** The kinds whose choice stood in the text before an input method began. Null while none is at work. */
  let mentionedBeforeComposing: Set<KindKey> | null = null

  const itemTokens = computed(
    () => new Map(kinds().map((kind) => [kind.key, kind.items.map((item) => itemToken(kind, item) ?? '')])),
  )
  const groups = computed(() => kinds().flatMap(groupsOf))
  const segments = computed(() => segmentMentions(text.value, groups.value))
  const cleanPrompt = computed(() => {
    const names = new Map(kinds().flatMap((kind) => (kind.isSpoken ? [[kind.key, nameOf(kind)]] : [])))
    const found = groups.value.flatMap(({ kind, resolved, ranges }) =>
      ranges.map((range) => ({ ...range, name: (resolved && names.get(kind as KindKey)) || '' })),
    )
    return spellOutMentions(
      text.value,
      found.filter(({ name }) => name),
      found.filter(({ name }) => !name),
    )
  })

  if (choices.value) takeUp(choices.value)
  else begin()
  watch(() => JSON.stringify([...currentChoices()]), followChoices)

  function begin(): void {
    text.value = initialText
    choices.value = currentChoices()
    trackSelected()
  }

  /** Text and choices may have changed since the last field was there. */
  function takeUp(earlier: Choices): void {
    replace(initialText)
    for (const [key, { token }] of earlier) {
      const tokens = [token ?? '', ...(itemTokens.value.get(key) ?? [])]
      const tracked = mentions.value.filter(({ kind }) => kind === key)
      if (token) track(key, token, resolveTokenRanges(text.value, tokens, tracked).get(token) ?? [])
    }
    followChoices()
  }

  function groupsOf(kind: MentionKind): MentionRangeGroup[] {
    return [
      { kind: kind.key, resolved: true, ranges: rangesOf(kind, selectedToken(kind)) },
      {
        kind: kind.key,
        resolved: false,
        ranges: findTokenRanges(text.value, mentionTrigger(kind.trigger), true),
      },
    ]
  }

  function rangesOf(kind: MentionKind, token: string | null, where = text.value): MentionRange[] {
    if (!token || !where.includes(token)) return []
    const all = [token, ...(itemTokens.value.get(kind.key) ?? [])]
    // Also those of other items: "Anna" that was chosen is not the beginning of "Anna K".
    const tracked = mentions.value.filter((known) => known.kind === kind.key)
    return resolveTokenRanges(where, all, tracked).get(token) ?? []
  }

  function trackedRanges(kind: KindKey, token: string): TrackedRange[] {
    return mentions.value.filter((known) => known.kind === kind && known.token === token)
  }

  /** The user changed the text. Changes of one `step` in quick succession are undone together. */
  function edit(changed: string, step?: string): void {
    if (mentionedBeforeComposing) return moveTo(changed)
    const mentioned = mentionedKinds()
    remember(step)
    moveTo(changed)
    followText(mentioned)
  }

  /** Until an input method has finished, its text is not yet what the user means. */
  function startComposing(): void {
    remember()
    mentionedBeforeComposing = mentionedKinds()
  }

  function endComposing(): void {
    const mentioned = mentionedBeforeComposing
    mentionedBeforeComposing = null
    if (mentioned) followText(mentioned)
  }

  /** The text was changed elsewhere: no choice follows. */
  function replace(changed: string): void {
    if (changed === text.value) return
    remember()
    moveTo(changed)
  }

  function moveTo(changed: string): void {
    mentions.value = shiftTrackedRanges(text.value, changed, mentions.value)
    text.value = changed
    trackSelected()
  }

  function trackSelected(): void {
    for (const kind of kinds()) {
      const token = selectedToken(kind)
      const ranges = selectedRanges(kind.key)
      if (token && !sameRanges(ranges, trackedRanges(kind.key, token))) track(kind.key, token, ranges)
    }
  }

  /** The mentions of the chosen item. They are looked for once after each change. */
  function selectedRanges(kind: KindKey): MentionRange[] {
    return groups.value.find((group) => group.kind === kind && group.resolved)?.ranges ?? []
  }

  function track(kind: KindKey, token: string, ranges: readonly MentionRange[]): void {
    const others = mentions.value.filter(
      (known) =>
        known.kind !== kind ||
        (known.token !== token && !ranges.some((range) => rangesOverlap(range, known))),
    )
    mentions.value = [...others, ...ranges.map(({ start, end }) => ({ kind, token, start, end }))]
  }

  function mentionedKinds(): Set<KindKey> {
    const keys = kinds().map(({ key }) => key)
    return new Set(keys.filter((key) => selectedRanges(key).length > 0))
  }

  /**
   * A mention chooses its item. A choice whose mention has gone ends, or gives way to an earlier one; a choice
   * that never had a mention stays.
   */
  function followText(mentionedBefore: Set<KindKey>, earlier?: Choices): void {
    for (const kind of kinds()) {
      if (selectedRanges(kind.key).length > 0) continue
      const named = kind.items.find((item) => rangesOf(kind, itemToken(kind, item)).length > 0)
      if (named) kind.select(named.id)
      else if (mentionedBefore.has(kind.key)) kind.select(earlier?.get(kind.key)?.id ?? null)
    }
  }

  /** Another choice, another name or another language: the mentions are written anew. */
  function followChoices(): void {
    const before = choices.value ?? new Map()
    const state = currentState()
    const now = currentChoices()
    choices.value = now
    const rewritten = [...before].filter(([key, { token }]) => token && token !== now.get(key)?.token)
    const original = text.value
    for (const [key, { id, token, name }] of rewritten) {
      const current = now.get(key)?.token ?? null
      // Whoever was deleted is still spoken of.
      if (current === null && !isThere(key, id)) {
        moveTo(replaceRanges(text.value, trackedRanges(key, token), name))
        endChoice(key, id)
      } else {
        rewriteMentions(key, token, current)
      }
    }
    trackSelected()
    if (text.value !== original) history.record(state)
    // Earlier texts name an item in a way that is no longer understood.
    if (rewritten.some(([key, { id }]) => id === now.get(key)?.id || !isThere(key, id))) history.forget()
  }

  function endChoice(key: KindKey, id: string | null): void {
    const kind = kinds().find((known) => known.key === key)
    if (kind?.selectedId === id) kind?.select(null)
  }

  function isThere(key: KindKey, id: string | null): boolean {
    return kinds().some((kind) => kind.key === key && kind.items.some((item) => item.id === id))
  }

  function rewriteMentions(kind: KindKey, token: string, current: string | null): void {
    const ranges = trackedRanges(kind, token)
    if (current === null) return moveTo(removeMentionRanges(text.value, ranges))
    moveTo(replaceRanges(text.value, ranges, current))
    const growth = current.length - token.length
    const moved = ranges.map(({ start, end }, index) => ({
      start: start + index * growth,
      end: end + (index + 1) * growth,
    }))
    track(kind, current, moved)
  }

  function currentChoices(): Choices {
    return new Map(
      kinds().map((kind) => [
        kind.key,
        { id: kind.selectedId, token: selectedToken(kind), name: nameOf(kind) },
      ]),
    )
  }

  /** Writes the item's mention over the target and chooses it. Gives the caret's new place. */
  function mention(kind: MentionKind, item: MentionItem, target: MentionRange): number | null {
    const token = itemToken(kind, item)
    if (!token) return null
    const inserted = insertMention(text.value, target, token, selectedToken(kind), (where, wanted) =>
      rangesOf(kind, wanted, where),
    )
    replace(inserted.text)
    const ends = [inserted.caret, inserted.caret - 1]
    track(
      kind.key,
      token,
      findTokenRanges(text.value, token).filter(({ end }) => ends.includes(end)),
    )
    kind.select(item.id)
    return inserted.caret
  }

  function remember(step?: string): void {
    history.record(currentState(), step)
  }

  function currentState(): TextState {
    return {
      text: text.value,
      mentions: mentions.value,
      choices: choices.value ?? new Map(),
      selection: selection(),
    }
  }

  /** Gives what was selected then, or null at the end of the way. The choices come back with the text. */
  function travel(step: 'undo' | 'redo'): MentionRange | null {
    const state = history[step](currentState())
    if (!state) return null
    const mentioned = mentionedKinds()
    text.value = state.text
    mentions.value = state.mentions
    followText(mentioned, state.choices)
    return state.selection
  }

  return {
    text,
    groups,
    segments,
    cleanPrompt,
    edit,
    startComposing,
    endComposing,
    replace,
    mention,
    undo: () => travel('undo'),
    redo: () => travel('redo'),
  }
}

function nameOf(kind: MentionKind): string {
  return (selectedItem(kind)?.label ?? '').replaceAll(/\s+/g, ' ').trim()
}

function sameRanges(a: readonly MentionRange[], b: readonly MentionRange[]): boolean {
  return (
    a.length === b.length &&
    a.every(({ start, end }, index) => start === b[index]?.start && end === b[index]?.end)
  )
}
