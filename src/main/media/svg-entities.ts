const ENTITY = /^<!ENTITY\s+(%\s+)?([^\s%]+)\s+(?:"([^"]*)"|'([^']*)'|(?:SYSTEM|PUBLIC)\s)/
/** Drawing programs give the addresses of their formats as values that elements have without saying so. */
const HONEST_DEFAULTS =
  /^<!ATTLIST\s+\S+(?:\s+xmlns[:\w]*\s+CDATA\s+(?:#FIXED\s+)?["']https?:[^"']*["'])*\s*>$/
const REFERENCE = /&([^\s;&#]+);/g
/** A few lines can stand for gigabytes. */
const MOST_CHARACTERS = 50_000_000
const MOST_ROUNDS = 8

/**
 * Drawings can name pieces of text at their top. Illustrator does so for the addresses of its formats, which stay as
 * they are. Where a piece holds elements or comes from outside, all are put in where they are named, and the list goes.
 */
export function expandEntities(text: string): { text: string; entities: Readonly<Record<string, string>> } {
  const list = findDeclarations(text)
  if (!list) return { text, entities: {} }
  const entities = new Map<string, string>()
  let isHonest = list.isPlain
  for (const declaration of list.declarations) {
    const [, parameter, name = '', double, single] = ENTITY.exec(declaration) ?? []
    const value = withoutCodes(double ?? single ?? '')
    if (name === '') isHonest &&= !/["']/.test(declaration) || HONEST_DEFAULTS.test(declaration)
    else if (parameter || (double ?? single) === undefined || /<|&[^\s;&#]+;/.test(value)) isHonest = false
    // The first one counts.
    if (name && !parameter && !entities.has(name)) entities.set(name, value)
  }
  if (isHonest) return { text, entities: Object.fromEntries(entities) }

  let expanded = text.slice(0, list.from) + text.slice(list.to)
  for (let round = 0; round < MOST_ROUNDS; round += 1) {
    let room = MOST_CHARACTERS - expanded.length
    const next = expanded.replaceAll(REFERENCE, (whole, name: string) => {
      const value = entities.get(name) ?? whole
      room -= value.length
      return room > 0 ? value : ''
    })
    if (next === expanded) break
    expanded = next
  }
  return { text: expanded, entities: {} }
}

interface Declarations {
  from: number
  to: number
  declarations: string[]
  /** Nothing but them, spaces and comments. */
  isPlain: boolean
}

/** Read as a parser reads them: quotes and comments can hold whatever looks like an end. */
function findDeclarations(text: string): Declarations | null {
  const from = findDoctype(text)
  if (from === null) return null
  const declarations: string[] = []
  let isPlain = true
  let isInList = false
  let at = from + '<!DOCTYPE'.length
  while (at < text.length) {
    const letter = text[at]
    if (text.startsWith('<!--', at)) at = endOf(text, '-->', at)
    else if (text.startsWith('<?', at)) at = endOf(text, '?>', at)
    else if (text.startsWith('<!', at)) {
      const end = endOfDeclaration(text, at)
      declarations.push(text.slice(at, end))
      at = end
    } else if (letter === '"' || letter === "'") at = endOf(text, letter, at + 1)
    else {
      at += 1
      if (letter === '>' && !isInList) break
      if (letter === '[') isInList = true
      else if (letter === ']') isInList = false
      else if (isInList && !/\s/.test(letter ?? '')) isPlain = false
    }
  }
  return { from, to: at, declarations, isPlain }
}

/** Only declarations of the file itself and comments stand before it. */
function findDoctype(text: string): number | null {
  let at = 0
  while (at < text.length) {
    if (text.startsWith('<!DOCTYPE', at)) return at
    if (text.startsWith('<!--', at)) at = endOf(text, '-->', at)
    else if (text.startsWith('<?', at)) at = endOf(text, '?>', at)
    else if (/[\s\uFEFF]/.test(text[at] ?? '')) at += 1
    else return null
  }
  return null
}

function endOfDeclaration(text: string, from: number): number {
  let at = from
  while (at < text.length && text[at] !== '>') {
    const letter = text[at]
    at = letter === '"' || letter === "'" ? endOf(text, letter, at + 1) : at + 1
  }
  return at + 1
}

function endOf(text: string, end: string, from: number): number {
  const found = text.indexOf(end, from)
  return found === -1 ? text.length : found + end.length
}

/** Codes in a declaration are letters by the time that the piece is used. */
function withoutCodes(value: string): string {
  return value.replaceAll(/&#(?:x([\da-f]+)|(\d+));/gi, (_, hex?: string, decimal?: string) =>
    String.fromCodePoint(Math.min(0x10ffff, hex ? Number.parseInt(hex, 16) : Number(decimal))),
  )
}
