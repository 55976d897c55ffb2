import type { PromptNodeData } from '#shared/canvas/canvas-nodes.ts'

/** A text that enrichment rewrites, with what its user has written. */
export type PromptVersions = Pick<
  PromptNodeData,
  'prompt' | 'enriched' | 'originalPrompt' | 'enrichedPrompt' | 'isEnrichedEdited' | 'earlierPrompts'
>

/** Enrichment has written it anew. Both versions stay, and the first original. */
export function enrichedVersions(data: PromptVersions, written: string): PromptVersions {
  const { prompt, enriched } = data
  const { originalPrompt, isEnrichedEdited } = versionsNow(data)
  return replaceVersions(data, {
    prompt: written,
    enriched: true,
    enrichedPrompt: written,
    isEnrichedEdited: false,
    originalPrompt: enriched && !isEnrichedEdited && originalPrompt ? originalPrompt : prompt,
  })
}

/** The version that is left keeps what was written on in it. */
export function chosenVersions(
  data: PromptVersions,
  { text, enriched }: { text: string; enriched: boolean },
): PromptVersions {
  const chosen = enriched
    ? { enrichedPrompt: text, isEnrichedEdited: data.isEnrichedEdited }
    : { originalPrompt: text }
  return replaceVersions(data, { prompt: text, enriched, ...versionsNow(data), ...chosen })
}

/** What stands in the field is the version in use, written on. */
function versionsNow(
  data: PromptVersions,
): Pick<PromptVersions, 'originalPrompt' | 'enrichedPrompt' | 'isEnrichedEdited'> {
  const { prompt, enriched, originalPrompt, enrichedPrompt, isEnrichedEdited } = data
  if (prompt.trim() === '') return { originalPrompt, enrichedPrompt, isEnrichedEdited }
  if (!enriched) return { originalPrompt: prompt, enrichedPrompt, isEnrichedEdited }
  const isEdited = isEnrichedEdited || prompt !== enrichedPrompt
  return { originalPrompt, enrichedPrompt: prompt, isEnrichedEdited: isEdited }
}

/** Words of the user that neither version holds any more join the earlier prompts, and stay there when they are used. */
function replaceVersions(data: PromptVersions, next: Omit<PromptVersions, 'earlierPrompts'>): PromptVersions {
  const { originalPrompt, enrichedPrompt, isEnrichedEdited } = versionsNow(data)
  const typed = [originalPrompt, isEnrichedEdited ? enrichedPrompt : null]
    .filter((text) => text !== null)
    .filter((text) => text !== next.originalPrompt && text !== next.enrichedPrompt)
  return { ...next, earlierPrompts: [...new Set([...typed, ...data.earlierPrompts])] }
}
