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

/** It waits, and what was begun goes on, while the user looks something up on another page. */
export const startPageDraft = createPromptDraft()
