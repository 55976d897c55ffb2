import { textOrEmpty, textStart } from '../records.ts'

const ANSWER_MAX_CHARS = 4000
/** A last sentence that ends before this part of the length would take too much of the text with it. */
const SENTENCE_END_FROM = 0.6

/** What a model wrote about images, on one line. Empty for anything but text. */
export function analysisText(value: unknown, max = 400): string {
  return textStart(textOrEmpty(value).replaceAll(/\s+/g, ' ').trim(), max)
}

/** The same, ended after a whole sentence where it is too long. */
export function clampSentence(value: unknown, max: number): string {
  const text = analysisText(value, ANSWER_MAX_CHARS)
  if (text.length <= max) return text
  const cut = textStart(text, max)
  const stop = cut.lastIndexOf('.')
  return stop > max * SENTENCE_END_FROM ? cut.slice(0, stop + 1) : cut
}
