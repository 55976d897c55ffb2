import { computed, effectScope, ref, shallowRef, watch } from 'vue'
import { unsentTable } from '#interface/base/unsent.ts'
import { activeCharacterId, setActiveCharacter } from '#interface/characters/use-active-character.ts'
import { createArrivingFiles } from '#interface/media/arriving-files.ts'
import { createMentionMemory } from '#interface/mentions/use-mention-text.ts'
import { isRecord, textOrEmpty, trimmedText } from '#shared/records.ts'

/** What is being written in a prompt box, and what still goes on with it. */
export function createPromptDraft({ text, references, enriched }: Omit<StoredDraft, 'characterId'> = EMPTY) {
  /** The enrichment that the text waits for. */
  const enrichment = shallowRef<symbol | null>(null)
  return {
    /** With its mentions. */
    text: ref(text),
    mentions: createMentionMemory(),
    /** Images that the user has added. */
    references: ref([...references]),
    arriving: createArrivingFiles(),
    enrichment,
    enriching: computed(() => enrichment.value !== null),
    /** Whether the text went through an enrichment since it was last replaced. */
    enriched: ref(enriched),
    /** Generate was clicked, and what belongs to the order is still on its way. */
    preparing: ref(false),
    /** Why the last of these failed. */
    error: ref<string | null>(null),
  }
}

export type PromptDraft = ReturnType<typeof createPromptDraft>

interface StoredDraft {
  text: string
  references: readonly string[]
  enriched: boolean
  /** Who was chosen for it. A style and a brand stay chosen by themselves. */
  characterId: string | null
}

const EMPTY: StoredDraft = { text: '', references: [], enriched: false, characterId: null }

const stored = unsentTable('prompt', (value): StoredDraft => {
  // Earlier versions kept the words alone.
  if (!isRecord(value)) return { ...EMPTY, text: textOrEmpty(value) }
  const { text, references, enriched, characterId } = value
  return {
    text: textOrEmpty(text),
    references: Array.isArray(references) ? references.filter((name) => typeof name === 'string') : [],
    enriched: enriched === true,
    characterId: trimmedText(characterId),
  }
})

const drafts = new Map<string, PromptDraft>()

/** It waits, and what was begun goes on, while the user looks something up on another page. */
export function startPageDraft(): PromptDraft {
  return draftOf('')
}

/** The same for a brand's board, and for each place in its book: a click beside that box closes it. */
export function brandDraft(brandId: string, place?: string): PromptDraft {
  return draftOf(place ? `${brandId}:${place}` : brandId)
}

function draftOf(id: string): PromptDraft {
  const known = drafts.get(id)
  if (known) return known
  const left = stored.get(id) ?? EMPTY
  const draft = createPromptDraft(left)
  drafts.set(id, draft)
  const isStartPage = id === ''
  if (isStartPage && left.characterId) setActiveCharacter(left.characterId)
  const draftNow = (): StoredDraft => ({
    text: draft.text.value,
    references: draft.references.value,
    enriched: draft.enriched.value,
    characterId: isStartPage ? activeCharacterId.value : null,
  })
  // It lasts longer than the box that asked for it first.
  effectScope(true).run(() => {
    watch(draftNow, (now) =>
      now.text || now.references.length > 0 ? stored.set(id, now) : stored.delete(id),
    )
  })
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
