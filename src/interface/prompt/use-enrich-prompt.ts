import type { EnrichPromptOptions } from '#bridge/openrouter.ts'
import { bridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import { useNotify } from '#interface/base/use-notify.ts'

export interface EnrichableNode {
  getPrompt: () => string
  getOptions?: () => EnrichPromptOptions
  isEnriching: () => boolean
  patchData: (patch: { isEnriching?: boolean; userPrompt?: string; enriched?: boolean }) => void
}

/** Has a language model make a full brief of a short prompt, for a card on the canvas, which keeps prompt and progress in its own data. */
export function useNodeEnrich({ getPrompt, getOptions, isEnriching, patchData }: EnrichableNode) {
  const { notifyError } = useNotify()

  async function onEnrich(): Promise<void> {
    const prompt = getPrompt().trim()
    if (!prompt || isEnriching()) return
    patchData({ isEnriching: true })
    try {
      const answer = await bridge.enrichPrompt(prompt, [], getOptions?.())
      if (answer.ok) patchData({ userPrompt: answer.enrichedPrompt, enriched: true })
      else notifyError(answer, translate('promptBox.enrichFailed'))
    } catch (cause) {
      notifyError(cause, translate('promptBox.enrichFailed'))
    } finally {
      patchData({ isEnriching: false })
    }
  }

  return { onEnrich }
}
