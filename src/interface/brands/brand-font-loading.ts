/** The main process leads on from here to the service for web fonts. */
const STYLESHEETS = '/app-media/font-styles'

const PREVIEWS_PER_SHEET = 24

/** The page holds one style sheet for each id; calling again with the id changes what it loads. */
export function loadFontStylesheet(
  id: string,
  families: readonly string[],
  weights = '400;500;600;700',
): void {
  const names = distinctNames(families)
  if (names.length > 0) linkStylesheet(id, fontQuery(names, weights))
}

/** Loads only the letters of `text`. */
export function loadFontPreview(id: string, families: readonly string[], text: string, weight = '400'): void {
  const names = distinctNames(families)
  const letters = [...new Set(text)].join('')
  if (names.length === 0 || !letters) return
  linkStylesheet(id, `${fontQuery(names, weight)}&text=${encodeURIComponent(letters)}`)
}

const RETRY_AFTER_MS = 60_000
/** Whoever waits for a typeface gets on without it then. */
const PATIENCE_MS = 8_000
const familiesAskedUntil = new Map<string, number>()
const familiesUnderway = new Set<Promise<unknown>>()

/**
 * Brings a family in for good, apart from all others: one page can show posts of many brands. Its italics come only
 * where they are asked for; without them the browser slants the upright letters.
 */
export function loadFontFamily(family: string, slant: 'upright' | 'italic' = 'upright'): void {
  const name = family.trim()
  const key = `${name} ${slant}`
  if (!name || Date.now() < (familiesAskedUntil.get(key) ?? 0)) return
  familiesAskedUntil.set(key, Infinity)
  const weights = ['400', '500', '600', '700']
  const [query, olderStyles] =
    slant === 'italic'
      ? [italicsQuery(name, weights), weights.map((weight) => `${weight}italic`)]
      : [fontQuery([name], weights.join(';')), weights]
  const arrival = addStylesheet(`css2?${query}`)
    // A family that lacks one of the weights is refused there; the older address gives those that exist.
    .catch(() => addStylesheet(`css?family=${encodeURIComponent(name)}:${olderStyles.join(',')}`))
    .catch(() => familiesAskedUntil.set(key, Date.now() + RETRY_AFTER_MS))
    .finally(() => familiesUnderway.delete(arrival))
  familiesUnderway.add(arrival)
}

/** From then on the page knows which of the families exist. */
export async function fontFamiliesSettled(): Promise<void> {
  await Promise.all(familiesUnderway)
}

function addStylesheet(query: string): Promise<void> {
  const link = document.createElement('link')
  link.rel = 'stylesheet'
  link.href = `${STYLESHEETS}/${query}&display=swap`
  return new Promise((resolve, reject) => {
    link.addEventListener('load', () => resolve())
    link.addEventListener('error', () => {
      link.remove()
      reject(new Error('The font did not arrive.'))
    })
    // It may still come, and is shown then.
    setTimeout(resolve, PATIENCE_MS)
    document.head.append(link)
  })
}

const previewed = new Set<string>()
const previewSheets: string[][] = []
let pending: string[] = []
let flushTimer: ReturnType<typeof setTimeout> | undefined

/** Has a family's name shown in its own letters. Those asked for together are loaded together. */
export function queueFontPreview(family: string): void {
  const name = family.trim()
  if (!name || previewed.has(name)) return
  previewed.add(name)
  pending.push(name)
  flushTimer ??= setTimeout(flushPreviews, 0)
}

/** A full sheet is never loaded again; only the last one grows. */
function flushPreviews(): void {
  flushTimer = undefined
  const families = pending
  pending = []
  const firstChanged = Math.max(previewSheets.length - 1, 0)
  for (const family of families) {
    const last = previewSheets.at(-1)
    if (last && last.length < PREVIEWS_PER_SHEET) last.push(family)
    else previewSheets.push([family])
  }
  for (const [offset, sheet] of previewSheets.slice(firstChanged).entries()) {
    loadFontPreview(`font-preview-chunk-${firstChanged + offset}`, sheet, sheet.join(''))
  }
}

function distinctNames(families: readonly string[]): string[] {
  const names = families.map((family) => family.trim()).filter(Boolean)
  return [...new Set(names)].toSorted((a, b) => a.localeCompare(b, 'en'))
}

function fontQuery(names: readonly string[], weights: string): string {
  return names
    .map((name) => `family=${encodeURIComponent(name).replaceAll('%20', '+')}:wght@${weights}`)
    .join('&')
}

function italicsQuery(name: string, weights: readonly string[]): string {
  const styles = weights.map((weight) => `1,${weight}`).join(';')
  return `family=${encodeURIComponent(name).replaceAll('%20', '+')}:ital,wght@${styles}`
}

function linkStylesheet(id: string, query: string): void {
  if (typeof document === 'undefined') return
  const address = `${STYLESHEETS}/css2?${query}&display=swap`
  let link = document.querySelector<HTMLLinkElement>(`link#${CSS.escape(id)}`)
  if (!link) {
    link = document.createElement('link')
    link.id = id
    link.rel = 'stylesheet'
    link.addEventListener('error', linkApart)
    document.head.append(link)
  }
  if (link.getAttribute('href') !== address) link.setAttribute('href', address)
}

/**
 * One family without one of the weights has the whole sheet refused. Then each comes by itself, in the weights that it
 * has.
 */
function linkApart({ currentTarget }: Event): void {
  if (!(currentTarget instanceof HTMLLinkElement)) return
  const { searchParams } = new URL(currentTarget.href)
  const letters = searchParams.get('text')
  for (const family of searchParams.getAll('family')) {
    const weights = family.replace('wght@', '').replaceAll(';', ',')
    const text = letters ? `&text=${encodeURIComponent(letters)}` : ''
    // What doesn't come this way either isn't there.
    addStylesheet(`css?family=${encodeURIComponent(weights)}${text}`).catch(() => {})
  }
}
