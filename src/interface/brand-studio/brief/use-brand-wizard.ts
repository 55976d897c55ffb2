import { computed, ref } from 'vue'
import { type BrandBrief, WIZARD_STEPS } from './use-brand-brief.ts'
import type { BrandWorkspace } from '../use-brand-workspace.ts'

const LAST_STEP = WIZARD_STEPS.length - 1

/** Which step of the brief the user may go to, and what has to be decided before. */
export function useBrandWizard(workspace: BrandWorkspace, brief: BrandBrief) {
  const { step, issues } = brief

  const highestStep = computed(() =>
    issues.value.length > 0 && !workspace.flags.value.hasResults ? 1 : LAST_STEP,
  )

  const inspirationOpen = ref(false)
  /** Where the user wanted to go when the inspiration had to be approved first. */
  let stepAfterInspiration: number | null = null

  function openInspirationReview(next: number | null = null): void {
    stepAfterInspiration = next
    step.value = 1
    inspirationOpen.value = true
  }

  async function inspirationAccepted(): Promise<void> {
    const next = stepAfterInspiration
    stepAfterInspiration = null
    if (next !== null) await goToStep(next)
  }

  async function goToStep(wanted: number): Promise<void> {
    const next = Math.min(Math.max(wanted, 0), LAST_STEP)
    if (next === step.value) return
    if (next > highestStep.value) {
      void brief.saveBrief({ quiet: true })
      return brief.showBriefIssues()
    }
    if (next > 1 && brief.needsInspirationReview.value && !workspace.isNew) {
      if (await brief.saveBrief({ quiet: true })) openInspirationReview(next)
      return
    }
    step.value = next
    void brief.saveBrief({ quiet: true })
  }

  return { highestStep, inspirationOpen, openInspirationReview, inspirationAccepted, goToStep }
}

export type BrandWizard = ReturnType<typeof useBrandWizard>
