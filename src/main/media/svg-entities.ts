const DOCTYPE = /<!DOCTYPE\s+[^[>]*(?:\[([\s\S]*?)\]\s*)?>/i
const DECLARATION = /<!ENTITY\s+(%\s+)?([^\s%]+)\s+(?:(?:SYSTEM|PUBLIC)\s[^>]*|("[^"]*"|'[^']*')\s*)>/g
const REFERENCE = /&([^\s;&#]+);/g
/** A few lines can stand for gigabytes. */
const MOST_CHARACTERS = 50_000_000
const MOST_ROUNDS = 8

/**
 * Drawings can name pieces of text at their top. Illustrator does so for the addresses of its formats, which stay as
 * they are. Where a piece holds elements or comes from outside, all are put in where they are named, and the list goes.
 */
export function expandEntities(text: string): { text: string; entities: Readonly<Record<string, string>> } {
  const [doctype = '', list = ''] = DOCTYPE.exec(text) ?? []
  const declared = [...list.matchAll(DECLARATION)]
  const entities = Object.fromEntries(
    declared.map(([, , name = '', quoted]) => [name, quoted ? withoutCodes(quoted.slice(1, -1)) : '']),
  )
  const isHonest = declared.every(([, isParameter, name = '', quoted]) => {
    return !isParameter && quoted && !entities[name]?.includes('<')
  })
  if (isHonest && !/%[\w.-]+;/.test(list)) return { text, entities }

  let expanded = text.replace(doctype, '')
  for (let round = 0; round < MOST_ROUNDS && expanded.length < MOST_CHARACTERS; round += 1) {
    const next = expanded.replaceAll(REFERENCE, (whole, name: string) => entities[name] ?? whole)
    if (next === expanded) break
    expanded = next
  }
  return { text: expanded, entities: {} }
}

/** Codes in a declaration are letters by the time that the piece is used. */
function withoutCodes(value: string): string {
  return value.replaceAll(/&#(?:x([\da-f]+)|(\d+));/gi, (_, hex?: string, decimal?: string) =>
    String.fromCodePoint(Math.min(0x10ffff, hex ? Number.parseInt(hex, 16) : Number(decimal))),
  )
}
