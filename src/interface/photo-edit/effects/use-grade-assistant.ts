import { computed, ref, shallowRef, watch } from 'vue'
import { GRADE_HISTORY_LIMIT } from '#shared/photo-edit/color-grade.ts'
import type { ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import { failureText } from '#interface/base/use-notify.ts'
import { bridge } from '#interface/bridge.ts'

interface Grade {
  /** The photo's name in the library; empty while none is chosen. */
  fileName: () => string
  params: () => ShaderParams
  update: (params: ShaderParams) => void
}

/** Wishes for the look of one photo. What was wished before goes along with each new one. */
export function useGradeAssistant({ fileName, params, update }: Grade) {
  const wish = ref('')
  const asking = ref(false)
  const failure = ref('')
  const note = ref('')
  const beforeAnswer = shallowRef<ShaderParams>()
  let history: string[] = []

  const canAsk = computed(() => Boolean(fileName() && wish.value.trim()) && !asking.value)
  const canUndo = computed(() => beforeAnswer.value !== undefined)

  watch(fileName, () => {
    history = []
    note.value = ''
    beforeAnswer.value = undefined
  })

  async function ask(): Promise<void> {
    if (!canAsk.value) return
    asking.value = true
    failure.value = ''
    const [photo, prompt] = [fileName(), wish.value.trim()]
    try {
      const answer = await bridge.suggestGrade({
        fileName: photo,
        prompt,
        history: [...history],
        params: { ...params() },
      })
      if (!answer.ok) throw new Error(answer.error)
      // It was meant for a photo that is no longer here.
      if (fileName() !== photo) return
      beforeAnswer.value = { ...params() }
      history = [...history, prompt].slice(-GRADE_HISTORY_LIMIT)
      note.value = answer.note
      wish.value = ''
      update(answer.params)
    } catch (cause) {
      failure.value = failureText(cause)
    } finally {
      asking.value = false
    }
  }

  function undo(): void {
    if (beforeAnswer.value) update(beforeAnswer.value)
    beforeAnswer.value = undefined
    note.value = ''
  }

  return { wish, asking, failure, note, canAsk, canUndo, ask, undo }
}
