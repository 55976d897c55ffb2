/*
 * Prices what the box asks for and turns a click into batches. submit copies the inputs first,
 * then waits for references still being saved and for the brand's look, and only then sends, so
 * later changes in the box don't reach the order, apart from the references. If one of these steps
 * fails, nothing is sent and the text stays. After sending, it clears what is unchanged and starts
 * a short cooldown. The work goes on after the component is unmounted, which `gone` records.
 */
import { computed, onUnmounted, ref } from 'vue'
import { picturePriceCents } from '#shared/generation/picture-price.ts'
import { expandPromptPermutations } from '#shared/prompt/prompt-permutations.ts'
import { bridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import { useSpendObstacle } from '#interface/account/spend-obstacle.ts'
import {
  type BrandLook,
  buildPromptSubmits,
  promptCostCents,
  type PromptInputs,
} from './prompt-submission.ts'
import type { PromptSubmit } from './prompt-submit.ts'
import { failureText, keptFailureText, useNotify } from '#interface/base/use-notify.ts'
import type { PromptBox, PromptBoxPlace } from './use-prompt-box.ts'

/** Keeps a double click from paying twice. */
const COOLDOWN_MS = 1000

/** The price of what the box asks for, and what Generate does. */
export function usePromptSubmission(
  place: Readonly<PromptBoxPlace>,
  box: PromptBox,
  /** Also works when the user has left the page meanwhile. */
  send: (batch: PromptSubmit) => void,
) {
  const obstacle = useSpendObstacle()
  const { preparing } = box
  const { activeCharacterId, setActiveCharacter } = box.characterChoice
  const { notifyError } = useNotify()
  const coolingDown = ref(false)
  let cooldown: ReturnType<typeof setTimeout> | undefined
  let gone = false
  onUnmounted(() => {
    clearTimeout(cooldown)
    gone = true
  })

  /** An order of a single picture leaves it to its model. */
  const resolution = computed(() => (place.single ? null : box.capabilities.value.resolution))
  // At 4 cents a picture, 3 runs cost 4 × 3 = 12, plus what the references cost. A scene check
  // counts each permutation, or 1 prompt when the text has none.
  const costCents = computed(() =>
    promptCostCents({
      priceCents: picturePriceCents(box.model.value ?? null, resolution.value),
      runs: box.runs.value,
      hasReferences:
        box.references.value.length > 0 || box.attached.value.brandLogo || box.attached.value.styleSheet,
      checkedPrompts: box.thinks.value ? (box.permutations.value ?? 1) : 0,
    }),
  )
  const canSubmit = computed(
    () =>
      !box.enriching.value &&
      !preparing.value &&
      !coolingDown.value &&
      obstacle.value === null &&
      box.hasPrompt.value &&
      box.modelId.value !== '' &&
      box.expansion.value.ok &&
      box.warning.value === null,
  )

  async function submit(): Promise<void> {
    const inputs = canSubmit.value ? readInputs() : null
    if (!inputs) return
    const text = box.text.value
    // Read before the first wait, like the inputs, so that switching the logo off meanwhile
    // doesn't change this order.
    const attachLogo = box.brandChoice.attachLogo.value
    box.error.value = null

    // Set before anything is awaited: canSubmit turns false at once, and a second call ends at its
    // first line.
    preparing.value = true
    try {
      if (box.arriving.isAwaited.value && !(await takeArriving(inputs))) return
      const brand = inputs.brandId ? await prepareBrand(inputs.brandId, attachLogo) : null
      // prepareBrand has already shown the reason. Returning here also skips the clearing and the
      // cooldown, so the user can try again right away.
      if (inputs.brandId && !brand) return
      for (const batch of buildPromptSubmits(inputs, brand)) send(batch)
    } finally {
      preparing.value = false
    }
    clearWhatWasSent(text, inputs)
    // When nothing had to be awaited, `preparing` is over within the same moment, and only the
    // cooldown stops the second click. After unmounting no timer is started, since the cleanup has
    // already run.
    if (!gone) startCooldown()
  }

  /** References that were still being saved belong to the order. False when one of them is lost. */
  async function takeArriving(inputs: PromptInputs): Promise<boolean> {
    const arrived = await box.arriving.arrived()
    // Read again because the copy from the click lacks the images that were still being saved.
    // clearWhatWasSent later compares with this newer list.
    inputs.ownReferences = [...box.references.value]
    return arrived
  }

  function readInputs(): PromptInputs | null {
    const expansion = expandPromptPermutations(box.prompt.value.trim())
    if (!expansion.ok) return null
    const { single, embedded } = place
    // A text with 3 permutations becomes 3 batches of 1 image; a plain text with a count of 4
    // becomes 1 batch of 4. A single box takes only the first prompt, with 1 image.
    return {
      prompts: single ? expansion.prompts.slice(0, 1) : expansion.prompts,
      generations: single || expansion.hasPermutations ? 1 : box.wishes.count,
      enriched: box.enriched.value,
      brandId: box.brandChoice.chosenBrandId.value,
      style: box.styleChoice.style.value,
      characterId: box.character.value?.id ?? null,
      ownReferences: [...box.references.value],
      modelId: box.modelId.value,
      aspectRatio: box.aspectRatio.value,
      resolution: resolution.value,
      quality: single ? null : box.capabilities.value.quality,
      think: box.thinks.value,
      transparent: !embedded && box.transparent.value,
      withSnapshot: box.isFree.value,
    }
  }

  /** Null when the brand's look can't be told: then nothing is sent. The reason stands in the box. */
  async function prepareBrand(brandId: string, attachLogo: boolean): Promise<BrandLook | null> {
    try {
      const answer = await bridge.brandStyleEssence(brandId)
      if (answer.ok) return { essence: answer.essence, logoFileName: attachLogo ? answer.logoFileName : null }
      showFailure(keptFailureText(answer.error))
    } catch (cause) {
      showFailure(failureText(cause, translate('promptBox.brandEssenceFailed')))
    }
    return null
  }

  function showFailure(message: string): void {
    box.error.value = message
    // Once the box has left the screen its error line can't be seen, so the message also goes out
    // as a notification.
    if (gone) notifyError(message, translate('promptBox.brandEssenceFailed'))
  }

  /** What the user has changed since the click stays. */
  function clearWhatWasSent(text: string, { characterId, ownReferences }: PromptInputs): void {
    // The character is dropped only together with the text, and only if it is still the one that
    // was sent.
    if (box.text.value === text) {
      box.text.value = ''
      box.enriched.value = false
      if (characterId && characterId === activeCharacterId.value) setActiveCharacter(null)
    }
    // References are judged apart from the text, by length, names and order: an image added during
    // the wait for the brand keeps the whole list.
    const { references } = box
    const unchanged =
      references.value.length === ownReferences.length &&
      references.value.every((name, index) => name === ownReferences[index])
    if (unchanged) references.value = []
  }

  function startCooldown(): void {
    clearTimeout(cooldown)
    coolingDown.value = true
    cooldown = setTimeout(() => (coolingDown.value = false), COOLDOWN_MS)
  }

  return { costCents, obstacle, canSubmit, submit }
}
