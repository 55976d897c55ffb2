/*
 * Polls a screen until its tour can begin. While all conditions hold, a timer looks at the page
 * again and again, and the tour starts once two checks in a row find the same steps. The timer,
 * the last list of steps and the count of changes are shared by the checks and cleared together by
 * `forget`.
 */
import { computed, nextTick, onScopeDispose, watch } from 'vue'
import { useRoute } from 'vue-router'
import { optionalBridge } from '#interface/bridge.ts'
import { useOnboardingState } from '#interface/onboarding/onboarding.ts'
import { useTermsConsent } from '#interface/terms/terms-consent.ts'
import { useTutorial } from './tours.ts'
import { findTarget } from './spotlight-target.ts'
import { tutorialStepSelector, type TutorialId } from './tutorials.ts'

const FIRST_CHECK_MS = 400
const NEXT_CHECK_MS = 700
/** A screen that never comes to rest gets its tour all the same. */
const MAX_UNSTABLE_CHECKS = 10

/** Starts a tour by itself, once its screen is open, uncovered and has come to rest. */
export function useTutorialStart(id: TutorialId): void {
  const { tutorial, hydrated, isComplete, isActive, start, stop } = useTutorial(id)
  const { isComplete: onboarded } = useOnboardingState()
  const { needsConsent } = useTermsConsent()
  const route = useRoute()
  const onItsScreen = computed(() => tutorial.runsOn(route.path))
  const mayStart = computed(
    () =>
      hydrated.value &&
      !isComplete.value &&
      !isActive.value &&
      onItsScreen.value &&
      onboarded.value &&
      !needsConsent.value &&
      optionalBridge.getAppSetting !== undefined,
  )

  let timer: ReturnType<typeof setTimeout> | undefined
  let stepsBefore = ''
  let unstableChecks = 0

  watch(
    mayStart,
    (may) => {
      forget()
      if (may) checkIn(FIRST_CHECK_MS)
    },
    { immediate: true },
  )
  // This can't hang on `mayStart`, which also turns false when the tour itself begins.
  watch(onItsScreen, (stays) => {
    if (!stays) stop()
  })
  onScopeDispose(forget)

  function forget(): void {
    clearTimeout(timer)
    stepsBefore = ''
    unstableChecks = 0
  }

  function checkIn(delayMs: number): void {
    clearTimeout(timer)
    timer = setTimeout(() => void check(), delayMs)
  }

  async function check(): Promise<void> {
    await nextTick()
    // The conditions may have changed while this waited for the next tick.
    if (!mayStart.value) return
    if (document.querySelector('[data-tutorial-blocked]')) return checkIn(NEXT_CHECK_MS)

    const { steps, hasTarget } = availableSteps()
    // Steps without a target are in the list even on an empty page, so only a found target shows
    // that the screen is there.
    if (!hasTarget) {
      forget()
      return checkIn(NEXT_CHECK_MS)
    }
    // The first check differs from the empty list, so a steady screen starts after 400 + 700 =
    // 1100 ms. One that keeps changing starts at the eleventh check, after 400 + 10 × 700 = 7400
    // ms.
    const isStable = steps.join('|') === stepsBefore
    if (!isStable && unstableChecks < MAX_UNSTABLE_CHECKS) {
      stepsBefore = steps.join('|')
      unstableChecks += 1
      return checkIn(NEXT_CHECK_MS)
    }
    forget()
    start(steps)
  }

  function availableSteps(): { steps: string[]; hasTarget: boolean } {
    let hasTarget = false
    const steps = tutorial.steps.filter((step) => {
      const selector = tutorialStepSelector(id, step)
      if (!selector) return true
      const found = findTarget(selector) !== null
      hasTarget ||= found
      return found
    })
    return { steps: steps.map((step) => step.id), hasTarget }
  }
}
