/** The language that the user reads, as models know it. */
export function languageName(locale: string): 'English' | 'Polish' {
  return /^pl/i.test(locale) ? 'Polish' : 'English'
}
