/*
 * Joins the separate choices of a prompt box (model, brand, style, character, references) with a
 * draft that holds its text, and derives from them what the rest of the box reads. The model and
 * the attached extras set the room for references and the warning; the text's permutations set the
 * number of runs. A change of a remembered setting is written back, and enrich and fill replace
 * the text, sharing draft.enrichment to tell whether an answer is still wanted.
 */
import { computed, reactive, ref, watch } from 'vue'
import type { Brand } from '#shared/brands/brands.ts'
import { expandPromptPermutations } from '#shared/prompt/prompt-permutations.ts'
import { failureText } from '#interface/base/use-notify.ts'
import { bridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import { carryMentions } from '#interface/mentions/carried-mentions.ts'
import type { MentionKind } from '#interface/mentions/mention-kinds.ts'
import { brandDraft, createPromptDraft, type PromptDraft, startPageDraft } from './prompt-draft.ts'
import { readPromptBarSettings, writePromptBarSettings } from './prompt-bar-settings.ts'
import { promptCapabilities } from './prompt-capabilities.ts'
import { maxReferences, referenceRoom, referenceWarning } from './prompt-references.ts'
import { useActiveCharacter } from '#interface/characters/use-active-character.ts'
import { useOwnReferences } from './use-own-references.ts'
import { usePromptBrand } from './use-prompt-brand.ts'
import { usePromptModel } from './use-prompt-model.ts'
import { usePromptStyle } from './use-prompt-style.ts'

export interface PromptBoxPlace {
  /** Inside a page or a popover, where some choices make no sense. */
  embedded: boolean
  /** The brand that all images of the box are for. */
  lockedBrand: Brand | null
  /** For one image only. */
  single: boolean
  /** Where in the brand's book the image will stand. */
  bookPlace?: string | undefined
}

/**
 * Follows the return value below, so a field added or renamed there changes what the callers of
 * this type can read.
 */
export type PromptBox = ReturnType<typeof usePromptBox>

/** Everything that is chosen in a prompt box, and what follows from it. */
export function usePromptBox(place: Readonly<PromptBoxPlace>) {
  const remembered = readPromptBarSettings()
  /** The start page's own box: styles, characters and the scene check belong to it alone. */
  const isFree = computed(() => !place.embedded && !place.lockedBrand)
  // Read once during setup: the box keeps this draft even if the place changes later.
  const draft = isFree.value ? startPageDraft() : draftBeside(place)
  const { text, enriching, error, enriched } = draft
  /** The text without its mentions. */
  const prompt = ref('')
  const hasPrompt = computed(() => prompt.value.trim() !== '')
  const transparent = ref(false)

  const modelChoice = usePromptModel(remembered)
  const brandChoice = usePromptBrand(remembered, () => place.lockedBrand)
  const styleChoice = usePromptStyle(() => isFree.value)
  const characterChoice = useActiveCharacter()
  // Outside the free box an active character counts as none, so it takes no room for references
  // and isn't sent.
  const character = computed(() => (isFree.value ? characterChoice.activeCharacter.value : null))

  const wishes = reactive({
    count: remembered.generationCount,
    resolution: remembered.resolution,
    quality: remembered.quality,
    think: remembered.think,
  })
  const capabilities = computed(() => promptCapabilities(modelChoice.model.value, wishes))
  // The wish itself stays as it is where the scene check isn't offered, and is still remembered
  // for the next box.
  const thinks = computed(() => isFree.value && !place.single && wishes.think)

  const expansion = computed(() => expandPromptPermutations(prompt.value))
  /** How many images the text itself asks for; null when it doesn't. */
  const permutations = computed(() =>
    expansion.value.ok && expansion.value.hasPermutations ? expansion.value.count : null,
  )
  // Permutations replace the chosen count, they don't multiply it: a text with 3 of them gives 3
  // runs even when the count is 4.
  const runs = computed(() => (place.single ? 1 : (permutations.value ?? wishes.count)))

  const attached = computed(() => ({
    brandLogo: brandChoice.logoAttached.value,
    styleSheet: styleChoice.style.value !== null,
    character: character.value !== null,
  }))
  const max = computed(() => maxReferences(modelChoice.model.value))
  // With a maximum of 4, a brand logo (1) and a character (2) leave 4 - 3 = 1 image for the user.
  // The room can shrink under images that are already there; they aren't removed, but the warning
  // then appears.
  const room = computed(() => referenceRoom(max.value, attached.value))
  const ownReferences = useOwnReferences(() => room.value, draft.references, draft.arriving)
  const warning = computed(() =>
    referenceWarning(max.value, ownReferences.references.value.length, attached.value),
  )

  // Styles need no check for the free box here, because usePromptStyle gives an empty list where
  // none are offered.
  const mentionKinds = computed((): MentionKind[] => [
    ...(isFree.value ? [characterChoice.characterMentionKind.value] : []),
    ...(styleChoice.readyStyles.value.length > 0 ? [styleChoice.styleMentionKind.value] : []),
    ...(!place.lockedBrand && brandChoice.brands.value.length > 0
      ? [brandChoice.brandMentionKind.value]
      : []),
  ])

  // Nothing is written on setup, only once one of these values changes. The model's id is left out
  // while it is empty, so that no empty id is written before a model is known.
  watch(
    () => ({
      ...(modelChoice.modelId.value && { modelId: modelChoice.modelId.value }),
      aspectRatio: modelChoice.aspectRatio.value,
      generationCount: wishes.count,
      resolution: wishes.resolution,
      quality: wishes.quality,
      think: wishes.think,
      ...(place.lockedBrand ? rememberedBrand() : chosenBrand()),
    }),
    writePromptBarSettings,
  )

  // Without a brand the id is left out, while the wish for the logo is written either way.
  function chosenBrand() {
    const { brandId, attachLogo } = brandChoice
    return { ...(brandId.value && { brandId: brandId.value }), attachBrandLogo: attachLogo.value }
  }

  /** The page of one brand must not change the start page's choice. */
  function rememberedBrand() {
    // These are the values read when the box was set up, passed on as they were; a field that was
    // absent then stays absent.
    const { brandId, attachBrandLogo } = remembered
    return { ...(brandId && { brandId }), ...(attachBrandLogo !== undefined && { attachBrandLogo }) }
  }

  async function enrich(): Promise<void> {
    // Each call has its own symbol, and only the latest one stands in the draft. A newer call or
    // fill replaces it, and the older answer is then dropped without touching text or error.
    const request = Symbol('enrichment')
    const isAwaited = () => draft.enrichment.value === request
    draft.enrichment.value = request
    error.value = null
    try {
      // The model gets the text without mentions; takeEnriched puts them back into its answer.
      const answer = await bridge.enrichPrompt(prompt.value.trim(), [], {
        transparentBg: !place.embedded && transparent.value,
        styleId: styleChoice.style.value?.id ?? null,
        characterId: character.value?.id ?? null,
        brandId: brandChoice.chosenBrandId.value,
        modelId: modelChoice.modelId.value || null,
      })
      if (!isAwaited()) return
      if (answer.ok) takeEnriched(answer.enrichedPrompt)
      else error.value = failureText(answer)
    } catch (cause) {
      if (isAwaited()) error.value = failureText(cause, translate('promptBox.enrichFailed'))
    } finally {
      // Only the request that still stands may clear the field, otherwise a late answer would end
      // the wait for a newer one.
      if (isAwaited()) draft.enrichment.value = null
    }
  }

  function takeEnriched(written: string): void {
    // The mentions come from the text as it stands when the answer arrives, so the old text has to
    // be read before it is overwritten.
    text.value = carryMentions(written, text.value, mentionKinds.value, draft.mentions.mentions.value)
    enriched.value = true
  }

  /** Another screen fills the box: an enrichment that is still underway was meant for other words. */
  function fill(words: string): void {
    // Comes before the comparison, so that a pending answer is dropped even when the words are the
    // same. In that case the text also keeps its enriched mark.
    draft.enrichment.value = null
    if (words === text.value) return
    text.value = words
    enriched.value = false
  }

  // Model and references are spread into the box, while brand and style stay nested: both have a
  // field named `loading`, and one would overwrite the other.
  return {
    text,
    prompt,
    hasPrompt,
    transparent,
    error,
    enriching,
    enriched,
    enrich,
    fill,
    mentionMemory: draft.mentions,
    preparing: draft.preparing,
    isFree,
    ...modelChoice,
    ...ownReferences,
    brandChoice,
    styleChoice,
    characterChoice,
    character,
    wishes,
    capabilities,
    thinks,
    expansion,
    permutations,
    runs,
    attached,
    room,
    warning,
    mentionKinds,
  }
}

/**
 * A box with a locked brand gets the draft for that brand and place in the book; any other box
 * beside the free one gets a draft from createPromptDraft.
 */
function draftBeside({ lockedBrand, bookPlace }: Readonly<PromptBoxPlace>): PromptDraft {
  return lockedBrand ? brandDraft(lockedBrand.id, bookPlace) : createPromptDraft()
}
