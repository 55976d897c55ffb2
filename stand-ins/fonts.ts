/*
 * Answers the requests of a web-font service from typefaces on the local disk. Both style sheet
 * routes turn their query into styles, check these with isOffered and let css write the rules. The
 * addresses in those rules lead back to this service: to /s/ for browsers, which get ready WOFF2
 * pieces, and to /l/font for others, where trueTypeFile builds a file on request. The paths that
 * css writes must therefore stay readable for pieceOfTypeface and the /l/font route.
 */
import { readFileSync } from 'node:fs'
import { bundledFonts } from '#main/core/maker/bundled-fonts.ts'
import { trueTypeFile } from './font-file.ts'
import { type Answer, type ReceivedRequest, startStandIn, type StandIn } from './stand-in.ts'
import { type Style, TYPEFACES, typefaceFile } from './typefaces.ts'

export interface FontService extends StandIn {
  /** What the studio's environment must hold to talk to this service. */
  environment: Record<string, string>
}

/**
 * Compared by the catalogue route alone; style sheets and font files are answered without it.
 */
const API_KEY = 'stand-in-font-key'

/** The web-font service: its catalogue, its style sheets and its typefaces. */
export async function startFontService(port = 0): Promise<FontService> {
  const service = await startStandIn(
    {
      'GET /webfonts/v1/webfonts': ({ query }) => {
        if (query.get('key') === API_KEY) return { body: { kind: 'webfonts#webfontList', items: FAMILIES } }
        const message = 'API key not valid. Please pass a valid API key.'
        return { status: 400, body: { error: { code: 400, message, status: 'INVALID_ARGUMENT' } } }
      },
      'GET /css2': styleSheet,
      'GET /css': olderStyleSheet,
      'GET /l/font': async ({ query }) => ({
        headers: { 'content-type': 'font/ttf' },
        body: await trueTypeFile({
          family: query.get('family') ?? '',
          weight: Number(query.get('weight')),
          italic: query.get('italic') === '1',
          letters: query.get('text') ?? '',
        }),
      }),
      'GET /s/*': async ({ path }) => ({
        headers: { 'content-type': 'font/woff2', 'access-control-allow-origin': '*' },
        body: readFileSync(await pieceOfTypeface(path)),
      }),
    },
    port,
  )
  // One server plays all three origins. Its address is known only once it has started, so this
  // comes after it.
  const environment = {
    LUNET_FONT_CATALOGUE_ORIGIN: service.origin,
    LUNET_FONT_FILES_ORIGIN: service.origin,
    LUNET_FONT_BINARIES_ORIGIN: service.origin,
    GOOGLE_FONTS_API_KEY: API_KEY,
  }
  return { ...service, environment }
}

/** Reads "/s/latin-ext/Lora-700-italic.woff2". */
function pieceOfTypeface(path: string): Promise<string> {
  // The family may contain hyphens, because the pattern takes the weight and slant from the end.
  // The example gives Lora, 700, italic, from latin-ext. A path that doesn't match falls back to
  // an empty family in Latin, upright 400.
  const [, subset = 'latin', family = '', weight, slant] =
    /^\/s\/(latin|latin-ext)\/(.+)-(\d+)-(normal|italic)\.woff2$/.exec(decodeURIComponent(path)) ?? []
  return typefaceFile({ family, weight: Number(weight ?? 400), italic: slant === 'italic' }, subset)
}

/** One style that a family lacks, and the whole request is refused. */
async function styleSheet({ query, headers }: ReceivedRequest): Promise<Answer> {
  // The family parameter may be repeated, and each one may hold several styles.
  const faces = query.getAll('family').flatMap(readFaces)
  const offered = await Promise.all(faces.map(isOffered))
  if (faces.length === 0 || offered.includes(false)) return { status: 400, body: 'Missing font family' }
  return css(faces, { query, headers })
}

