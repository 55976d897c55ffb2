import { useOverlay } from '@nuxt/ui/composables'
import { computed, shallowReactive, watch } from 'vue'
import type { LivingCanvas } from '../living-canvas.ts'
import OrchestrateLaunchConfirmModal from './OrchestrateLaunchConfirmModal.vue'

export interface Launch {
  /** Images. */
  count: number
  cents: number
  /** Each image goes on to a next step. */
  chain?: boolean
}

interface LaunchQuestion {
  canvas: LivingCanvas
  launch: Launch
  answer: (isAgreed: boolean) => void
}

const questions = shallowReactive(new Set<LaunchQuestion>())

/**
 * Asks before a node is launched. Nobody is asked on another page: the question waits until its canvas is open again.
 * Without the node it is answered with no.
 */
export function confirmLaunch(canvas: LivingCanvas, nodeId: string, launch: Launch): Promise<boolean> {
  return new Promise((resolve) => {
    const question = { canvas, launch, answer }
    const stopWatching = watch(
      () => canvas.node(nodeId),
      (node) => node || answer(false),
    )
    questions.add(question)

    function answer(isAgreed: boolean): void {
      stopWatching()
      questions.delete(question)
      resolve(isAgreed)
    }
  })
}

/** The page of a canvas asks what its launches want to know. Whatever closes the dialog but its own button means no. */
export function useLaunchQuestions(canvas: LivingCanvas): void {
  const overlay = useOverlay()
  const first = computed(() => [...questions].find((question) => question.canvas === canvas))
  watch(
    first,
    async (question, _earlier, onCleanup) => {
      if (!question) return
      const dialog = overlay.create(OrchestrateLaunchConfirmModal, { destroyOnClose: true })
      let isOpen = true
      onCleanup(() => {
        if (!isOpen) return
        isOpen = false
        dialog.close()
      })
      const isAgreed = (await dialog.open(question.launch)) === true
      // It was closed with the page: the question still waits.
      if (!isOpen) return
      isOpen = false
      question.answer(isAgreed)
    },
    { immediate: true },
  )
}
