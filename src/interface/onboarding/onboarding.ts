import { computed, ref } from 'vue'
import { readSetting, readStored, store, writeSetting } from '#interface/base/kept-twice.ts'

export interface OnboardingState {
  /** From 1 to `ONBOARDING_TOTAL_STEPS`: welcome, media folder, path, then key or contact. */
  step: number
  complete: boolean
}

export const ONBOARDING_TOTAL_STEPS = 4

const STORAGE_KEY = 'vellumtide.onboarding.v1'
const SETTING_KEY = 'onboarding.complete'

const state = ref<OnboardingState>(readState())
const hydrated = ref(false)
let hydration: Promise<void> | undefined

const step = computed(() => state.value.step)
const isComplete = computed(() => state.value.complete)
/** Waits for the settings, so that nobody who is done with it sees it flash up. */
const isVisible = computed(() => hydrated.value && !state.value.complete)

/** How far the user has come in the first run. A restart continues at the same step. */
export function useOnboardingState() {
  hydration ??= hydrate()
  return {
    state,
    step,
    isComplete,
    isVisible,
    totalSteps: ONBOARDING_TOTAL_STEPS,
    setStep,
    next,
    back,
    finish,
    restart,
  }
}

function setStep(wanted: number): void {
  keep({ ...state.value, step: clampStep(wanted) })
}

function next(): void {
  if (step.value < ONBOARDING_TOTAL_STEPS) setStep(step.value + 1)
  else finish()
}

function back(): void {
  setStep(step.value - 1)
}

function finish(): void {
  keep({ step: ONBOARDING_TOTAL_STEPS, complete: true })
  void writeSetting(SETTING_KEY, '1')
}

function restart(): void {
  keep({ step: 1, complete: false })
  void writeSetting(SETTING_KEY, '0')
}

/** Done is done, whichever copy says so. */
async function hydrate(): Promise<void> {
  const completeInSettings = (await readSetting(SETTING_KEY)) === '1'
  if (completeInSettings && !state.value.complete) keep({ step: ONBOARDING_TOTAL_STEPS, complete: true })
  hydrated.value = true
}

function keep(progress: OnboardingState): void {
  state.value = progress
  store(STORAGE_KEY, progress)
}

function readState(): OnboardingState {
  const stored = readStored(STORAGE_KEY)
  return {
    step: typeof stored.step === 'number' ? clampStep(stored.step) : 1,
    complete: stored.complete === true,
  }
}

function clampStep(wanted: number): number {
  return Math.min(Math.max(Math.trunc(wanted) || 1, 1), ONBOARDING_TOTAL_STEPS)
}
