import { SaxesParser, type SaxesTagPlain } from 'saxes'
import { expandEntities } from './svg-entities.ts'

/** Replaces a stretch of the text; an empty one is cut out. */
interface Edit {
  from: number
  to: number
  text: string
}

/** They run code, load documents or hold pages instead of drawings. */
const FOREIGN = new Set(
  'script handler listener foreignobject iframe object embed html body head meta base link form'.split(' '),
)
const ADDRESSES = new Set(['href', 'src', 'srcset', 'data', 'action', 'formaction', 'poster', 'base', 'ping'])
/** What the drawing brings along, or has within itself. */
const OWN_ADDRESS = /^\s*(?:#|data:(?:image|font|application\/(?:x-)?font)[\w/.+-]*[;,])/i
const CSS_ADDRESS = /url\(\s*(["']?)(.*?)\1\s*\)/gis
const CSS_IMPORT = /@import[^;]*;?/gi
const CSS_OTHER_LOADERS = /(?:image-set|(?<![\w-])src)\([^)]*\)/gi
const ATTRIBUTE = /\s+([^\s=/>]+)\s*=\s*("[^"]*"|'[^']*')/g

/**
 * Takes scripts, event handlers, foreign content and outside references out of a drawing: it may travel on to other
 * people. What is drawn stays the same, and a drawing without such things stays as it is, byte for byte.
 */
export function cleanSvg(bytes: Uint8Array): Uint8Array {
  const encoding = isUtf8(bytes) ? 'utf8' : 'latin1'
  const original = Buffer.from(bytes).toString(encoding)
  const { text, entities } = expandEntities(original)
  const edits = findEdits(text, entities)
  if (edits.length === 0 && text === original) return bytes
  return Buffer.from(applyEdits(text, edits), encoding)
}

function isUtf8(bytes: Uint8Array): boolean {
  try {
    new TextDecoder('utf-8', { fatal: true }).decode(bytes)
    return true
  } catch {
    return false
  }
}

function findEdits(text: string, entities: Readonly<Record<string, string>>): Edit[] {
  const edits: Edit[] = []
  const parser = new SaxesParser()
  Object.assign(parser.ENTITIES, entities)
  /** Where the outermost element that has to go begins, and how deep within it the parser is. */
  let foreign = { from: 0, depth: 0 }
  let style: { from: number; css: string } | null = null

  // Browsers draw, and run, what stands before a mistake. So does the rest of this.
  parser.on('error', () => {})
  parser.on('processinginstruction', ({ target, body }) => {
    if (target !== 'xml-stylesheet' || /href\s*=\s*["']#/.test(body)) return
    edits.push({ from: text.lastIndexOf('<?', parser.position - 1), to: parser.position, text: '' })
  })
  parser.on('opentag', (tag) => {
    const from = text.lastIndexOf('<', parser.position - 1)
    if (foreign.depth > 0) foreign.depth += 1
    else if (isForeign(tag)) foreign = { from, depth: 1 }
    else {
      edits.push(...attributeEdits(text.slice(from, parser.position), from, tag.attributes))
      if (localName(tag.name) === 'style' && !tag.isSelfClosing) style = { from: parser.position, css: '' }
    }
  })
  parser.on('text', (content) => style && (style.css += content))
  parser.on('cdata', (content) => style && (style.css += content))
  parser.on('closetag', () => {
    if (foreign.depth > 0) {
      foreign.depth -= 1
      if (foreign.depth === 0) edits.push({ from: foreign.from, to: parser.position, text: '' })
    } else if (style) {
      const css = ownCss(style.css)
      const to = text.lastIndexOf('</', parser.position - 1)
      if (css !== style.css) edits.push({ from: style.from, to, text: escaped(css) })
      style = null
    }
  })
  parser.write(text).close()
  // An element that is never closed reaches to the end.
  if (foreign.depth > 0) edits.push({ from: foreign.from, to: text.length, text: '' })
  return edits
}

/** An animation can write an address or a handler later. */
function isForeign({ name, attributes }: SaxesTagPlain): boolean {
  const target = localName(attributes['attributeName'] ?? '')
  return FOREIGN.has(localName(name)) || ADDRESSES.has(target) || target.startsWith('on')
}

function attributeEdits(tag: string, offset: number, values: Readonly<Record<string, string>>): Edit[] {
  return [...tag.matchAll(ATTRIBUTE)].flatMap(({ index, 0: whole, 1: name = '' }) => {
    const value = values[name] ?? ''
    const kept = ownAttribute(localName(name), name.startsWith('xmlns'), value)
    if (kept === value) return []
    const from = offset + index
    return [{ from, to: from + whole.length, text: kept === null ? '' : ` ${name}="${escaped(kept)}"` }]
  })
}

/** Null for one that has to go. */
function ownAttribute(name: string, isNamespace: boolean, value: string): string | null {
  if (isNamespace) return value
  if (name.startsWith('on')) return null
  if (ADDRESSES.has(name)) return OWN_ADDRESS.test(value) || value.trim() === '' ? value : null
  return ownCss(value)
}

/** Without a rule or an address that leads outside. A colour that stands behind an address still counts. */
function ownCss(css: string): string {
  const plain = withoutEscapes(css)
  const own = plain
    .replaceAll(CSS_IMPORT, '')
    .replaceAll(CSS_OTHER_LOADERS, 'none')
    .replaceAll(CSS_ADDRESS, (whole, _quote, address: string) =>
      OWN_ADDRESS.test(address) ? whole : 'url(#)',
    )
  return own === plain ? css : own
}

function withoutEscapes(css: string): string {
  return css.replaceAll(/\\(?:([\da-f]{1,6})\s?|(.))/gis, (_, code?: string, letter = '') =>
    code ? String.fromCodePoint(Math.min(0x10ffff, Number.parseInt(code, 16))) : letter,
  )
}

function localName(name: string): string {
  return name
    .slice(name.indexOf(':') + 1)
    .trim()
    .toLowerCase()
}

function escaped(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('"', '&quot;')
}

function applyEdits(text: string, edits: readonly Edit[]): string {
  let result = ''
  let at = 0
  for (const edit of edits.toSorted((a, b) => a.from - b.from)) {
    if (edit.from < at) continue
    result += text.slice(at, edit.from) + edit.text
    at = edit.to
  }
  return result + text.slice(at)
}
