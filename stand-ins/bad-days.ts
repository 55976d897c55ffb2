import { countryRefusal, gatewayPage, lateRefusal, providerRefusal, refusal } from './openrouter-answers.ts'
import type { Answer } from './stand-in.ts'

/** How the service can fail for hours. `serve` makes the answer of a good day, and bills it. */
const DAYS = {
  /** The work was done and billed, and its answer came too late for the gateway. */
  late: async (serve) => {
    await serve()
    return gatewayPage(524, 'openrouter.ai | 524: A timeout occurred')
  },
  /** The connection breaks in the middle of the answer. */
  cutOff: async (serve) => ({ ...(await serve()), cutOff: true }),
  /** A success whose text ends in the middle, with the error beside it. */
  halfText: async (serve) => withChoice(await serve(), halfOf),
  /** A success that holds nothing but an error. */
  errorInside: () => lateRefusal(502, 'Provider returned error'),
  /** Sentences, links and citations around the JSON and in it. */
  wordy: async (serve) => withChoice(await serve(), inWords),
  /** Sentences instead of the JSON. */
  noJson: async (serve) =>
    withChoice(await serve(), () => textChoice(`I looked at the [brief](a.md). ${SORRY}`)),
  noCredit: () => refusal(402, MORE_CREDITS),
  country: () => countryRefusal(),
  busy: () => providerRefusal(429, 'This model is temporarily rate-limited upstream. Please retry shortly.'),
  down: () => gatewayPage(502, '502 Bad Gateway'),
} satisfies Record<string, (serve: () => Promise<Answer>) => Answer | Promise<Answer>>

export type BadDay = keyof typeof DAYS

export async function answerOfBadDay(day: BadDay, serve: () => Promise<Answer>): Promise<Answer> {
  return DAYS[day](serve)
}

const SORRY = 'Could you tell me more about it first?'
const MORE_CREDITS =
  'This request requires more credits, or fewer max_tokens. You requested up to 12000 tokens, but can only afford 742. To increase, visit https://openrouter.ai/settings/credits and add more credits'

interface Choice {
  message: { role: string; content: string }
  finish_reason: string
  error?: { code: number; message: string }
}

/** Pictures and decisions have no choices: they come as they are. */
function withChoice(answer: Answer, change: (choice: Choice) => Choice): Answer {
  const body = answer.body as { choices?: [Choice] } | undefined
  return body?.choices ? { ...answer, body: { ...body, choices: [change(body.choices[0])] } } : answer
}

function textChoice(content: string): Choice {
  return { message: { role: 'assistant', content }, finish_reason: 'stop' }
}

function halfOf({ message: { content } }: Choice): Choice {
  const half = textChoice(content.slice(0, content.length / 2))
  return { ...half, finish_reason: 'error', error: { code: 502, message: 'Upstream idle timeout exceeded' } }
}

function inWords({ message: { content } }: Choice): Choice {
  const cited = content.replaceAll(/(\w{4,})\."/g, '$1 ([breadmag.com](https://breadmag.com/a?b=1))."')
  return textChoice(
    `According to [breadmag.com](https://breadmag.com) this is [1] what you need:\n\n${cited}\n\nShall I go on?`,
  )
}
