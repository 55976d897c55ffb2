import { textOrEmpty } from '#shared/records.ts'
import type { ReceivedRequest } from '#stand-ins/stand-in.ts'
import { readChatRequest } from '../tests/support/chat-requests.ts'

/** Prints what models were told, in the order in which they were asked. */
export function printQuestions(requests: readonly ReceivedRequest[]): void {
  for (const request of requests) if (request.method === 'POST') console.log(describe(request))
}

/** What a model reads: the rules and the brief of a chat, the prompt of a picture, the facts of a decision. */
function describe(request: ReceivedRequest): string {
  const { model, messages, prompt, state } = request.json as Record<string, unknown>
  const heading = `\n######## ${textOrEmpty(model)}`
  if (!messages) return [heading, textOrEmpty(prompt) || JSON.stringify(state, null, 2)].join('\n')
  const { system, user, images } = readChatRequest(request)
  return [heading, system, `\n######## The brief, with ${images.length} images`, user].join('\n')
}
