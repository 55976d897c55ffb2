import createPurifier from 'dompurify'
import { brandbookMediaUrl, fileOfAddress } from './brandbook-media.ts'
import { logoAddress } from './logo-address.ts'
import type { PatternRecipe } from '#shared/brands/patterns/pattern-recipes.ts'
import { drawNamedPattern } from './pattern-drawings.ts'
import type { BrandbookTheme } from './brandbook-theme.ts'

/** One of its own: what it is told here would also change the maker's messages. */
const purifier = createPurifier(window)

const ADDRESSES = ['href', 'src', 'xlink:href', 'srcset', 'poster', 'action', 'formaction', 'background']
const FORBIDDEN = ['script', 'iframe', 'form', 'input', 'button', 'link', 'meta', 'object', 'embed']
/** Of our own media, of pictures that the page brings along, or within the page. */
const SAFE_ADDRESS = /^(?:app-media:\/\/\S+|data:image\/(?:png|jpeg|webp|gif)[;,].*|#[\w.:-]+)$/i
/** Of one that only looks safe, as it begins within a text or a comment and ends in another address. */
const ENCLOSED = /"|url\(|\/\*|\*\//i
/** They load addresses that stand in no `url()`. */
const OTHER_LOADERS = /(?:image-set|(?<![\w-])src)\(/i
const CSS_URL = /url\(\s*(["']?)(.*?)\1\s*\)/gi

purifier.addHook('uponSanitizeAttribute', (_node, attribute) => {
  const isSafe = isSafeAttribute(attribute.attrName, attribute.attrValue)
  attribute.keepAttr &&= isSafe
  if (isSafe && ADDRESSES.includes(attribute.attrName)) attribute.forceKeepAttr = true
})

const probe = document.createElement('div')

function isSafeAttribute(name: string, value: string): boolean {
  if (name === 'srcset') {
    return value.split(/,\s+/).every((candidate) => {
      const [address = '', size = ''] = candidate.trim().split(/\s+/)
      return SAFE_ADDRESS.test(address) && /^(?:[\d.]+[wx])?$/.test(size)
    })
  }
  if (ADDRESSES.includes(name)) return SAFE_ADDRESS.test(value)
  probe.style.cssText = name === 'style' ? value : ''
  if (name !== 'style') probe.style.setProperty(name, value)
  return hasOnlySafeUrls(probe.style.cssText || value)
}

function hasOnlySafeUrls(css: string): boolean {
  const plain = withoutEscapes(css)
  return (
    !OTHER_LOADERS.test(plain) &&
    [...plain.matchAll(CSS_URL)].every(
      ([, , address = '']) => SAFE_ADDRESS.test(address) && !ENCLOSED.test(address),
    )
  )
}

function withoutEscapes(css: string): string {
  return css.replaceAll(
    /\\(?:([\da-f]{1,6})\s?|(\r?\n)|(.))/gi,
    (_, code?: string, lineBreak?: string, letter = '') => {
      if (code) return String.fromCodePoint(Math.min(0x10ffff, Number.parseInt(code, 16)))
      return lineBreak ? '' : letter
    },
  )
}

export interface AiPageView {
  pageId: string
  folio: number
  /** The files that the user has put into its slots since. */
  picks: ReadonlyMap<string, string>
  theme: Pick<BrandbookTheme, 'brandName' | 'labels' | 'logo' | 'logoVersions' | 'ink' | 'paper' | 'accent'>
  /** What the page's patterns are drawn from. */
  pattern: PatternRecipe | null
  /** Makes the ids of its drawings its own. */
  idPrefix: string
  /** Leaves a place for the tools of each picture. */
  withTools: boolean
}

/** What a model wrote, as it may be shown: nothing of it runs, loads from outside or styles anything but itself. */
export function cleanAiPage(html: string, view: AiPageView): string {
  const fragment = purifier.sanitize(html, {
    FORCE_BODY: true,
    ADD_TAGS: ['style'],
    FORBID_TAGS: FORBIDDEN,
    RETURN_DOM_FRAGMENT: true,
  })
  if (!fragment) return ''
  const styles = [...fragment.querySelectorAll('style')]
  const css = safeCss(styles.map(({ textContent }) => textContent).join('\n'), view.idPrefix)
  for (const style of styles) style.remove()
  makeIdsUnique(fragment, view.idPrefix)
  for (const image of fragment.querySelectorAll('img')) placeImage(image, view)
  drawPatterns(fragment, view)
  const folio = fragment.querySelector('.bb-running .bb-num')
  if (folio) folio.textContent = String(view.folio).padStart(2, '0')
  for (const line of fragment.querySelectorAll('.bb-running-head *')) renameBook(line, view.theme)

  const holder = document.createElement('div')
  holder.append(fragment)
  const scope = `[data-bb-ai-page="${CSS.escape(view.pageId)}"]`
  const style = css && `<style>@scope (${scope}) {\n${css.replaceAll('<', String.raw`\3c `)}\n}</style>`
  return `${style}${holder.innerHTML}`
}

/** The brand may have got another name since. A line that was rewritten stays. */
function renameBook(line: Element, { brandName, labels }: AiPageView['theme']): void {
  const [name, book, ...others] = line.textContent.trim().split(' · ')
  const isTitle = line.childElementCount === 0 && name && book === labels.brandbook && others.length === 0
  if (isTitle) line.textContent = `${brandName} · ${book}`
}

function safeCss(text: string, idPrefix: string): string {
  const sheet = new CSSStyleSheet()
  try {
    // It takes no rules that would load another sheet.
    sheet.replaceSync(text)
  } catch {
    return ''
  }
  return [...sheet.cssRules]
    .map(({ cssText }) => cssText)
    .filter(hasOnlySafeUrls)
    .join('\n')
    .replaceAll(CSS_URL, (whole, _quote, address: string) => {
      if (address.startsWith('#')) return `url("#${idPrefix}${address.slice(1)}")`
      const fileName = fileOfAddress(address)
      return fileName ? `url("${brandbookMediaUrl(fileName)}")` : whole
    })
}

function placeImage(image: HTMLImageElement, { picks, theme, withTools }: AiPageView): void {
  const version = image.dataset['bbLogo']
  if (version) {
    const address = logoAddress(theme, { version, fg: image.dataset['bbFg'] ?? theme.ink })
    if (address) image.setAttribute('src', address)
    else image.remove()
    return
  }
  const slot = image.dataset['bbSlot']
  const fileName = (slot && picks.get(slot)) || fileOfAddress(image.getAttribute('src') ?? '')
  if (fileName) image.setAttribute('src', brandbookMediaUrl(fileName))
  if (!slot || !withTools) return
  const mount = document.createElement('div')
  mount.dataset['bbToolsMount'] = slot
  image.after(mount)
}

function drawPatterns(fragment: DocumentFragment, { pattern, theme, idPrefix }: AiPageView): void {
  if (!pattern) return
  for (const [index, place] of [...fragment.querySelectorAll<HTMLElement>('[data-bb-pattern]')].entries()) {
    // Pages that were rewritten earlier have brought their drawings along.
    if (place.querySelector('svg')) continue
    place.innerHTML = drawNamedPattern(
      pattern,
      place.dataset['bbPattern'] ?? '',
      `${idPrefix}${index}`,
      theme,
    )
  }
}

/** The same page can stand in the document twice, and the one that isn't shown would keep the other's patterns. */
function makeIdsUnique(fragment: DocumentFragment, prefix: string): void {
  for (const element of fragment.querySelectorAll('svg [id]')) element.id = `${prefix}${element.id}`
  for (const element of fragment.querySelectorAll('*')) {
    for (const { name, value } of element.attributes) {
      // Links lead to any element, and only those of drawings have new ids.
      if (element.localName === 'a' && name.endsWith('href')) continue
      const reference = name.endsWith('href') ? /^#(?=.)/g : /(?<=url\(\s*["']?)#/gi
      const own = value.replaceAll(reference, `#${prefix}`)
      if (own !== value) element.setAttribute(name, own)
    }
  }
}
