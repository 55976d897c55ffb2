import type { CSSProperties } from 'vue'
import { socialFormat } from '#shared/social/social-formats.ts'

/** As large as its surroundings allow, which have to be a size container, and never larger than is good for the eye. */
export function stageSize(format: string): CSSProperties {
  const { w, h } = socialFormat(format)
  const ratio = w / h
  const [maxWidth, maxHeight] = ratio < 0.7 ? [760, 820] : ratio > 1.2 ? [900, 680] : [760, 680]
  return {
    aspectRatio: `${w} / ${h}`,
    width: `min(100cqw, ${100 * ratio}cqh, ${Math.min(maxWidth, maxHeight * ratio)}px)`,
  }
}
