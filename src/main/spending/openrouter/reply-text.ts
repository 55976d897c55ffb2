import { parseJsonOrNull } from '#shared/records.ts'

/** The part of a model's reply that was asked for: its JSON, or its text. `question` is what the model has read. */
export function readReplyText(
  reply: string,
  { asJson, question }: { asJson: boolean; question: string },
): string {
  const text = withoutCitations(reply, question)
  return asJson ? coerceJsonContent(text) : text.trim()
}

const ADDRESS = /https?:(?:[^\s()"\\]|\([^\s()"\\]*\))+/gi
const LINK = String.raw`\[\[?[^[\]"\\]+\]?\]\(${ADDRESS.source}\)`
/** Links in brackets of their own, and numbered ones. */
const ASIDE = new RegExp(
  String.raw` ?(?:\((?:sources?: )?${LINK}(?:[,;]? ?${LINK})*\)|\[\[?\d+\]?\]\(${ADDRESS.source}\))`,
  'gi',
)
/** Behind these words a source's domain is part of the sentence. */
const IN_TEXT = new RegExp(
  String.raw`((?<![\p{L}\p{N}_])(?:at|by|from|in|on|per|to|via|visit|do|na|od|przez|w|z) | ?)\[([^[\]"\\]+)\]\(${ADDRESS.source}\)`,
  'giu',
)
/** Models are taught to name a source by it. */
const DOMAIN = /^[\w-]+(?:\.[\w-]+)+$/

/**
 * Models cite what they found on the web or remember from there, also inside the values of JSON, which then stand in
 * the user's texts. A link that stands in the question is the user's own.
 */
function withoutCitations(text: string, question: string): string {
  const isOwn = (link: string) => link.match(ADDRESS)?.some((address) => question.includes(address))
  return text
    .replace(ASIDE, (links) => (isOwn(links) ? links : ''))
    .replace(IN_TEXT, (link, before: string, name: string) => {
      if (isOwn(link)) return link
      return before.trim() || !DOMAIN.test(name) || question.includes(name) ? before + name : ''
    })
}

/** The JSON inside a reply that may talk around it. A reply without any comes back as its text. */
export function coerceJsonContent(text: string): string {
  const stripped = stripJsonCodeFences(text)
  if (stripped === '' || isJson(stripped)) return stripped
  return firstJsonIn(stripped) ?? stripped
}

export function stripJsonCodeFences(text: string): string {
  return text
    .trim()
    .replace(/^```(?:json)?/i, '')
    .replace(/```$/, '')
    .trim()
}

/** In a sentence, square brackets hold links and footnotes: only what follows tells that they begin a list. */
const MAY_BEGIN_JSON = /\{|\[(?=\s*["[\]{])/g

/** Null also for a reply that was cut off: a piece of its JSON isn't the answer. */
function firstJsonIn(text: string): string | null {
  const brackets = new RegExp(MAY_BEGIN_JSON)
  for (let found = brackets.exec(text); found; found = brackets.exec(text)) {
    const candidate = balancedFrom(text, found.index)
    if (candidate === null || isJson(candidate)) return candidate
    brackets.lastIndex = found.index + candidate.length
  }
  return null
}

/** From the bracket at `start` to its partner; brackets inside strings don't count. */
function balancedFrom(text: string, start: number): string | null {
  const open = text[start]
  const close = open === '{' ? '}' : ']'
  let depth = 0
  let inString = false
  for (let index = start; index < text.length; index += 1) {
    const character = text[index]
    if (inString) {
      if (character === '\\') index += 1
      else if (character === '"') inString = false
    } else if (character === '"') inString = true
    else if (character === open) depth += 1
    else if (character === close) {
      depth -= 1
      if (depth === 0) return text.slice(start, index + 1)
    }
  }
  return null
}

function isJson(text: string): boolean {
  return text === 'null' || parseJsonOrNull(text) !== null
}
