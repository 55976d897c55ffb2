/**
 * Where the interface leads to outside the studio. The maker's own addresses are written in when a build is
 * made for others; `.example` names exist for nobody.
 */
export const OPENROUTER_HOME = 'https://openrouter.ai'
export const OPENROUTER_KEYS = `${OPENROUTER_HOME}/settings/keys`
export const OPENROUTER_CREDITS = `${OPENROUTER_HOME}/settings/credits`
export const OPENROUTER_LOGS = `${OPENROUTER_HOME}/logs`

export const CONTACT_EMAIL: string = import.meta.env?.VITE_CONTACT_EMAIL ?? 'hello@lunet.example'
export const CONTACT_PROFILE: string =
  import.meta.env?.VITE_CONTACT_PROFILE ?? 'https://instagram.lunet.example'
export const CHANGELOG: string = `${import.meta.env?.VITE_MAKER_ORIGIN ?? 'https://lunet.example'}/app/changelog/`

/** Style sheets for web fonts. */
export const FONT_STYLESHEETS: string = `${import.meta.env?.VITE_FONT_ORIGIN ?? 'https://fonts.googleapis.com'}/css2`
