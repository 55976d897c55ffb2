/**
 * A message as the build leaves it: a plain text, a text with placeholders (texts and placeholder names in
 * turn, beginning and ending with a text), the two forms of a plural, or the texts of a list.
 */
export type Message = string | { parts: string[] } | { plural: [Message, Message] } | { list: Message[] }
export type Catalog = Record<string, Message>
export type MessageValues = Record<string, string | number>

const BLANK_AFTER_ONE_LETTER_WORD = /(?<=(?:^|[\s("'„“‘«])[aiouwz])[ \t]+(?=\S)/giu
const NO_BREAK_SPACE = '\u00A0'

/** Binds each one-letter word to the next one, so that no line ends with it. */
export function bindOneLetterWords<T>(text: T): T {
  if (typeof text !== 'string') return text
  return text.replace(BLANK_AFTER_ONE_LETTER_WORD, NO_BREAK_SPACE) as T & string
}

/** A count chooses the plural form and also fills `{n}` and `{count}`. */
export function formatMessage(message: Message, values: MessageValues | number = {}): string {
  // The build has bound the words of plain texts already.
  if (typeof message === 'string') return message
  if (typeof values === 'number') return formatMessage(message, { n: values, count: values })
  if ('list' in message) return message.list.map((item) => formatMessage(item, values)).join(' ')
  if ('plural' in message) return formatMessage(message.plural[isOne(values) ? 0 : 1], values)
  const text = message.parts.map((part, index) => (index % 2 === 0 ? part : (values[part] ?? ''))).join('')
  return bindOneLetterWords(text)
}

function isOne({ n, count }: MessageValues): boolean {
  return Math.abs(Number(n ?? count)) === 1
}
