/** In dollars for a million tokens: of those that the model reads, and of those that it writes. */
const TEXT_PRICES: Record<string, readonly [read: number, written: number]> = {
  'anthropic/claude-haiku-4.5': [1, 5],
  'anthropic/claude-sonnet-4.6': [3, 15],
  'google/gemini-3-flash': [0.5, 3],
  'halvard/tobrin-1.14': [0.1, 0.1],
}
const OTHER_TEXT = [1, 5] as const

const LETTERS_A_TOKEN = 4
const TOKENS_A_PICTURE = 1500
/** Pictures travel as long words. */
const PICTURE = /[\w+/=]{2000,}/g

export interface TextBill {
  costUsd: number
  promptTokens: number
  completionTokens: number
}

export function textBill(model: string, question: string, reply: string): TextBill {
  const pictures = question.match(PICTURE)?.length ?? 0
  const letters = question.replaceAll(PICTURE, '').length
  const promptTokens = Math.ceil(letters / LETTERS_A_TOKEN) + pictures * TOKENS_A_PICTURE
  const completionTokens = Math.ceil(reply.length / LETTERS_A_TOKEN)
  const [read, written] = TEXT_PRICES[model] ?? OTHER_TEXT
  return { costUsd: (promptTokens * read + completionTokens * written) / 1e6, promptTokens, completionTokens }
}
