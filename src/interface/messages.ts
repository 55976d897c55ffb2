import { computed, shallowReactive, shallowRef } from 'vue'
import { formatMessage, type Catalog, type MessageValues } from './message-format.ts'
import type { MessageKey } from './locales/message-keys.ts'

export { bindOneLetterWords } from './message-format.ts'
export type { MessageKey } from './locales/message-keys.ts'

export type Language = 'en' | 'pl'

export const availableLanguages: { code: Language; name: string }[] = [
  { code: 'en', name: 'English' },
  { code: 'pl', name: 'Polski' },
]

const LANGUAGE_COOKIE = 'vellumtide_locale'
// The longest life that browsers grant a cookie; every start renews it.
const COOKIE_LIFE_SECONDS = 400 * 24 * 60 * 60

const activeLanguage = shallowRef<Language>('en')
const catalogs = shallowReactive<Partial<Record<Language, Catalog>>>({})
const loaders: Record<Language, () => Promise<{ default: Catalog }>> = {
  en: () => import('virtual:messages/en'),
  pl: () => import('virtual:messages/pl'),
}

/** Every text drawn through `translate` follows it. */
export const currentLanguage = computed(() => activeLanguage.value)

/** The text of a key in the active language; the key itself when there is none. */
export function translate(key: MessageKey, values?: MessageValues | number): string {
  const message = findMessage(key)
  return message === undefined ? key : formatMessage(message, values)
}

/** The items of a list message; none for any other key. */
export function translateList(key: MessageKey): string[] {
  const message = findMessage(key)
  if (typeof message !== 'object' || !('list' in message)) return []
  return message.list.map((item) => formatMessage(item))
}

/** For keys put together at run time: `if (messageExists(key)) translate(key)`. */
export function messageExists(key: string): key is MessageKey {
  return findMessage(key) !== undefined
}

export async function setLanguage(language: Language): Promise<void> {
  await activate(language)
  rememberLanguage(language)
}

/** Opens the interface in the language chosen last, else in the system's, else in English. */
export async function startMessages(): Promise<void> {
  const chosen = languageFromCookie(document.cookie)
  if (chosen) return setLanguage(chosen)
  await activate(knownLanguage(navigator.language.slice(0, 2).toLowerCase()) ?? 'en')
}

function findMessage(key: string) {
  const catalog = catalogs[activeLanguage.value]
  return catalog && Object.hasOwn(catalog, key) ? catalog[key] : undefined
}

async function activate(language: Language): Promise<void> {
  catalogs[language] ??= (await loaders[language]()).default
  activeLanguage.value = language
  document.documentElement.lang = language
}

function rememberLanguage(language: Language): void {
  document.cookie = `${LANGUAGE_COOKIE}=${language}; path=/; max-age=${COOKIE_LIFE_SECONDS}; samesite=strict`
}

function languageFromCookie(cookies: string): Language | undefined {
  const entry = cookies.split('; ').find((cookie) => cookie.startsWith(`${LANGUAGE_COOKIE}=`))
  return knownLanguage(entry?.slice(LANGUAGE_COOKIE.length + 1))
}

function knownLanguage(code: string | undefined): Language | undefined {
  return availableLanguages.find((language) => language.code === code)?.code
}
