import type { Answer, StandIn } from '#stand-ins/stand-in.ts'
import { CHAT_ROUTE, chatAnswer } from '#stand-ins/openrouter.ts'
import { readChatRequest } from './chat-requests.ts'

/** What models are asked about posts, told apart by what always stands in the question. */
const WRITERS = {
  opening: /^Write \d+ opening post/m,
  pictures: /^WHAT THE USER WANTS THE POST TO BE ABOUT:$/m,
  review: /^REVIEW YOUR OWN POST/m,
  refine: /^INSTRUCTION FROM THE USER:$/m,
  adapt: /^THE APPROVED POST/m,
  design: /^THE POST$/m,
}
type Writer = keyof typeof WRITERS

export function writerAsked(user: string): Writer | null {
  const writers = Object.entries(WRITERS) as [Writer, RegExp][]
  return writers.find(([, heading]) => heading.test(user))?.[0] ?? null
}

/** Scripts what models write about posts. A function gets the question; what is missing answers nonsense. */
export function scriptWriters(
  openRouter: StandIn,
  replies: Partial<Record<Writer, string | object | ((user: string) => unknown)>>,
): void {
  openRouter.answer(CHAT_ROUTE, (request): Answer => {
    const { user } = readChatRequest(request)
    const writer = writerAsked(user)
    const reply = writer && replies[writer]
    return chatAnswer((typeof reply === 'function' ? reply(user) : reply) ?? 'Hm.')
  })
}

/** A layout as a designer writes it: a picture and a line of text. */
export function writtenLayout(text = 'Baked before noon', changes: object = {}) {
  return {
    name: 'Bread before noon',
    background: 'paper',
    layers: [
      { id: 'photo', type: 'image', slot: 0, frame: { x: 0, y: 0, w: 1, h: 0.5 } },
      { id: 'title', type: 'text', role: 'headline', text, frame: { x: 0.1, y: 0.6, w: 0.8 } },
    ],
    ...changes,
  }
}
