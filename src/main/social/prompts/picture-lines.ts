/*
 * Puts pictures and layouts into short phrases for prompts. Each description is a list of
 * candidate parts in which a missing fact leaves a falsy value, and these are filtered out before
 * joining. A picture's slot number is its position in the pool, so the order of the pool must be
 * kept.
 */
import { CUTOUT_FILE_PREFIX } from '#shared/media/cutout-recipe.ts'
import { socialImageLayers, socialTextLayers } from '#shared/social/social-pictures.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import type { SocialPoolEntry } from '../writing/pool-entries.ts'

/** One picture of a post, in one indented line. */
export function describePoolEntry(entry: SocialPoolEntry, slot: number): string {
  const { fileName, title, width, height, pending, transparent } = entry
  // A missing or zero width or height drops the aspect, which also avoids dividing by zero; 1600
  // by 1200 gives "aspect 1.33 (1600x1200)". A finished cutout is recognised by its file name,
  // while "transparent" matters only as long as the picture is pending.
  const parts = [
    `slot ${slot}`,
    title && `"${title}"`,
    fileName.startsWith(CUTOUT_FILE_PREFIX) &&
      'TRANSPARENT CUTOUT — keep its silhouette; no further background removal',
    width && height && `aspect ${(width / height).toFixed(2)} (${width}x${height})`,
    pending && 'BEING DRAWN RIGHT NOW — not attached, because it does not exist yet',
    pending &&
      transparent &&
      'WILL ARRIVE AS A TRANSPARENT CUTOUT: its background is really removed before it fills the slot, so give it "fit": "contain", no tint and no crop of its silhouette',
  ]
  return `  ${parts.filter(Boolean).join(' — ')}`
}

export function describePool(pool: readonly SocialPoolEntry[]): string {
  return pool.map(describePoolEntry).join('\n')
}

/** How a layout is built, in one line. */
export function describeTemplateStructure(template: SocialTemplate): string {
  const texts = socialTextLayers(template)
  const forms = template.layers.filter(({ type }) => type === 'shape').length
  // The 0 keeps a post without text from yielding -Infinity; the size is then left out.
  const largest = Math.max(0, ...texts.map(({ size }) => size))
  return [
    counted(socialImageLayers(template).length, 'picture'),
    `${counted(texts.length, 'run')} of copy`,
    forms > 0 && counted(forms, 'form'),
    texts.some(({ fill }) => fill) && 'a filled pill',
    template.layers.some(({ type }) => type === 'logo') && 'a logo layer',
    `ground "${template.background}"`,
    largest > 0 && `largest type ${largest.toFixed(3)}`,
  ]
    .filter(Boolean)
    .join(', ')
}

function counted(count: number, noun: string): string {
  // Appends a plain "s", also for zero, so the noun must form its plural that way.
  return `${count} ${noun}${count === 1 ? '' : 's'}`
}