/** Leaves out the weights that a family lacks. */
async function olderStyleSheet({ query, headers }: ReceivedRequest): Promise<Answer> {
  // Reads "Lora:400,700italic" as an upright 400 and an italic 700; parseInt stops at the first
  // letter. Without a colon the weight is 400.
  const [family = '', weights = '400'] = (query.get('family') ?? '').split(':')
  const faces = weights.split(',').map((style) => {
    return { family, weight: Number.parseInt(style, 10), italic: style.endsWith('italic') }
  })
  const offered = await Promise.all(faces.map(isOffered))
  // The answers stand in the order of the faces, so the index joins the two.
  const found = faces.filter((_, index) => offered[index])
  return found.length > 0 ? css(found, { query, headers }) : { status: 400, body: 'Missing font family' }
}

/** Reads "Inter", "Inter:wght@400;700" and "Inter:ital,wght@0,400;1,700". */
function readFaces(text: string): Style[] {
  const [family = '', styles = 'wght@400'] = text.split(':')
  const [axes = '', values = ''] = styles.split('@')
  return values.split(';').map((value) => {
    const numbers = value.split(',').map(Number)
    // The axes before the "@" name the places of the numbers after it. With "ital,wght" and
    // "1,700" the weight is at place 1, so 700, and the slant at place 0. An axis that isn't named
    // gives undefined, and the defaults apply: 400 and upright.
    const valueOf = (axis: string) => numbers[axes.split(',').indexOf(axis)]
    return { family, weight: valueOf('wght') ?? 400, italic: valueOf('ital') === 1 }
  })
}

async function isOffered({ family, weight, italic }: Style): Promise<boolean> {
  const listed = FAMILIES.find((candidate) => candidate.family === family)
  // A family outside the catalogue can still be offered, if it is among the bundled fonts with
  // this weight.
  if (!listed)
    return (await bundledFonts()).some((font) => font.family === family && font.weights.includes(weight))
  const slant = italic ? 'italic' : ''
  // The catalogue's names for variants leave out 400: "regular" and "italic" stand for it, while
  // other weights read "700" or "700italic".
  return listed.variants.includes(weight === 400 ? slant || 'regular' : `${weight}${slant}`)
}

/** Browsers get WOFF2 in pieces, the letters of Polish in one of their own; other programs one file for each style. */
function css(faces: Style[], { query, headers }: Pick<ReceivedRequest, 'query' | 'headers'>): Answer {
  // Built from the host that the client itself called, so the addresses can be reached from where
  // it is.
  const origin = `http://${headers['host']}`
  // A request without a user agent counts as a program that is no browser.
  const forBrowser = headers['user-agent']?.includes('Mozilla')
  const rules = faces.flatMap(({ family, weight, italic }) => {
    const slant = italic ? 'italic' : 'normal'
    const style = `font-family: '${family}'; font-style: ${slant}; font-weight: ${weight}`
    const face = (address: string, more: string) =>
      `@font-face { ${style}; font-display: swap; src: url(${origin}${address}) ${more} }`
    const file = `${encodeURIComponent(family)}-${weight}-${slant}.woff2`
    // The values are strings because they become a query, which the /l/font route reads back under
    // the same names.
    const wanted = {
      family,
      weight: `${weight}`,
      italic: italic ? '1' : '0',
      text: query.get('text') ?? LETTERS,
    }
    // The two ranges let a browser load the second piece only when a page uses its letters.
    // Without ranges, one file has to hold all the letters asked for.
    return forBrowser
      ? [
          face(`/s/latin-ext/${file}`, "format('woff2'); unicode-range: U+0100-02FF, U+1E00-1EFF;"),
          face(`/s/latin/${file}`, "format('woff2'); unicode-range: U+0000-00FF, U+2000-20CF;"),
        ]
      : [face(`/l/font?${new URLSearchParams(wanted).toString()}`, "format('truetype');")]
  })
  const heads = { 'content-type': 'text/css; charset=utf-8', 'access-control-allow-origin': '*' }
  return { headers: heads, body: rules.join('\n') }
}

/**
 * The 560 code points from U+0020 to U+024F, for requests that name no text. trueTypeFile skips
 * those that the typeface lacks.
 */
const LETTERS = String.fromCodePoint(...Array.from({ length: 0x250 - 0x20 }, (_, index) => index + 0x20))

/**
 * Handlers read this when a request comes, long after the module has loaded, so it can stand below
 * them.
 */
const FAMILIES = TYPEFACES.map(({ family, category, variants }) => ({
  family,
  category,
  variants,
  subsets: ['latin', 'latin-ext'],
}))
