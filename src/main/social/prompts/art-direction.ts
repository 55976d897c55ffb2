import { socialFormat } from '#shared/social/social-formats.ts'
import { SOCIAL_CANVAS } from '#shared/social/social-template.ts'

/** How prompts speak of a canvas. The ratio is its height divided by its width. */
export function socialCanvasFor(format?: string | null): { label: string; ratio: number } {
  const { w, h } = format ? socialFormat(format) : SOCIAL_CANVAS
  return { label: format ? socialFormat(format).ratioLabel : `${w}:${h}`, ratio: h / w }
}

export const SOCIAL_SIX_DECISIONS = 'THE SEVEN DECISIONS'

export const SOCIAL_PICTURE_COVERAGE = 'PICTURE COVERAGE'

export function socialArtDirection(format?: string): string {
  return `TWO TRAPS on the ${socialCanvasFor(format).label} canvas`
}

export const SOCIAL_ART_DIRECTION = socialArtDirection()

export function socialArtDirectionForAgent(): string {
  return [SOCIAL_SIX_DECISIONS, SOCIAL_PICTURE_COVERAGE, SOCIAL_ART_DIRECTION].join('\n\n')
}
