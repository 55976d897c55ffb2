import type { SocialLayoutGrid } from '#shared/social/social-grid.ts'
import { socialCanvasFor } from './art-direction.ts'

/** What a layout may hold, as its writers are told: models and assistants alike. */
export function socialTemplateContract(format?: string, _layoutGrid?: SocialLayoutGrid): string {
  return `A social post template is JSON describing a canvas of ${socialCanvasFor(format).label}.`
}
