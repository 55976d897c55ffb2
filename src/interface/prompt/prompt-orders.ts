import { joinPrompts } from '#shared/prompt/prompt-permutations.ts'
import type { PromptSubmit } from './prompt-submit.ts'

interface PromptOrders {
  /** The text in the box, with mentions and permutations. */
  typed: () => string
  /** Whether the batch was accepted. */
  start: (batch: PromptSubmit) => Promise<boolean>
  giveBack: (prompt: string, refused: PromptSubmit) => void
}

/**
 * For a page with a prompt box: the box is emptied when it sends. What was refused returns, but nothing that would then
 * be paid for twice.
 */
export function promptOrders({ typed, start, giveBack }: PromptOrders): (batch: PromptSubmit) => void {
  /** What one click asks for. The box sends it as one batch for each permutation, all in the same moment. */
  const clicked: PromptSubmit[] = []

  async function startAll(batches: PromptSubmit[], text: string): Promise<void> {
    const started = await Promise.all(batches.map(start))
    const refused = batches.filter((_, index) => !started[index])
    const [first] = refused
    if (!first) return
    const isWhole = refused.length === batches.length
    giveBack(isWhole ? text : joinPrompts(refused.map(({ prompt }) => prompt)), first)
  }

  return (batch) => {
    if (clicked.push(batch) > 1) return
    const text = typed() || batch.prompt
    queueMicrotask(() => void startAll(clicked.splice(0), text))
  }
}
