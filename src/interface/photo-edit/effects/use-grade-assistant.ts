import { computed, shallowReactive, watch } from 'vue'
import { GRADE_HISTORY_LIMIT } from '#shared/photo-edit/color-grade.ts'
import type { ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import { failureText } from '#interface/base/failure-text.ts'
import { waitingWords } from '#interface/base/waiting-words.ts'
import { bridge } from '#interface/bridge.ts'

/** They last: an answer may come when what was graded has left the screen. */
export interface GradedSettings {
  read: () => ShaderParams
  merge: (changes: ShaderParams) => void
}

export interface Grade {
  /** What is graded, by its id. Its wishes wait there while something else is shown. */
  place: string
  /** The photo's name in the library; empty while none is chosen. */
  fileName: string
  settings: GradedSettings
}

/** What came of the wishes for the look of one photo. */
interface Talk {
  fileName: string
  asking: boolean
  failure: string
  note: string
  /** What “Undo” brings back. */
  before: ShaderParams | null
  /** What was wished before goes along with each new one. */
  history: string[]
}

/** By what is graded. */
const wishes = waitingWords('grade')
const NOTHING_SAID = { note: '', before: null, history: [] }
const talks = new Map<string, Talk>()

function talkAbout(place: string): Talk {
  const talk =
    talks.get(place) ?? shallowReactive<Talk>({ fileName: '', asking: false, failure: '', ...NOTHING_SAID })
  talks.set(place, talk)
  return talk
}

/** For values that are saved nowhere and are replaced now: they may have been paid for. */
export function rememberGrade(place: string, params: ShaderParams): void {
  Object.assign(talkAbout(place), { before: { ...params }, note: '' })
}

export function canRecallGrade(place: string): boolean {
  return talkAbout(place).before !== null
}

/** What “Undo” brings back: the values from before an answer, a preset or “Defaults”. Only once. */
export function recallGrade(place: string): ShaderParams | null {
  const { before } = talkAbout(place)
  Object.assign(talkAbout(place), { before: null, note: '' })
  return before
}

export function useGradeAssistant(grade: Readonly<Grade>) {
  const talk = computed(() => talkAbout(grade.place))
  const wish = wishes.field(() => grade.place)
  const canAsk = computed(() => Boolean(grade.fileName && wish.value.trim()) && !talk.value.asking)

  watch(
    [talk, () => grade.fileName],
    ([current, fileName]) => {
      if (current.fileName !== fileName) Object.assign(current, { fileName, ...NOTHING_SAID })
    },
    { immediate: true },
  )

  async function ask(): Promise<void> {
    if (!canAsk.value) return
    const { place, fileName, settings } = grade
    const asked = talk.value
    asked.asking = true
    asked.failure = ''
    const prompt = wish.value.trim()
    try {
      const answer = await bridge.suggestGrade({
        fileName,
        prompt,
        history: [...asked.history],
        params: { ...settings.read() },
      })
      if (!answer.ok) {
        asked.failure = failureText(answer)
        return
      }
      // It was meant for a photo that is no longer here.
      if (asked.fileName !== fileName) return
      asked.before = { ...settings.read() }
      asked.history = [...asked.history, prompt].slice(-GRADE_HISTORY_LIMIT)
      asked.note = answer.note
      wishes.keep(place, '')
      settings.merge(answer.params)
    } catch (cause) {
      asked.failure = failureText(cause)
    } finally {
      asked.asking = false
    }
  }

  function undo(): void {
    const before = recallGrade(grade.place)
    if (before) grade.settings.merge(before)
  }

  return { talk, wish, canAsk, ask, undo }
}
