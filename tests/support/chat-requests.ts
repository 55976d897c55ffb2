import assert from 'node:assert/strict'
import type { ReceivedRequest } from '#stand-ins/stand-in.ts'

interface ChatMessage {
  content: string | { type: string; text?: string; image_url?: { url: string } }[]
}

/** A chat request as its model reads it. */
export function readChatRequest({ json }: ReceivedRequest): {
  system: string
  user: string
  images: string[]
} {
  const { messages } = json as { messages: [ChatMessage, ChatMessage] }
  const [system, user] = messages.map(({ content }) =>
    typeof content === 'string' ? [{ type: 'text', text: content, image_url: undefined }] : content,
  )
  const textOf = (parts = user) => (parts ?? []).map((part) => part.text ?? '').join('')
  return {
    system: textOf(system),
    user: textOf(),
    images: (user ?? []).flatMap((part) => part.image_url?.url ?? []),
  }
}

/** Models that think before they answer do it within the same budget. Without an answer they are paid all the same. */
export function assertRoomToThink(request: ReceivedRequest | undefined): void {
  assert(request)
  const { max_tokens: budget } = request.json as { max_tokens: number }
  assert.ok(budget >= 4_000, `The model may only write ${budget} tokens.`)
}
