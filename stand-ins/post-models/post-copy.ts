import type { KnownBrand } from '../brand-models/known-brand.ts'
import { upperFirst } from '../brand-models/known-brand.ts'
import { seeded } from '../seeded.ts'
import { factsIn, offerIn, withoutFacts } from './facts.ts'
import type { Copy } from './parts.ts'
import { COMPANIONS, POST_IDEAS } from './post-ideas.ts'

const QUOTED = /"([^"]+)"|“([^”]+)”|„([^”"]+)[”"]|«([^»]+)»/g

/** What stands in quotation marks, whatever their kind. */
export function quotationsIn(text: string): string[] {
  return [...text.matchAll(QUOTED)].map(([, ...found]) => found.find(Boolean)?.trim() ?? '').filter(Boolean)
}

/**
 * The words on a post: those that the brief quotes, else what it speaks of, else an idea for the trade. Below them stands
 * what people have to know before they come.
 */
export function writeCopy({ name, trade, language }: KnownBrand, brief: string): Copy {
  const { pick } = seeded(`${name} ${brief}`)
  const ideas = POST_IDEAS[trade.name][language]
  const [headline, line, cta] = quotationsIn(brief)
  const facts = factsIn(brief.replaceAll(QUOTED, ' '))
  const [subject, detail] = headline ? [] : subjectsOf(withoutFacts(brief))
  const words = headline ?? subject ?? pick(ideas).headline
  const idea = ideas.find((known) => known.headline === words) ?? pick(COMPANIONS[language])
  return {
    headline: words,
    line: [line ?? detail ?? (facts ? '' : idea.line), facts].filter(Boolean).join('\n'),
    cta: cta ?? idea.cta,
    label: offerIn(brief) ?? idea.label,
    hero: heroOf(brief) ?? shortWord(words),
  }
}

/** How people begin when they ask for a post. */
const OPENING =
  /^(?:please )?(?:make|create|write|design|announce|post|show|promote|tell|we want|i want|zrób|stwórz|napisz|ogłoś|pokaż|przygotuj|chcemy|chcę)\b(?: (?:people|everyone|a|an|the|post|to|say|about|that|for|on|o|że|post o|na temat|pokazać))*\s+/i

/** A point within a number ends nothing. */
const SENTENCE = /(?:[^.!?\n]|\.(?=\d))+[.!?]?/g
const CLAUSE_END = /[,;:.!?–—](?!\d)/
const HEADLINE_WORDS = 8
/** A long clause that says two things. */
const TWO_THINGS = /^((?:\S+ ){3,}?\S+) (?:and|but|oraz|i|ale) (.+)$/
/** Where the sentence could have ended. */
const SIDE_CLAUSE = /\s(?:who|that|which|because|so that|where|który|która|które|bo|żeby|gdzie)\s.*$/i
const LINE_WORDS = 10
const LOOSE_END =
  /\s(?:the|a|an|of|and|or|in|on|at|for|from|to|with|our|is|w|z|i|na|do|od|o|u|dla|nasz|nasza|nasze)$/i

/** A headline and a line from a brief that quotes nothing. */
function subjectsOf(brief: string): string[] {
  const [first = '', ...others] = (brief.match(SENTENCE) ?? []).map((sentence) => sentence.trim())
  // "New: rye crispbread" is about the crispbread.
  const clauses = first
    .replace(/^\p{L}+: /u, '')
    .replace(OPENING, '')
    .replace(/^\p{L}+: /u, '')
    .split(CLAUSE_END)
  const [clause = '', ...details] = clauses.flatMap((part) => {
    const words = part.trim()
    const isLong = words.split(/\s+/).length > HEADLINE_WORDS
    return (isLong && TWO_THINGS.exec(words)?.slice(1)) || words
  })
  const core = clause.split(/\s+/).length > 5 ? clause.replace(SIDE_CLAUSE, '') : clause
  let headline = core.split(/\s+/).slice(0, HEADLINE_WORDS).join(' ')
  while (LOOSE_END.test(headline)) headline = headline.replace(LOOSE_END, '')
  const line = [...details, ...others].find((words) => {
    const { length } = words.split(/\s+/)
    return length > 1 && length <= LINE_WORDS
  })
  return headline ? [upperFirst(headline), ...(line ? [upperFirst(line)] : [])] : []
}

/** What a content calendar would list. */
export function titleOf(headline: string): string {
  let title = headline
    .split(/\s+/)
    .slice(0, 5)
    .join(' ')
    .replace(/[.,:;!?]+$/, '')
  while (LOOSE_END.test(title)) title = title.replace(LOOSE_END, '')
  return title
}

/** The number that the brief gives: a discount or a price before anything else. */
function heroOf(brief: string): string | undefined {
  const numbers = brief.match(
    /(?<![\p{L}\d])[−-]?[€£$]?\d{1,3}(?:[:.,]\d{2})?(?: ?(?:%|€|£|\$|zł))?(?![\p{L}\d])/gu,
  )
  return numbers?.find((number) => /[%€£$ł]|[.,]\d/.test(number)) ?? numbers?.[0]
}

/** Short words can be set enormous. */
function shortWord(headline: string): string {
  const words = headline.match(/\p{L}{3,}/gu) ?? [headline]
  const [shortest = headline] = words
    .filter((word) => word.length >= 4)
    .toSorted((a, b) => a.length - b.length)
  return upperFirst(shortest)
}
