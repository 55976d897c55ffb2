/*
 * Supplies the list of web fonts, from the font service when a key is set and from the bundled
 * list otherwise. listGoogleFonts answers from the catalogue kept in memory and starts a refresh
 * only while that is empty. A refresh replaces the catalogue after a complete success, and entries
 * of the service's answer pass through mapFont and parseWeights on the way.
 */
import type { WebFontFamily } from '#bridge/fonts.ts'
import { failure } from '#shared/failures.ts'
import { isRecord, trimmedText } from '#shared/records.ts'
import { bundledFonts } from './bundled-fonts.ts'
import { fetchWithTimeout } from '../fetch-with-timeout.ts'
import { serviceOrigin } from '../origins.ts'
import { packageSetting } from '../package-settings.ts'

const FETCH_TIMEOUT_MS = 20_000

let catalogue: WebFontFamily[] = []
let refresh: Promise<WebFontFamily[]> | null = null

/** Fetched once, then kept for the rest of the run. */
export async function listGoogleFonts(): Promise<WebFontFamily[]> {
  return catalogue.length > 0 ? catalogue : refreshGoogleFonts()
}

/** Whoever asks while a refresh runs gets that one. */
export function refreshGoogleFonts(): Promise<WebFontFamily[]> {
  refresh ??= fetchCatalogue()
    .then((families) => (catalogue = families))
    .finally(() => {
      // Cleared after a failure as well, so the next request tries again and isn't handed the old
      // rejection. The catalogue keeps its earlier content in that case.
      refresh = null
    })
  return refresh
}

/** The most popular families first. The service asks for a key; without one our own list serves. */
export async function fetchCatalogue(): Promise<WebFontFamily[]> {
  const key = packageSetting('GOOGLE_FONTS_API_KEY')
  if (!key) return bundledFonts()
  const query = new URLSearchParams({ key, sort: 'popularity' })
  const url = `${serviceOrigin('fontCatalogue')}/webfonts/v1/webfonts?${query.toString()}`
  const response = await fetchWithTimeout(url, { timeoutMs: FETCH_TIMEOUT_MS })
  if (!response.ok) throw failure('errors.fonts.status', { status: response.status })
  const answer: unknown = await response.json()
  const items = isRecord(answer) && Array.isArray(answer['items']) ? answer['items'] : []
  const families = items.flatMap((item) => mapFont(item) ?? [])
  // An empty list counts as a failure: stored, it would wipe a good catalogue, and listGoogleFonts
  // would take it for one not loaded yet.
  if (families.length === 0) throw failure('errors.fonts.none')
  return families
}

export function mapFont(item: unknown): WebFontFamily | null {
  const font = isRecord(item) ? item : {}
  const family = trimmedText(font['family'])
  // Only the family name is indispensable. The other fields get defaults, and an entry without a
  // name is left out by fetchCatalogue.
  if (!family) return null
  const { category } = font
  const subsets = Array.isArray(font['subsets']) ? font['subsets'] : []
  return {
    family,
    category: typeof category === 'string' ? category : 'sans-serif',
    weights: parseWeights(font['variants']),
    subsets: subsets.filter((subset) => typeof subset === 'string'),
  }
}

/** From names such as regular, italic, 700 and 700italic. */
export function parseWeights(variants: unknown): number[] {
  const names = Array.isArray(variants) ? variants.filter((name) => typeof name === 'string') : []
  const weights = names.map((name) => {
    // Removing the ending turns italic into an empty text, which means 400 like regular, and
    // 700italic into 700.
    const upright = name.replace(/italic$/, '')
    return upright === '' || upright === 'regular' ? 400 : Number(upright)
  })
  // Names that aren't numbers have become NaN and fall out here. From regular, italic, 700italic
  // and 700 come 400, 400, 700 and 700, so the result is 400 and 700. With nothing left it is 400
  // alone.
  const known = weights.filter((weight) => Number.isInteger(weight) && weight >= 100 && weight <= 1000)
  return known.length > 0 ? [...new Set(known)].toSorted((a, b) => a - b) : [400]
}
