import { computed, ref, shallowRef, watch } from 'vue'
import type { MentionKind } from './mention-kinds.ts'
import type { MentionQuery, MentionRange } from './mention-tokens.ts'

/** One list for all the time that nothing is offered, so that typing redraws nothing. */
const NO_KINDS: readonly MentionKind[] = []

/**
 * What the list at the caret shows: first the kinds that fit what is typed after the at sign, then the items of
 * one kind. A list that was closed stays closed until something else is typed.
 */
export function useMentionMenu(kinds: () => readonly MentionKind[], query: () => MentionQuery | null) {
  const dismissed = ref<string | null>(null)
  const highlighted = ref(0)
  /** What is typed into the list of items. */
  const search = ref('')
  const opened = shallowRef<{ kind: MentionKind['key']; target: MentionRange } | null>(null)

  const offeredKinds = computed(() => {
    const typed = query()
    if (!typed || opened.value || keyOf(typed) === dismissed.value) return NO_KINDS
    return kinds().filter(({ trigger }) => trigger.toLowerCase().startsWith(typed.text.toLowerCase()))
  })
  const openKind = computed(() => kinds().find(({ key }) => key === opened.value?.kind) ?? null)
  /** Where the mention stands that the list is about. */
  const target = computed<MentionRange | null>(() => opened.value?.target ?? query())

  watch(
    () => offeredKinds.value.map(({ key }) => key).join(),
    () => (highlighted.value = 0),
  )
  watch(
    () => {
      const typed = query()
      return typed && keyOf(typed)
    },
    (key) => key && openNamedKind(key),
  )

  /** Whoever types the whole trigger needn't choose the kind. */
  function openNamedKind(key: string): void {
    if (dismissed.value !== key) dismissed.value = null
    const typed = query()
    if (!typed || opened.value || dismissed.value) return
    const named = kinds().find(({ trigger }) => trigger.toLowerCase() === typed.text.toLowerCase())
    if (named) open(named, typed)
  }

  // Whoever goes on typing a mention by hand types its hyphen first.
  watch(search, (typed) => (search.value = typed.replace(/^-/, '')))

  function open(kind: MentionKind, where: MentionRange): void {
    search.value = ''
    opened.value = { kind: kind.key, target: { start: where.start, end: where.end } }
  }

  function highlightNext(step: 1 | -1): void {
    const count = offeredKinds.value.length
    highlighted.value = (highlighted.value + step + count) % count
  }

  /** The text tells what must not open again by itself. Gives the target of a closed item list. */
  function dismiss(text: string): MentionRange | null {
    const closed = opened.value?.target ?? null
    const where = target.value
    if (where) ignore({ ...where, text: text.slice(where.start + 1, where.end) })
    opened.value = null
    return closed
  }

  function ignore(typed: MentionQuery | null): void {
    dismissed.value = typed && keyOf(typed)
  }

  return {
    offeredKinds,
    ignore,
    openKind,
    highlighted,
    search,
    target,
    open,
    close: () => (opened.value = null),
    dismiss,
    highlightNext,
  }
}

function keyOf({ start, text }: MentionQuery): string {
  return `${start}:${text}`
}
