import { listTierModelIds } from '#main/core/maker/model-tiers.ts'
import { PaidCallError } from '#main/core/paid-call-error.ts'
import { failureOf } from '#main/media/failure.ts'
import { type PaidCallRequest, runPaidCall, settleAnsweredCall } from '#main/spending/account/paid-call.ts'
import { runChatCompletion, type ChatCompletionOptions } from '#main/spending/openrouter/chat-completion.ts'

type Question = Omit<ChatCompletionOptions, 'apiKey' | 'modelId'>

/**
 * Asks one language model, as a paid call. `read` turns its reply into what the caller wants and throws when the
 * reply is of no use, which then stands in the log as well.
 */
export async function askLanguageModel<T>(
  call: PaidCallRequest,
  question: Question,
  read: (reply: string | null) => T,
): Promise<T> {
  let reply: string | null = null
  const ask = (asked: PaidCallRequest) =>
    runPaidCall(asked, async (apiKey) => {
      const completion = await runChatCompletion({ ...question, apiKey, modelId: asked.modelId })
      reply = completion.content
      return completion.raw
    })
  let result = await ask(call)
  for (const [index, modelId] of standIns(call.modelId).entries()) {
    if (result.ok || result.errorCategory !== 'model_unavailable') break
    result = await ask({ ...call, modelId, orderId: result.orderId, attempt: index + 2 })
  }
  if (!result.ok) throw new PaidCallError(result)
  let answer: T
  try {
    answer = read(reply)
  } catch (error) {
    settleAnsweredCall(result.logRowId, failureOf(error))
    throw error
  }
  settleAnsweredCall(result.logRowId, { ok: true })
  return answer
}

/** Nobody chooses the fast model: where it can't be reached, such as in the user's country, the next one answers. */
function standIns(modelId: string): string[] {
  const [first, ...others] = listTierModelIds('tier_fast')
  return modelId === first ? others : []
}
