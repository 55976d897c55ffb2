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

const MAKER_SITE: string = import.meta.env?.VITE_MAKER_ORIGIN ?? 'https://lunet.example'
export const CHANGELOG = `${MAKER_SITE}/app/changelog/`

/** The page that explains an archetype. */
export function archetypeGuideUrl(archetype: string): string {
  const slug = ARCHETYPE_PAGES[archetype]
  return slug ? `${ARCHETYPE_GUIDES}${slug}/` : ARCHETYPE_GUIDES
}

const ARCHETYPE_GUIDES = `${MAKER_SITE}/archetypes/`
const ARCHETYPE_PAGES: Readonly<Record<string, string>> = {
  innocent: 'niewinny',
  sage: 'medrzec',
  explorer: 'odkrywca',
  outlaw: 'buntownik',
  magician: 'magik',
  hero: 'bohater',
  lover: 'kochanek',
  jester: 'blazen',
  everyman: 'zwykly-czlowiek',
  caregiver: 'opiekun',
  ruler: 'wladca',
  creator: 'tworca',
}

/** Style sheets for web fonts. */
export const FONT_STYLESHEETS: string = `${import.meta.env?.VITE_FONT_ORIGIN ?? 'https://fonts.googleapis.com'}/css2`
