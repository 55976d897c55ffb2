/*
 * Picks the terms of use that match the interface language.
 */
import type { Language } from '#interface/messages.ts'
import type { TermsDocument } from './terms-document.ts'
import { englishTerms } from './terms-en.ts'
import { polishTerms } from './terms-pl.ts'

export function termsDocumentFor(language: Language): TermsDocument {
  // Every language but 'pl' gets English, so a newly added one falls back without a type error.
  return language === 'pl' ? polishTerms : englishTerms
}
