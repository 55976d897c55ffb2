import { onNote } from './messages.ts'

/** As a page marks it on its document. */
let pageLanguage: string | null = null

// The layer's own script in the page tells it, also when the user chooses another one.
onNote('window:language', ({ window }, language) => {
  // A page that only draws knows nothing of the user's choice.
  if (!window.options.offScreen) pageLanguage = String(language)
})

/** The texts of boxes and menus, in the language of the pages. Before there is a page, the system's decides. */
export function inUserLanguage<Texts>(texts: { en: Texts; pl: Texts }): Texts {
  const language = pageLanguage ?? Intl.DateTimeFormat().resolvedOptions().locale
  return language.startsWith('pl') ? texts.pl : texts.en
}
