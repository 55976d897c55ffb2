import { type MaybeRefOrGetter, shallowRef, toValue, watch } from 'vue'
import { bridge } from '../bridge.ts'

export type CreatorSource = 'style' | 'character'

interface Made {
  source: CreatorSource
  id: string
  reloadKey?: unknown
}

/** The newest images made with a style or a character; none while nobody knows. */
export function useRecentImages(made: MaybeRefOrGetter<Made>) {
  const fileNames = shallowRef<string[]>([])
  let latest: symbol | undefined

  watch(
    [() => toValue(made).source, () => toValue(made).id, () => toValue(made).reloadKey],
    async ([source, id], [sourceBefore, idBefore]) => {
      if (source !== sourceBefore || id !== idBefore) fileNames.value = []
      const question = Symbol('question')
      latest = question
      const answer = await ask(toValue(made))
      // A late answer must not show somebody else's images.
      if (latest === question) fileNames.value = answer
    },
    { immediate: true },
  )
  return fileNames
}

async function ask({ source, id }: Made): Promise<string[]> {
  try {
    const answer = await (source === 'style'
      ? bridge.styleRecentImages(id)
      : bridge.characterRecentImages(id))
    return answer.ok ? answer.fileNames : []
  } catch {
    // They are an extra: without them the drawer is still whole.
    return []
  }
}
