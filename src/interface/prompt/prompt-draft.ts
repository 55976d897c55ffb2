import { computed, ref, shallowRef } from 'vue'
import { createArrivingFiles } from '#interface/media/arriving-files.ts'
import { createMentionMemory } from '#interface/mentions/use-mention-text.ts'

/** What is being written in a prompt box, and what still goes on with it. */
export function createPromptDraft() {
  /** The enrichment that the text waits for. */
  const enrichment = shallowRef<symbol | null>(null)
  return {
    /** With its mentions. */
    text: ref(''),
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

/** The same for the pictures of a brand's board: a click beside that box closes it. */
export function brandDraft(brandId: string): PromptDraft {
  const draft = brandDrafts.get(brandId) ?? createPromptDraft()
  brandDrafts.set(brandId, draft)
  return draft
}
