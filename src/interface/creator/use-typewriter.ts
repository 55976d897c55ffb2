/*
 * Fills two refs bit by bit from one interval timer, the name first and then the summary, until
 * both are complete and the timer stops itself. Typing, showing and resetting all clear the
 * running timer first, so two texts never type over each other.
 */
import { onScopeDispose, ref } from 'vue'
import { textStart } from '#shared/records.ts'

const TICK_MS = 18
const SUMMARY_STEP = 2

/** Types out a name, then a summary. Call it while a component is set up. */
export function useTypewriter() {
  const typedName = ref('')
  const typedSummary = ref('')
  const typing = ref(false)
  let timer: ReturnType<typeof setInterval> | undefined

  onScopeDispose(stop)

  function stop(): void {
    clearInterval(timer)
    typing.value = false
  }

  /** Both at once. */
  function show(name: string, summary: string): void {
    stop()
    typedName.value = name
    typedSummary.value = summary
  }

  function typeOut(name: string, summary: string): void {
    show('', '')
    typing.value = true
    let nameLength = 0
    let summaryLength = 0
    timer = setInterval(() => {
      if (nameLength < name.length) typedName.value = textStart(name, ++nameLength)
      else if (summaryLength < summary.length) {
        // Two characters a tick: a summary of 100 takes 50 ticks, about 0.9 seconds.
        summaryLength += SUMMARY_STEP
        typedSummary.value = textStart(summary, summaryLength)
      } else stop()
    }, TICK_MS)
  }

  return { typedName, typedSummary, typing, typeOut, show, reset: () => show('', '') }
}
