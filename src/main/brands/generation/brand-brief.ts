import type { ChatAttachment } from '#main/core/chat-completion.ts'
import type { BrandColor } from '#shared/brand-colors.ts'
import type { Brand } from '#shared/brands.ts'
import { notBuilt } from './not-built.ts'

export const buildUserPrompt: (
  brand: Brand,
  lockedColors: readonly BrandColor[] | null,
  includeEstablishedIdentity?: boolean,
) => string = notBuilt

export const withPresentReferences: (brand: Brand) => Promise<Brand> = notBuilt
export const inspirationAttachments: (brand: Brand) => ChatAttachment[] = notBuilt
