/*
 * Builds web addresses from two site roots, so that a changed root carries through to the pages
 * below it.
 */
import { MAKER_SITE } from '#shared/maker/maker.ts'

export const OPENROUTER_URL = 'https://openrouter.ai'
export const OPENROUTER_KEYS_URL = `${OPENROUTER_URL}/settings/keys`
export const OPENROUTER_CREDITS_URL = `${OPENROUTER_URL}/settings/credits`
export const OPENROUTER_LOGS_URL = `${OPENROUTER_URL}/logs`

export const CHANGELOG_URL = `${MAKER_SITE}/app/changelog/`

/** The page that explains an archetype. */
export function archetypeGuideUrl(archetype: string): string {
  const slug = ARCHETYPE_PAGES[archetype]
  // A key that the table lacks leads to the root of the guides: `sage` gives an address ending in
  // `archetypes/medrzec/`, an unlisted one stops at `archetypes/`.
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
