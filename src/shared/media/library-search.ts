import { textOrEmpty } from '../records.ts'

/** Counted in whole characters of Unicode, not in halves of them. */
export const LIBRARY_SEARCH_MIN_CODE_POINTS = 3
export const LIBRARY_SEARCH_MAX_CODE_POINTS = 200
const LONGEST_QUERY = new RegExp(`^.{0,${LIBRARY_SEARCH_MAX_CODE_POINTS}}`, 'su')
const ELIGIBLE_QUERY = new RegExp(`^.{${LIBRARY_SEARCH_MIN_CODE_POINTS}}`, 'su')

/** What a search for `text` compares with, in folded texts; empty when it is too short to search for. */
export function normalizeLibrarySearchQuery(text: unknown): string {
  const query = clampLibrarySearchQuery(text)
  return isLibrarySearchQueryEligible(query) ? foldLibrarySearchText(query) : ''
}

export function clampLibrarySearchQuery(text: unknown): string {
  return LONGEST_QUERY.exec(textOrEmpty(text).trim().normalize('NFC'))?.[0] ?? ''
}

export function isLibrarySearchQueryEligible(query: string): boolean {
  return ELIGIBLE_QUERY.test(query)
}

/** Letter case and the way accents are written make no difference. */
export function foldLibrarySearchText(text: string): string {
  return text.normalize('NFC').toLowerCase()
}
