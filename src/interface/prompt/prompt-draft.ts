import { ref } from 'vue'
import { useEnrichPrompt } from './use-enrich-prompt.ts'

/** What is being written in a prompt box, and what still goes on with it. */
export function createPromptDraft() {
  return {
    /** With its mentions. */
    text: ref(''),
    /** Images that the user has added. */
    references: ref<string[]>([]),
    enriching: ref(false),
    preparingBrand: ref(false),
    /** Why the last of these failed. */
    error: ref<string | null>(null),
    ...useEnrichPrompt(),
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
