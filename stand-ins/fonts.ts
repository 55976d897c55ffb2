import { readFileSync } from 'node:fs'
import { fileURLToPath } from 'node:url'
import { startStandIn, type StandIn } from './stand-in.ts'

export interface FontService extends StandIn {
  /** What the studio's environment must hold to talk to this service. */
  environment: Record<string, string>
}

const API_KEY = 'stand-in-font-key'

/** The web-font service: its catalogue, its style sheets, and one font file that plays every family. */
export async function startFontService(port = 0): Promise<FontService> {
  const service = await startStandIn(
    {
      'GET /webfonts/v1/webfonts': ({ query }) => {
        if (query.get('key') === API_KEY) return { body: { kind: 'webfonts#webfontList', items: FAMILIES } }
        const message = 'API key not valid. Please pass a valid API key.'
        return { status: 400, body: { error: { code: 400, message, status: 'INVALID_ARGUMENT' } } }
      },
      'GET /css2': ({ query, headers }) => ({
        headers: { 'content-type': 'text/css; charset=utf-8', 'access-control-allow-origin': '*' },
        body: query
          .getAll('family')
          .map((family) => fontFace(family.split(':')[0] ?? '', `http://${headers['host']}`))
          .join('\n'),
      }),
      'GET /s/*': ({ path }) => ({
        headers: { 'content-type': 'font/woff2', 'access-control-allow-origin': '*' },
        body: readFileSync(path.startsWith('/s/latin-ext/') ? FONT_FILES.latinExt : FONT_FILES.latin),
      }),
    },
    port,
  )
  const environment = {
    LUNET_FONT_CATALOGUE_ORIGIN: service.origin,
    LUNET_FONT_FILES_ORIGIN: service.origin,
    LUNET_FONT_BINARIES_ORIGIN: service.origin,
    GOOGLE_FONTS_API_KEY: API_KEY,
  }
  return { ...service, environment }
}

const fontFile = (subset: string) =>
  fileURLToPath(import.meta.resolve(`@fontsource-variable/inter/files/inter-${subset}-wght-normal.woff2`))
const FONT_FILES = { latin: fontFile('latin'), latinExt: fontFile('latin-ext') }

/** With the letters of Polish, which lie in a file of their own. */
function fontFace(family: string, origin: string): string {
  const face = (folder: string, more: string) => {
    const source = `url(${origin}/s/${folder}${encodeURIComponent(family)}.woff2) format('woff2')`
    return `@font-face { font-family: '${family}'; font-weight: 100 900; font-display: swap; src: ${source};${more} }`
  }
  return [
    face('latin-ext/', ' unicode-range: U+0100-02FF, U+1E00-1EFF;'),
    face('', ' unicode-range: U+0000-00FF, U+2000-20CF;'),
  ].join('\n')
}

const LATIN = ['latin', 'latin-ext']
const ROMAN = ['regular', '500', '600', '700']
const FULL = ['100', '200', '300', 'regular', '500', '600', '700', '800', '900', 'italic', '700italic']

const FAMILIES = [
  { family: 'Roboto', category: 'sans-serif', variants: FULL, subsets: [...LATIN, 'cyrillic', 'greek'] },
  { family: 'Open Sans', category: 'sans-serif', variants: ['300', ...ROMAN, '800'], subsets: LATIN },
  { family: 'Inter', category: 'sans-serif', variants: FULL, subsets: [...LATIN, 'cyrillic'] },
  { family: 'Montserrat', category: 'sans-serif', variants: FULL, subsets: LATIN },
  { family: 'Poppins', category: 'sans-serif', variants: FULL, subsets: LATIN },
  { family: 'Lora', category: 'serif', variants: [...ROMAN, 'italic', '700italic'], subsets: LATIN },
  { family: 'Playfair Display', category: 'serif', variants: [...ROMAN, '900', 'italic'], subsets: LATIN },
  { family: 'Source Serif 4', category: 'serif', variants: FULL, subsets: LATIN },
  { family: 'Space Grotesk', category: 'sans-serif', variants: ['300', ...ROMAN], subsets: LATIN },
  { family: 'DM Sans', category: 'sans-serif', variants: FULL, subsets: LATIN },
  { family: 'Bebas Neue', category: 'display', variants: ['regular'], subsets: LATIN },
  { family: 'Fraunces', category: 'serif', variants: FULL, subsets: LATIN },
  { family: 'JetBrains Mono', category: 'monospace', variants: ['300', ...ROMAN, '800'], subsets: LATIN },
  { family: 'Caveat', category: 'handwriting', variants: ROMAN, subsets: ['latin'] },
]
