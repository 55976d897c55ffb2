import type { Brand } from '#shared/brands/brands.ts'
import type { SocialLook } from '#shared/social/social-look.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import type { SocialPoolEntry } from '../writing/pool-entries.ts'

export interface SocialRefineRequest {
  brand: Brand | null
  look: SocialLook | null
  logoAspect: number | null
  format: string
  template: SocialTemplate
  pool: readonly SocialPoolEntry[]
  instruction: string
  /** Pictures that the user chose for this change. */
  suppliedFileNames: readonly string[]
  /** The post itself is the first attachment. */
  isRendered: boolean
}

export function buildSocialRefineUserPrompt({ template, instruction }: SocialRefineRequest): string {
  return [templateForRefinePrompt(template), 'INSTRUCTION FROM THE USER:', instruction.trim()].join('\n')
}

const OWN_FIELDS = new Set(['id', 'pool', 'brief', 'postType', 'pendingSlots', 'pendingError'])

/** The layout without what only the studio knows. */
export function templateForRefinePrompt(template: SocialTemplate): string {
  const design = Object.entries(template).filter(([field]) => !OWN_FIELDS.has(field))
  return JSON.stringify(Object.fromEntries(design), null, 2)
}
