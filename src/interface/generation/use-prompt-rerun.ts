import { type Ref, shallowRef } from 'vue'

/** A prompt with its settings, on its way to the prompt box of the start page. */
export interface PromptRerun {
  /** With its mention tokens. Without it, what waits in the box stays. */
  prompt?: string
  aspectRatio?: string
  generations?: number
  modelId?: string
  referenceFileNames?: string[]
  brandId?: string | null
  attachBrandLogo?: boolean
  styleId?: string | null
  characterId?: string | null
}

const pendingPromptRerun = shallowRef<PromptRerun | null>(null)

/** Other screens queue a prompt; the prompt box takes it and clears the slot. */
export function usePromptRerun(): {
  pendingPromptRerun: Ref<PromptRerun | null>
  queuePromptRerun: (rerun: PromptRerun) => void
} {
  return {
    pendingPromptRerun,
    queuePromptRerun: (rerun) => {
      // A prompt that was given back may still wait there.
      const waiting = rerun.prompt === undefined ? pendingPromptRerun.value : null
      pendingPromptRerun.value = { ...waiting, ...rerun }
    },
  }
}
