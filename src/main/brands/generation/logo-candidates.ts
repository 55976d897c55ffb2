import type { Brand } from '#shared/brands.ts'
import { notBuilt } from './not-built.ts'

/** Answers the brand at once, with a candidate that is still being drawn. Null when there is no such brand. */
export const generateBrandLogoCandidate: (
  id: string,
  request: string,
  baseCandidateId?: string | null,
) => Brand | null = notBuilt
