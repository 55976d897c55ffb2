/*
 * Gathers the web addresses that the interface links to, built from two base addresses so that a
 * change of site is made once.
 */
import { MAKER_SITE } from '#shared/maker.ts'

export const OPENROUTER_HOME = 'https://openrouter.ai'
export const OPENROUTER_KEYS = `${OPENROUTER_HOME}/settings/keys`
export const OPENROUTER_CREDITS = `${OPENROUTER_HOME}/settings/credits`
export const OPENROUTER_LOGS = `${OPENROUTER_HOME}/logs`

export const CHANGELOG = `${MAKER_SITE}/app/changelog/`

/** The page that explains an archetype. */
export function archetypeGuideUrl(archetype: string): string {
  // The address uses the page's own name, not the archetype's: `sage` leads to `medrzec/`. An
  // archetype without an entry leads to the guide's start page.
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
export const FONT_STYLESHEETS = 'https://fonts.googleapis.com/css2'
