import type { GuidedIdentity } from '../brand-status.ts'
import type { BrandColor } from '#shared/brand-colors.ts'
import type { Brand } from '#shared/brands.ts'
import { notBuilt } from './not-built.ts'

export const generateIdentityFoundation: (
  brand: Brand,
  rejectedPalettes?: readonly (readonly BrandColor[])[],
) => Promise<GuidedIdentity> = notBuilt
