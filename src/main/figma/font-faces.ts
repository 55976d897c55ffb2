import { createHash } from 'node:crypto'
import type { Font } from 'fontkit/core'
import { fetchWithTimeout } from '#main/core/fetch-with-timeout.ts'
import { serviceOrigin } from '#main/core/origins.ts'
import type { FigmaFace } from '#shared/figma/text-layout.ts'

/** A service that stalls costs a text its outlines, and the user no more than this. */
const PATIENCE_MS = 10_000

export interface LoadedFace {
  font: Font
  /** The 20 bytes of the SHA-1 of the font file. */
  digest: Buffer
  /** Empty when the font has none. */
  postscript: string
  /** The weight that was there, which may not be the one asked for. */
  weight: number
  /** What has been drawn of it so far, by glyph: a page says most letters a hundred times. */
  outlines: Map<number, Uint8Array>
}

/** A face with some of its letters. */
interface Subset {
  letters: ReadonlySet<string>
  loading: Promise<LoadedFace | null>
}

const subsets = new Map<string, Subset[]>()

/**
 * The letters of the text in this face, from the service for web fonts; null when they can't be had. Whoever has many
 * texts asks for all their letters first: each of them is then set from what has come.
 */
export function loadFace(face: FigmaFace, text: string): Promise<LoadedFace | null> {
  const letters = new Set(text.replaceAll(/\s/g, ''))
  const key = [face.family, face.weight, face.italic].join('|')
  const known = subsets.get(key) ?? []
  const found = known.find((subset) => letters.isSubsetOf(subset.letters))
  if (found) return found.loading
  const loading = fetchFace(face, [...letters].toSorted().join('')).catch((error: unknown) => {
    console.warn(`[figma] ${face.family} ${face.weight}:`, error instanceof Error ? error.message : error)
    return null
  })
  const subset = { letters, loading }
  subsets.set(key, [...known, subset])
  // The next export asks again.
  void loading.then((loaded) => loaded ?? forgetSubset(key, subset))
  return loading
}

function forgetSubset(key: string, subset: Subset): void {
  subsets.set(key, subsets.get(key)?.filter((other) => other !== subset) ?? [])
}

async function fetchFace(face: FigmaFace, letters: string): Promise<LoadedFace | null> {
  for (const weight of new Set([face.weight, face.weight > 500 ? 700 : 400, 400])) {
    // One after the other: the next weight is only asked for when the family lacks this one.
    const address = await findFontFile({ ...face, weight }, letters)
    if (address) return readFace(address, weight)
  }
  return null
}

async function findFontFile({ family, weight, italic }: FigmaFace, letters: string): Promise<string | null> {
  const style = `${encodeURIComponent(family)}:ital,wght@${italic ? 1 : 0},${weight}`
  const url = `${serviceOrigin('fontFiles')}/css2?family=${style}&text=${encodeURIComponent(letters || 'a')}`
  const response = await fetchWithTimeout(url, { timeoutMs: PATIENCE_MS })
  if (!response.ok) return null
  const addresses = [...(await response.text()).matchAll(/url\(\s*["']?([^"')]+)/g)].map((match) => match[1])
  return addresses.find((address) => address?.startsWith(`${serviceOrigin('fontBinaries')}/`)) ?? null
}

async function readFace(address: string, weight: number): Promise<LoadedFace | null> {
  const response = await fetchWithTimeout(address, { timeoutMs: PATIENCE_MS })
  if (!response.ok) return null
  const bytes = new Uint8Array(await response.arrayBuffer())
  const file = await openFont(bytes)
  // One file may hold all weights, and shows its lightest or regular one until it is told.
  const font = file.variationAxes['wght'] ? file.getVariation({ wght: weight }) : file
  return {
    font,
    digest: createHash('sha1').update(bytes).digest(),
    postscript: font.postscriptName ?? '',
    weight,
    outlines: new Map(),
  }
}

let reader: Promise<typeof import('fontkit/core')> | null = null

/** Only the formats that the service sends: the others bring a lot of code along. */
async function loadReader(): Promise<typeof import('fontkit/core')> {
  const [core, { TTFFont }, { WOFFFont }, { WOFF2Font }] = await Promise.all([
    import('fontkit/core'),
    import('fontkit/formats/TTFFont'),
    import('fontkit/formats/WOFFFont'),
    import('fontkit/formats/WOFF2Font'),
  ])
  for (const format of [TTFFont, WOFFFont, WOFF2Font]) core.registerFormat(format)
  return core
}

async function openFont(bytes: Uint8Array): Promise<Font> {
  reader ??= loadReader()
  const font = (await reader).create(bytes)
  if (!('variationAxes' in font)) throw new Error('This is a collection of fonts.')
  return font
}
