/*
 * Finds dates, times, prices and offers in English and Polish text. The patterns are joined into
 * one expression, and spansIn merges neighbouring finds into ordered spans. factsIn shows those
 * spans and withoutFacts cuts them out, so the two agree on what a fact is; offerIn has narrower
 * patterns of its own.
 */
import { upperFirst } from '../brand-models/known-brand.ts'

/**
 * Stems with an open end, so "czerw" also fits "czerwca".
 */
const MONTH =
  '(?:jan|feb|mar|apr|may|june?|july?|aug|sep|oct|nov|dec|styczn|lut|marc|kwietn|maj|czerw|lip|sierp|wrze|paźdz|listop|grud)\\p{L}*'
const AMOUNT = '\\d+(?:[.,]\\d{1,2})?'
const CURRENCY = '(?:€|£|\\$|zł|PLN|EUR|USD|GBP|euros?|dollars?|pounds?)'
const EACH = '(?: (?:each|(?:an?|per|za) \\p{L}+))'

/** What somebody has to know before they come: prices and offers, dates, times. The first that fits counts. */
const KINDS = [
  `(?:(?:from|only|od|tylko) )?(?:[€£$] ?${AMOUNT}|${AMOUNT} ?${CURRENCY}(?!\\p{L}))${EACH}?`,
  `${AMOUNT}${EACH}`,
  '[−-]?\\d{1,3} ?%(?: (?:off|discount|taniej|zniżki|rabatu))?',
  'half (?:the )?price|za pół ceny|\\d for \\d(?!\\d)|\\d ?\\+ ?\\d gratis',
  '(?<!feel )free(?: (?:entry|admission))?(?! (?:to|of|from)\\b)|za darmo|bezpłatn\\p{L}+|gratis|wstęp wolny',
  `(?:(?:from|until|till|od|do) )?\\d{1,2}(?:st|nd|rd|th|\\.)?(?: ?[–-] ?\\d{1,2}\\.?)? (?:of )?${MONTH}(?: \\d{4})?`,
  `${MONTH} \\d{1,2}(?:st|nd|rd|th)?(?!\\d)(?:, \\d{4})?`,
  '\\d{1,2}[./]\\d{1,2}[./]\\d{2,4}|\\d{4}-\\d\\d-\\d\\d',
  '(?:(?:from|until|till) )?(?:mon|tues|wednes|thurs|fri|satur|sun)days?',
  'every day|daily|codziennie',
  '(?:(?:we?|od|do) )?(?:poniedział\\p{L}+|wtor(?:ek|ki)|środ[aęy]|czwart(?:ek|ki)|piąt(?:ek|ki)|sobot[aęy]|niedziel[aęeio]+)',
  "(?:(?:from|after|until|till|od|do|po) )?\\d{1,2}(?:[:.]\\d\\d)?(?: ?[–-] ?\\d{1,2}(?:[:.]\\d\\d)?)? ?(?:[ap]m|[ap]\\.m\\.|o[’']clock|rano|wieczorem)",
  '(?:(?:from|after|until|till|o|od|do|po|godz\\.) )?\\d{1,2}:\\d\\d(?: ?[–-] ?\\d{1,2}:\\d\\d)?',
  '(?:o|godz\\.) \\d{1,2}(?![.,]?\\d| ?(?:zł|%|lat|os[oó]b|minut|dni|sztuk|procent))',
  // A price without its currency.
  '\\d+[.,]\\d\\d',
]
/**
 * The lookarounds do the work of \b, which counts just ASCII letters as part of a word and would
 * see an edge beside "ż" or "ś".
 */
const FACT = new RegExp(`(?<![\\p{L}\\d-])(?:${KINDS.join('|')})(?![\\p{L}\\d])`, 'giu')
/** What may stand between a day and its hour. */
const LINK = /^(?:,? (?:on |at |in |to |o |w )?| ?[–-] ?|,)$/i

interface Span {
  start: number
  end: number
}

function spansIn(text: string): Span[] {
  const spans: Span[] = []
  for (const { index, 0: found } of text.matchAll(FACT)) {
    const last = spans.at(-1)
    // In "Saturday, 14 June, 5 pm" the three finds have ", " between them and become one span. A
    // full stop isn't a link, so what follows it starts a new one.
    if (last && LINK.test(text.slice(last.end, index))) last.end = index + found.length
    else spans.push({ start: index, end: index + found.length })
  }
  return spans
}

/** "Saturday, 14 June, 5 pm · Free". Empty for a text without any date, time, price or offer. */
export function factsIn(text: string): string {
  return spansIn(text)
    .map(({ start, end }) => upperFirst(text.slice(start, end)))
    .join(' · ')
}

/** What belongs on a sticker. */
export function offerIn(text: string): string | undefined {
  const offer =
    /(?<![\p{L}\d-])(?:\d{1,3} ?%(?: off)?|half price|(?<!feel )free(?! (?:to|of|from)\b)|za pół ceny|za darmo)(?!\p{L})/iu
  const price = new RegExp(`[€£$] ?${AMOUNT}|(?<![\\d.,])${AMOUNT} ?${CURRENCY}(?!\\p{L})`, 'iu')
  // An offer wins over a price: "from 12 zł, 20% off" gives "20% off". The no-break space holds
  // amount and currency on one line.
  const found = offer.exec(text)?.[0] ?? price.exec(text)?.[0].replace(' ', '\u00A0')
  return found && upperFirst(found)
}

/** What a text says apart from them. */
export function withoutFacts(text: string): string {
  let rest = text
  // Goes from the last span to the first, so a cut doesn't shift the offsets still to come. Words
  // that led to the fact go too: "Join us on 14 June at the park" becomes "Join us at the park".
  for (const { start, end } of spansIn(text).toReversed()) {
    const before = rest
      .slice(0, start)
      .replace(/(?:[ ,]|(?<!\p{L})(?:on|at|for|this|every|in|only|w|we|o|za))+$/iu, '')
    rest = before + rest.slice(end)
  }
  // Clears what a cut leaves behind: "Free, bring friends" ends as "bring friends".
  return rest.replace(/^[\s,:;.–-]+/, '').replaceAll(/([.!?])\s*[.,;:]/g, '$1')
}
