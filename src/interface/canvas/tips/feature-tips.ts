import type { ShaderEffectId } from '#shared/photo-edit/shader-effects.ts'
import { parseJsonOrNull } from '#shared/records.ts'
import bicycle from './pictures/bicycle.webp'
import radio from './pictures/radio.webp'
import scholar from './pictures/scholar.webp'
import typewriter from './pictures/typewriter.webp'

export type TipScope = 'orchestration'

/** A feature that people may not know yet. Its texts stand under its id. */
export interface FeatureTip {
  id: 'threshold' | 'glass' | 'dither' | 'led'
  /** The page that shows it. */
  scope: TipScope
  /** A picture, and the effect that comes over it. */
  media: { kind: 'shader'; effect: ShaderEffectId; src: string }
  /** What "Try it" adds to the canvas. */
  recipeId?: string
  tag?: 'noAi'
}

export const FEATURE_TIPS: readonly FeatureTip[] = [
  effectTip('threshold', typewriter),
  effectTip('glass', scholar),
  effectTip('dither', bicycle),
  effectTip('led', radio),
]

const SEEN_KEY = 'vellumtide.featureTips.seen.v1'

export function featureTipsFor(scope: TipScope): FeatureTip[] {
  return FEATURE_TIPS.filter((tip) => tip.scope === scope)
}

export function readSeenTips(): string[] {
  const stored = parseJsonOrNull(storedText())
  return Array.isArray(stored) ? stored.filter((id) => typeof id === 'string') : []
}

export function writeSeenTips(ids: readonly string[]): void {
  try {
    localStorage.setItem(SEEN_KEY, JSON.stringify(ids))
  } catch {
    // They are known until the studio closes.
  }
}

function storedText(): string {
  try {
    return localStorage.getItem(SEEN_KEY) ?? ''
  } catch {
    return ''
  }
}

function effectTip(id: FeatureTip['id'], src: string): FeatureTip {
  return {
    id,
    scope: 'orchestration',
    media: { kind: 'shader', effect: id, src },
    recipeId: `bundled-${id}`,
    tag: 'noAi',
  }
}
