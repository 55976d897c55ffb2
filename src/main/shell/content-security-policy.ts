import { createHash } from 'node:crypto'
import { DEVELOPMENT_ORIGIN } from '#desktop/page-server.ts'
import { adminApiOrigin, serviceOrigin } from '#main/core/origins.ts'

const SCRIPT_ELEMENT = /<script\b(?:"[^"]*"|'[^']*'|[^'">])*>([\s\S]*?)<\/script\s*>/gi

/** What a page of the studio may load and run. Its own inline scripts are allowed by their hash. */
export function contentSecurityPolicy(html: string, isDev = false): string {
  const fontStyles = new URL(serviceOrigin('fontFiles')).origin
  const fontBinaries = new URL(serviceOrigin('fontBinaries')).origin
  // Vite's pages need both for exchanging modules while they run.
  const scripts = isDev ? ["'unsafe-inline'", "'unsafe-eval'"] : scriptHashes(html)
  const hotUpdates = isDev ? [DEVELOPMENT_ORIGIN.replace('http', 'ws')] : []
  const directives: [string, ...string[]][] = [
    ['default-src', "'none'"],
    ['script-src', "'self'", ...scripts],
    ['script-src-attr', "'none'"],
    ['style-src', "'self'", "'unsafe-inline'", fontStyles],
    ['font-src', "'self'", 'data:', fontBinaries],
    ['img-src', "'self'", 'app-media:', 'data:', 'blob:', ...recipeImageOrigin()],
    ['media-src', "'self'", 'app-media:', 'blob:'],
    ['connect-src', "'self'", 'app-media:', 'data:', 'blob:', fontStyles, fontBinaries, ...hotUpdates],
    ['worker-src', "'self'", 'blob:'],
    ['object-src', "'none'"],
    ['frame-src', "'none'"],
    ['frame-ancestors', "'none'"],
    ['base-uri', "'none'"],
    ['form-action', "'none'"],
  ]
  return directives.map((directive) => directive.join(' ')).join('; ')
}

function scriptHashes(html: string): string[] {
  return [...html.matchAll(SCRIPT_ELEMENT)].map(([, body = '']) => {
    const digest = createHash('sha256').update(body, 'utf8').digest('base64')
    return `'sha256-${digest}'`
  })
}

/** The recipe catalogue's pictures come straight from the maker's service. */
function recipeImageOrigin(): string[] {
  const origin = adminApiOrigin()
  return origin && /^https?:/i.test(origin) && URL.canParse(origin) ? [new URL(origin).origin] : []
}
