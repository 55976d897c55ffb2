import type { ChatAttachment } from '#main/core/chat-completion.ts'
import type { IllustrationSystem } from '#shared/brand-fields.ts'
import type { BoardPlan } from '#shared/brand-plan.ts'
import type { CreativePlatform } from '#shared/brand-text.ts'
import type { Brand } from '#shared/brands.ts'
import type { BrandMedium } from './brand-medium.ts'
import { notBuilt } from './not-built.ts'

export interface PlatformOrder {
  brand: Brand
  plan: BoardPlan
  /** The brief as the models read it. */
  brandData: string
  styleLayer: string
  medium: BrandMedium
  attachments: ChatAttachment[]
  /** The brand's stored platform is good enough. */
  reuse: boolean
}

export interface BoardDirection {
  creativePlatform: CreativePlatform
  illustrationSystem: IllustrationSystem | null
}

export const writeCreativePlatform: (order: PlatformOrder) => Promise<BoardDirection> = notBuilt
