/*
 * Moves a queued prompt into the box: text first, then the settings that the rerun names, and
 * brand, style and character only where the box is free. Then it empties the queue and focuses the
 * field. A character's mention can go in with the new text or, when the character loads later,
 * through a watcher that waits for it.
 */
import { nextTick, ref, watch } from 'vue'
import { MAX_REFERENCE_IMAGES } from '#shared/generation/generation-rules.ts'
import { trimmedText } from '#shared/records.ts'
import { putMention } from '#interface/mentions/carried-mentions.ts'
import { selectedToken } from '#interface/mentions/mention-kinds.ts'
import { findTokenRanges } from '#interface/mentions/mention-tokens.ts'
import { isGenerationAmount, isPromptRatio } from './prompt-bar-settings.ts'
import type { PromptBox } from './use-prompt-box.ts'
import { type PromptRerun, usePromptRerun } from '#interface/generation/use-prompt-rerun.ts'

/** Takes the prompt that another screen has queued, also when that was before the box existed. */
export function usePromptRerunIntake(box: PromptBox, focusField: () => void): void {
  const { pendingPromptRerun } = usePromptRerun()
  const { activeCharacter, setActiveCharacter, characterMentionKind } = box.characterChoice
  /** The character may still be loading: its mention follows when it is there. */
  const unmentionedCharacterId = ref<string | null>(null)

  // The field comes first: it gives an earlier character's mention to the new one.
  watch([unmentionedCharacterId, activeCharacter], mentionCharacter, { flush: 'post' })
  // Emptying the queue at the end of take triggers this again, and the check for null stops it
  // there.
  watch(pendingPromptRerun, (rerun) => rerun && take(rerun), { immediate: true })

  function take(rerun: PromptRerun): void {
    // A rerun without a prompt keeps the text of the box; its character's mention is then left to
    // mentionCharacter.
    const { prompt = box.text.value, characterId } = rerun
    // Text and mention come in one step, so that one Ctrl+Z brings back what was there.
    box.fill(rerun.prompt !== undefined && characterId ? withMention(prompt, characterId) : prompt)
    if (isPromptRatio(rerun.aspectRatio)) box.aspectRatio.value = rerun.aspectRatio
    if (isGenerationAmount(rerun.generations)) box.wishes.count = rerun.generations
    box.modelId.value = trimmedText(rerun.modelId) ?? box.modelId.value
    // Set directly, not through addReferences, so the room isn't applied here: too many for the
    // model show up as the box's warning.
    if (rerun.referenceFileNames !== undefined) box.references.value = namesIn(rerun.referenceFileNames)
    if (box.isFree.value) takeChoices(rerun)
    pendingPromptRerun.value = null
    void nextTick(focusField)
  }

  function takeChoices({ brandId, attachBrandLogo, styleId, characterId }: PromptRerun): void {
    // Undefined leaves the choice alone, while null is passed on and clears it.
    if (brandId !== undefined) box.brandChoice.brandId.value = brandId
    if (attachBrandLogo !== undefined) box.brandChoice.attachLogo.value = attachBrandLogo
    if (styleId !== undefined) box.styleChoice.setActiveStyle(styleId)
    if (characterId === undefined) return
    setActiveCharacter(characterId)
    unmentionedCharacterId.value = characterId
  }

  function mentionCharacter(): void {
    if (!unmentionedCharacterId.value || activeCharacter.value?.id !== unmentionedCharacterId.value) return
    // Cleared before the text changes, so the mention is added once and doesn't come back when the
    // user deletes it.
    unmentionedCharacterId.value = null
    box.text.value = withMention(box.text.value, activeCharacter.value.id)
  }

  function withMention(text: string, characterId: string): string {
    // The id is set on a copy, as the active character may not have changed yet.
    const kind = { ...characterMentionKind.value, selectedId: characterId }
    const token = selectedToken(kind)
    // A text that already has the mention is returned as it is, so take and mentionCharacter can't
    // add it twice.
    return token && findTokenRanges(text, token).length === 0 ? putMention(text, kind) : text
  }
}

function namesIn(fileNames: unknown): string[] {
  const names = Array.isArray(fileNames) ? fileNames : []
  return names.filter((name) => typeof name === 'string' && name !== '').slice(0, MAX_REFERENCE_IMAGES)
}
