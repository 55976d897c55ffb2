import { ref } from 'vue'
import { bridge } from '../bridge.ts'

const isPaused = ref(false)
let asked = false

/** The switch that makes the main process refuse new paid calls. */
export function useGenerationKillSwitch() {
  if (!asked) {
    asked = true
    void refresh()
  }
  return { isPaused, setPaused, toggle: () => setPaused(!isPaused.value), refresh }
}

async function refresh(): Promise<void> {
  try {
    const answer = await bridge.getGenerationPaused()
    if (answer.ok) isPaused.value = answer.paused
  } catch {
    // The state known before stays.
  }
}

/** Answers what went wrong: whoever believes that nothing is bought any more has to know. */
async function setPaused(paused: boolean): Promise<unknown> {
  isPaused.value = paused
  try {
    const answer = await bridge.setGenerationPaused(paused)
    if (!answer.ok) throw new Error(answer.error)
    isPaused.value = answer.paused
    return null
  } catch (cause) {
    await refresh()
    return cause
  }
}
