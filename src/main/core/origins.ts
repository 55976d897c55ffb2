import { trimmedText } from '#shared/records.ts'
import { packageSetting } from './package-settings.ts'

/** Every outside service and where it is reached. A variable lets a stand-in take its place. */
const ORIGINS = {
  openrouter: { variable: 'LUNET_OPENROUTER_ORIGIN', origin: 'https://openrouter.ai' },
  fontCatalogue: { variable: 'LUNET_FONT_CATALOGUE_ORIGIN', origin: 'https://www.googleapis.com' },
  fontFiles: { variable: 'LUNET_FONT_FILES_ORIGIN', origin: 'https://fonts.googleapis.com' },
  /** What the style sheets of `fontFiles` point to. */
  fontBinaries: { variable: 'LUNET_FONT_BINARIES_ORIGIN', origin: 'https://fonts.gstatic.com' },
  /** Where people allow the studio to use their drive. */
  googleSignIn: { variable: 'LUNET_GOOGLE_SIGN_IN_ORIGIN', origin: 'https://accounts.google.com' },
  googleTokens: { variable: 'LUNET_GOOGLE_TOKEN_ORIGIN', origin: 'https://oauth2.googleapis.com' },
  googleApi: { variable: 'LUNET_GOOGLE_API_ORIGIN', origin: 'https://www.googleapis.com' },
  /** The drive as people see it in their browser. */
  googleDrive: { variable: 'LUNET_GOOGLE_DRIVE_ORIGIN', origin: 'https://drive.google.com' },
} as const

export type OutsideService = keyof typeof ORIGINS

/** The service's origin without a trailing slash; callers append their path. */
export function serviceOrigin(service: OutsideService): string {
  const { variable, origin } = ORIGINS[service]
  const replacement = process.env[variable]?.trim()
  if (!replacement) return origin
  // Falling back to the real service would spend real money where a stand-in was meant.
  if (!isSafeOrigin(replacement)) throw new Error(`${variable} must be a loopback or https address.`)
  return withoutTrailingSlash(replacement)
}

/**
 * The maker's own service: catalogues, messages, versions, feedback and usage statistics. Null when this build knows
 * none: then the studio works from its own catalogue and offers nothing that only the service can take.
 */
export function adminApiOrigin(): string | null {
  const origin =
    trimmedText(process.env['VELLUMTIDE_ADMIN_API_ORIGIN']) ??
    trimmedText(process.env['VELLUMTIDE_ADMIN_MODELS_ORIGIN']) ??
    packageSetting('VELLUMTIDE_ADMIN_API_ORIGIN')
  return origin && withoutTrailingSlash(origin)
}

/** Keys and prompts travel to these origins, so they must not cross a network in the clear. */
export function isSafeOrigin(text: string): boolean {
  if (!URL.canParse(text)) return false
  const { protocol, hostname } = new URL(text)
  const loopback = ['127.0.0.1', 'localhost', '[::1]'].includes(hostname)
  return protocol === 'https:' || (protocol === 'http:' && loopback)
}

function withoutTrailingSlash(origin: string): string {
  return origin.replace(/\/+$/, '')
}
