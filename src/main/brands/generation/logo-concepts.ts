import type { Brand } from '#shared/brands.ts'
import { notBuilt } from './not-built.ts'

export interface LogoConcept {
  /** Drawable, in English. */
  logoIdea: string
  logoSummary: string
  /** How a request about an existing mark was read. */
  intent?: 'refine' | 'replace'
}

export interface LogoSteer {
  request?: string | null
  /** Ideas that were shown and not chosen. */
  rejected?: readonly string[]
  /** The mark to refine. */
  current?: { idea: string | null; fileName: string | null } | null
  /** What that mark was drawn from. */
  currentPrompt?: string | null
  interpretRequest?: boolean
}

export const craftLogoConcepts: (brand: Brand, count?: number, steer?: LogoSteer) => Promise<LogoConcept[]> =
  notBuilt
