import { SaxesParser, type SaxesTagPlain } from 'saxes'
import { ownCss, OWN_ADDRESS } from './own-css.ts'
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
const ADDRESSES = new Set(['href', 'src', 'data', 'action', 'formaction', 'poster', 'base', 'ping'])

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
  let tagStart = 0
  let attributeStart = 0
  const addCss = (content: string) => {
    if (style && foreign.depth === 0) style.css += content
  }

  // Browsers draw, and run, what stands before a mistake. So does the rest of this.
  parser.on('error', () => {})
  parser.on('processinginstruction', ({ target, body }) => {
    if (target !== 'xml-stylesheet' || /href\s*=\s*["']#/.test(body)) return
    edits.push({ from: text.lastIndexOf('<?', parser.position - 1), to: parser.position, text: '' })
  })
  parser.on('opentagstart', () => {
    tagStart = text.lastIndexOf('<', parser.position - 1)
    attributeStart = parser.position - 1
  })
  parser.on('attribute', ({ name, value }) => {
    const from = attributeStart
    const to = /["']/.test(text[parser.position - 1] ?? '') ? parser.position : parser.position - 1
    attributeStart = to
    const kept = ownAttribute(name, value)
    if (kept !== value)
      edits.push({
        from,
        to,
        text: kept === null ? '' : ` ${name}="${escaped(kept).replaceAll('"', '&quot;')}"`,
      })
  })
  parser.on('opentag', (tag) => {
    if (foreign.depth > 0) foreign.depth += 1
    // Rules go on behind an element that stands between them.
    else if (style || isForeign(tag)) foreign = { from: tagStart, depth: 1 }
    else if (localName(tag.name) === 'style') style = { from: parser.position, css: '' }
  })
  parser.on('text', addCss)
  parser.on('cdata', addCss)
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

/** Null for one that has to go. */
function ownAttribute(fullName: string, value: string): string | null {
  if (/^xmlns(?::|$)/.test(fullName)) return value
  const name = localName(fullName)
  // No drawing has several addresses for one picture. Pages do.
  if (name.startsWith('on') || name === 'srcset') return null
  if (ADDRESSES.has(name)) return OWN_ADDRESS.test(value) || value.trim() === '' ? value : null
  return ownCss(value)
}

function localName(name: string): string {
  return name
    .slice(name.indexOf(':') + 1)
    .trim()
    .toLowerCase()
}

function escaped(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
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
