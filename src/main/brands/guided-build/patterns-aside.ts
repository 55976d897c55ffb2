import type { Brand } from '#shared/brands/brands.ts'
import { setBrandPatternSelection } from '../brand-patterns.ts'

/** The patterns that a brand had kept, by its id, while a new build has not changed anything else yet. */
const patternsAside = new Map<string, string[]>()

/** A build proposes patterns of its own. */
export function putPatternsAside({ id, patternMode, patternSelection }: Brand): void {
  if (patternMode !== 'suggest' || !patternSelection) return
  patternsAside.set(id, patternSelection)
  setBrandPatternSelection(id, null)
}

/** The build came to nothing. */
export function giveBackPatterns(id: string): void {
  const kept = patternsAside.get(id)
  if (kept) setBrandPatternSelection(id, kept)
  patternsAside.delete(id)
}

/** The brand has become another one. */
export function leavePatternsAside(id: string): void {
  patternsAside.delete(id)
}
