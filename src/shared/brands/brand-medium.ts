import {
  type ImageryStyle,
  illustrationLevelForImageryStyle,
  imageryStyleForIllustrationLevel,
  normalizeIllustrationLevel,
} from './brand-archetypes.ts'
import type { PlanFacts } from './brand-plan.ts'
import type { Brand } from './brands.ts'

/** How far the brand's pictures are drawn instead of photographed. */
export interface BrandMedium {
  mode: PlanFacts['medium']
  /** From 0 to 100. */
  level: number
  /** The user's own words about the artwork, or nothing. */
  note: string
}

const MODE_OF_STYLE: Record<ImageryStyle, BrandMedium['mode']> = {
  photographic: 'photographic',
  mixed: 'hybrid',
  illustrated: 'illustration-led',
}

export function brandMedium({
  illustrationLevel,
  imageryStyle,
  imageryNote,
}: Pick<Brand, 'illustrationLevel' | 'imageryStyle' | 'imageryNote'>): BrandMedium {
  const level = normalizeIllustrationLevel(illustrationLevel, illustrationLevelForImageryStyle(imageryStyle))
  return { mode: mediumMode(level), level, note: imageryNote.trim() }
}

export function mediumMode(illustrationLevel: number): BrandMedium['mode'] {
  return MODE_OF_STYLE[imageryStyleForIllustrationLevel(illustrationLevel)]
}
