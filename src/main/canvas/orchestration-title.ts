/*
 * Asks a fast-tier language model for a short canvas title and tidies its reply. The prompt is put
 * on one line and shortened before the call. The reply goes through sanitizeTitle, which holds it
 * to 40 characters whatever the model sent.
 */
import { firstTierModelId } from '#main/core/maker/model-tiers.ts'
import { askLanguageModel } from '#main/spending/models/language-model.ts'
import { failure } from '#shared/failures.ts'
import { OPENROUTER_EMPTY_RESPONSE } from '#shared/generation/generation-rules.ts'
import { textStart } from '#shared/records.ts'

export const ORCHESTRATION_TITLE_SYSTEM_PROMPT = `You name image-generation workflows.

You will be given the first prompt of a workflow. Reply with a short title for that workflow.

Rules:
- 2 to 5 words. Never more than 40 characters.
- Name the subject, not the medium: no "image of", "generation", "prompt", "workflow".
- Title Case. No quotes, no trailing punctuation, no explanation.
- Answer in the same language the prompt is written in.
- Reply with the title only.`

const PROMPT_MAX_CHARS = 1_500
/** Nobody waits for a title, and one that comes too late is billed as well. */
const TITLE_TIMEOUT_MS = 60_000
const ORCHESTRATION_TITLE_MAX_CHARS = 40
/** A title is rather cut within a word than left this short. */
const SHORTEST_CUT = 12

/** Names a canvas after its first prompt. A paid call. */
export async function suggestOrchestrationTitle(prompt: unknown): Promise<string> {
  const text = typeof prompt === 'string' ? textStart(oneLine(prompt), PROMPT_MAX_CHARS) : ''
  // Refused before the call, so an empty prompt costs nothing.
  if (!text) throw failure('errors.promptRequired')
  return askLanguageModel(
    {
      kind: 'enrichment',
      modelId: firstTierModelId('tier_fast'),
      source: 'ui',
      prompt: text,
      taskKey: 'orchestration-title',
      taskLabel: 'Orchestration title',
    },
    {
      system: ORCHESTRATION_TITLE_SYSTEM_PROMPT,
      user: text,
      timeoutMs: TITLE_TIMEOUT_MS,
    },
    (reply) => {
      const title = sanitizeTitle(reply ?? '')
      // A reply of nothing but quotes or punctuation ends up empty as well, and counts as no
      // answer.
      if (!title) throw new Error(OPENROUTER_EMPTY_RESPONSE)
      return title
    },
  )
}

export function sanitizeTitle(text: string): string {
  // Quotes go before punctuation: a reply of "Red Fox." first loses its quotes, which brings the
  // full stop to the end where the last step finds it.
  const title = oneLine(text)
    .replace(/^["'`«»„“”\s]+/, '')
    .replace(/["'`«»„“”\s]+$/, '')
    .replace(/[.,;:!?\s]+$/, '')
  if (title.length <= ORCHESTRATION_TITLE_MAX_CHARS) return title
  const cut = textStart(title, ORCHESTRATION_TITLE_MAX_CHARS)
  const lastSpace = cut.lastIndexOf(' ')
  // With the last space at 34 the title ends there. With it at 8 the cut goes through the word, as
  // too little would be left.
  return (lastSpace > SHORTEST_CUT ? cut.slice(0, lastSpace) : cut).trim()
}

function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}
