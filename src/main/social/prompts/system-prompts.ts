import type { SocialLayoutGrid } from '#shared/social/social-grid.ts'
import { socialArtDirection } from './art-direction.ts'
import { socialTemplateContract } from './layer-contract.ts'

/** For the writer of a new post. */
export function socialSystemPrompt(format: string): string {
  return ['You are an art director.', socialArtDirection(format), socialTemplateContract(format)].join('\n\n')
}

/** For whoever changes a post. */
export function socialRefineSystemPrompt(format: string, layoutGrid?: SocialLayoutGrid): string {
  return ['You are the art director of this post.', socialTemplateContract(format, layoutGrid)].join('\n\n')
}

export interface SocialAdaptation {
  /** The format that was approved. */
  primary: string
  /** The finished format that is nearest to the new one; may be the same. */
  source: string
  target: string
  /** The user changed the source by hand. */
  isCorrected: boolean
  layoutGrid?: SocialLayoutGrid | undefined
}

/** For whoever lays an approved post out for another canvas. */
export function adaptSystemPrompt({ target, layoutGrid }: SocialAdaptation): string {
  return [
    'You are an art director whose post was approved.',
    socialTemplateContract(target, layoutGrid),
  ].join('\n\n')
}
