import { computed, effectScope, ref, shallowRef, watch } from 'vue'
import { waitingWords } from '#interface/base/waiting-words.ts'
import { createArrivingFiles } from '#interface/media/arriving-files.ts'
import { createMentionMemory } from '#interface/mentions/use-mention-text.ts'

/** What is being written in a prompt box, and what still goes on with it. */
export function createPromptDraft(begun = '') {
  /** The enrichment that the text waits for. */
  const enrichment = shallowRef<symbol | null>(null)
  return {
    /** With its mentions. */
    text: ref(begun),
    mentions: createMentionMemory(),
    /** Images that the user has added. */
    references: ref<string[]>([]),
    arriving: createArrivingFiles(),
    enrichment,
    enriching: computed(() => enrichment.value !== null),
    /** Whether the text went through an enrichment since it was last replaced. */
    enriched: ref(false),
    /** Generate was clicked, and what belongs to the order is still on its way. */
    preparing: ref(false),
    /** Why the last of these failed. */
    error: ref<string | null>(null),
  }
}

export type PromptDraft = ReturnType<typeof createPromptDraft>

/** It waits, and what was begun goes on, while the user looks something up on another page. */
export const startPageDraft = createPromptDraft()

const brandDrafts = new Map<string, PromptDraft>()
const brandWords = waitingWords('brandPicture')

/** The same for a brand's board, and for each place in its book: a click beside that box closes it. */
export function brandDraft(brandId: string, place?: string): PromptDraft {
  const id = place ? `${brandId}:${place}` : brandId
  const known = brandDrafts.get(id)
  if (known) return known
  const draft = createPromptDraft(brandWords.for(id))
  brandDrafts.set(id, draft)
  // It lasts longer than the box that asked for it first.
  effectScope(true).run(() => watch(draft.text, (words) => brandWords.keep(id, words)))
  return draft
}

/** After an order that came to nothing, unless the user has begun something new. */
export function giveBack({ text, references }: PromptDraft, prompt: string, own: readonly string[]): void {
  if (text.value) return
  text.value = prompt
  references.value = [...own]
}

/** Before the same order is given again, unless something new stands there. */
export function takeBack(
  { text, references }: PromptDraft,
  prompt: string,
  ordered: readonly string[] = [],
): void {
  if (text.value !== prompt || references.value.some((name) => !ordered.includes(name))) return
  text.value = ''
  references.value = []
}
