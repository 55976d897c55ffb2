import { type Look, lookOf } from './looks.ts'
import { type Trade, tradeOf } from './trades.ts'

export type Language = 'en' | 'pl'

/** What a language model gathers about a brand from the texts that it is sent. */
export interface KnownBrand {
  name: string
  industry: string
  /** The owner's own words. */
  brief: string
  audience: string
  language: Language
  trade: Trade
  look: Look
}

export function readBrand(user: string): KnownBrand {
  const [heading = '', industry = ''] = (valueOf(user, 'Brand') || valueOf(user, 'Brand name|Name')).split(
    ' · ',
  )
  const brief = valueOf(user, 'Brand description|Business|Current brief \\(authoritative\\)')
  const audience = valueOf(user, 'Target audience|Audience')
  const language = valueOf(
    user,
    'Brand language|Language of every readable string|Language for every word of copy|Language',
  )
  return {
    name: withoutStop(heading) || 'the brand',
    industry: withoutStop(industry) || valueOf(user, 'Industry / category|Industry'),
    brief,
    audience: withoutStop(audience.replace(/; age .*$/, '')),
    language: /^pol|^pl\b/i.test(language) || speaksPolish(brief) ? 'pl' : 'en',
    trade: tradeOf(brief, `${industry} ${valueOf(user, 'Industry / category|Industry')}`),
    look: lookOf(
      `${industry} ${valueOf(user, 'Industry / category|Industry')}`,
      brief,
      // Behind the dash stand the traits, and others that it is blended with.
      valueOf(user, 'Brand archetype|Personality').split(' — ')[0] ?? '',
    ),
  }
}

/** What stands behind a label, up to the next labelled line. */
function valueOf(user: string, labels: string): string {
  const found = new RegExp(
    `^(?:${labels}): ([^]*?)(?=\\n[\\p{Lu}][^\\n:]{1,70}: |\\n\\n|$(?![^]))`,
    'mu',
  ).exec(user)
  return found?.[1]?.replaceAll(/\s+/g, ' ').trim() ?? ''
}

function withoutStop(text: string): string {
  return text.replace(/\.$/, '').trim()
}

const POLISH_WORD =
  /^(?:i|w|z|o|na|do|od|to|nie|dla|jest|jak|oraz|po|za|ma|czy|kolor\p{L}*|bardziej|mniej|now[aey]|wszystko|cieplej)$/iu
const ENGLISH_WORD =
  /^(?:a|an|the|and|of|in|is|are|for|with|from|our|we|it|that|make|on|at|by|who|their|more|less|please)$/i

/** A text in English may name a Polish place or person. */
export function speaksPolish(text: string): boolean {
  const words = [...text.matchAll(/\p{L}+/gu)]
  const isPolish = ({ index, 0: word }: RegExpExecArray) => {
    const isName = /^\p{Lu}/u.test(word) && /[^.!?:\s"„“]\s+$/.test(text.slice(0, index))
    return POLISH_WORD.test(word) || (!isName && /[ąćęłńóśźż]/i.test(word))
  }
  return words.filter(isPolish).length > words.filter(([word]) => ENGLISH_WORD.test(word)).length
}

/** For the middle of a sentence. Abbreviations stay as they are. */
export function lowerFirst(text: string): string {
  return text.replace(/^\p{Lu}(?=\p{Ll}|\s)/u, (letter) => letter.toLowerCase())
}

export function upperFirst(text: string): string {
  return text.slice(0, 1).toUpperCase() + text.slice(1)
}

export function withStop(text: string): string {
  return /[.!?…]$/.test(text.trim()) ? text.trim() : `${text.trim()}.`
}
