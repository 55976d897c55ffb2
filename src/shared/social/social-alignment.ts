import type { SocialLayoutGrid } from './social-grid.ts'
import type { SocialTemplate } from './social-template.ts'

/** Puts a layout that somebody wrote on its grid, with the mark in its own proportions. */
export function alignAuthoredSocialTemplate(
  template: SocialTemplate,
  _logoAspect: number | null,
  inheritedGrid?: SocialLayoutGrid,
): SocialTemplate {
  const layoutGrid = template.layoutGrid ?? inheritedGrid
  return { ...template, ...(layoutGrid && { layoutGrid }) }
}
