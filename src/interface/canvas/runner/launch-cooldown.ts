import { onScopeDispose, readonly, ref } from 'vue'

const LAUNCH_REST_MS = 1000

/** Rests a run button after each launch, so that a double click doesn't pay twice. */
export function launchCooldown(restMs = LAUNCH_REST_MS) {
  const isCooldown = ref(false)
  let timer: ReturnType<typeof setTimeout> | undefined
  onScopeDispose(clear, true)

  function trigger(): void {
    clearTimeout(timer)
    isCooldown.value = true
    timer = setTimeout(clear, restMs)
  }

  function clear(): void {
    clearTimeout(timer)
    isCooldown.value = false
  }

  return { isCooldown: readonly(isCooldown), trigger, clear }
}
