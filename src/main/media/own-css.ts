/** What the drawing brings along, or has within itself. */
export const OWN_ADDRESS = /^\s*(?:#|data:(?:image|font|application\/(?:x-)?font)[\w/.+-]*[;,])/i
/** They load addresses that stand in no `url()`. */
const OTHER_LOADERS = /^(?:(?:-webkit-)?image-set|image|src)\($/
const LETTER = String.raw`[-\w\u0080-\uffff]|\\(?:[\da-f]{1,6}\s?|[^\n])`
/** Leads to nothing, as an outside address does in a picture. One without a name would be painted black. */
const NOWHERE = 'url(#outside)'
/** Whatever can begin or hide an address. */
const START = new RegExp(String.raw`/\*|["']|@?(?:${LETTER})+\(?`, 'gi')

/**
 * Without a rule or an address that leads outside. A colour that stands behind an address still counts. Texts and
 * comments are stepped over as browsers do: what looks like an address there could hide a real one behind it.
 */
export function ownCss(css: string): string {
  if (!/[@(]/.test(css)) return css
  let own = ''
  let kept = 0
  const replace = (from: number, to: number, text: string) => {
    own += css.slice(kept, from) + text
    kept = to
  }
  const start = new RegExp(START)
  for (let found = start.exec(css); found; found = start.exec(css)) {
    const { index, 0: token } = found
    const name = withoutEscapes(token).toLowerCase()
    if (token === '/*') start.lastIndex = endOfComment(css, index)
    else if (/^["']/.test(token)) start.lastIndex = endOfText(css, index)
    else if (name === 'url(') {
      const end = endOfAddress(css, start.lastIndex)
      const address = withoutEscapes(css.slice(start.lastIndex, end - 1).trim()).replace(/^["']/, '')
      if (!OWN_ADDRESS.test(address)) replace(index, end, NOWHERE)
      start.lastIndex = end
    } else if (name === '@import' || OTHER_LOADERS.test(name)) {
      const isRule = name === '@import'
      const end = endOfPart(css, start.lastIndex, isRule ? ';' : ')')
      replace(index, end, isRule ? '' : 'none')
      start.lastIndex = end
    }
  }
  return own + css.slice(kept)
}

function withoutEscapes(css: string): string {
  return css.replaceAll(/\\(?:([\da-f]{1,6})\s?|(.))/gis, (_, code?: string, letter = '') =>
    code ? String.fromCodePoint(Math.min(0x10ffff, Number.parseInt(code, 16))) : letter,
  )
}

function endOfComment(css: string, from: number): number {
  const end = css.indexOf('*/', from + 2)
  return end === -1 ? css.length : end + 2
}

/** A text ends with its line at the latest. */
function endOfText(css: string, from: number): number {
  const quote = css[from]
  for (let at = from + 1; at < css.length; at += 1) {
    if (css[at] === '\\') at += 1
    else if (css[at] === quote || css[at] === '\n') return at + 1
  }
  return css.length
}

function endOfAddress(css: string, from: number): number {
  let at = from
  while (/\s/.test(css[at] ?? '')) at += 1
  if (css[at] === '"' || css[at] === "'") at = endOfText(css, at)
  while (at < css.length && css[at] !== ')') at += css[at] === '\\' ? 2 : 1
  return Math.min(css.length, at + 1)
}

function endOfPart(css: string, from: number, closing: ')' | ';'): number {
  let depth = 0
  for (let at = from; at < css.length; at += 1) {
    const letter = css[at]
    if (letter === closing && depth === 0) return at + 1
    if (letter === '\\') at += 1
    else if (letter === '"' || letter === "'") at = endOfText(css, at) - 1
    else if (letter === '(') depth += 1
    else if (letter === ')') depth -= 1
  }
  return css.length
}
