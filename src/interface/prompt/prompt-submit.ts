import type { PromptBarSnapshot } from '#shared/generation/generation-records.ts'
import type { ImageResolution } from '#shared/generation/generation-rules.ts'
import type { AUTO_KEY_COLOR } from '#shared/generation/key-colors.ts'

/** One batch as the prompt box asks for it. The page around the box sends it on. */
export interface PromptSubmit {
  prompt: string
  /** The text went through an enrichment since it was last replaced. */
  enriched: boolean
  /** How many of the references the user added. */
  ownReferenceCount: number
  styleId?: string
  characterId?: string
  /** The prompt with the texts of brand and style, when there are any. */
  fullPrompt?: string
  modelId: string
  aspectRatio: string
  /** Images in this batch. */
  generations: number
  resolution?: ImageResolution
  quality?: string
  think?: true
  format: 'jpg'
  /** The user's own, then the brand's logo, then the style's sheet. */
  referenceFileNames: string[]
  brandIds: string[]
  transparentBgColor?: typeof AUTO_KEY_COLOR
  /** Only from the start page's own box. */
  promptBar?: PromptBarSnapshot
}
