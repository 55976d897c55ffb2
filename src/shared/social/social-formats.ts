import { greatestDivisor } from '../numbers.ts'

/** A canvas that posts are laid out for. */
export interface SocialFormat {
  id: string
  group: 'social' | 'display'
  /** Shown, and written into prompts. */
  ratioLabel: string
  platforms: readonly string[]
  /** The ratio in its smallest whole numbers. */
  w: number
  h: number
  /** In pixels. */
  px: { w: number; h: number }
}

/** The format of a layout that names none. */
export const DEFAULT_SOCIAL_FORMAT = 'portrait'

export const SOCIAL_FORMATS: readonly SocialFormat[] = [
  format('portrait', 'social', 1080, 1350, ['Instagram', 'Facebook', 'LinkedIn', 'Threads']),
  format('vertical', 'social', 1080, 1920, ['Instagram Stories', 'Reels', 'TikTok', 'YouTube Shorts']),
  format('square', 'social', 1080, 1080, ['Instagram', 'Facebook', 'LinkedIn', 'X', 'Meta Ads']),
  {
    ...format('landscape', 'social', 1200, 628, ['Facebook', 'LinkedIn', 'X', 'Google Display']),
    // What the platforms call it.
    ratioLabel: '1.91:1',
  },
  format('widescreen', 'social', 1920, 1080, ['YouTube', 'X', 'LinkedIn']),
  format('pin', 'social', 1000, 1500, ['Pinterest']),
  format('ad-300x250', 'display', 300, 250, ['Google Ads', 'Display']),
  format('ad-336x280', 'display', 336, 280, ['Google Ads', 'Display']),
  format('ad-728x90', 'display', 728, 90, ['Google Ads', 'Display']),
  format('ad-300x600', 'display', 300, 600, ['Google Ads', 'Display']),
  format('ad-160x600', 'display', 160, 600, ['Google Ads', 'Display']),
  format('ad-320x50', 'display', 320, 50, ['Google Ads', 'Display']),
]

export function isSocialFormatId(id: unknown): id is string {
  return SOCIAL_FORMATS.some((known) => known.id === id)
}

/** Small whole numbers, or else the quotient: "4:5", "8.09:1". */
export function socialRatioLabel(width: number, height: number): string {
  const { w, h } = reducedRatio(width, height)
  if (w <= 32 && h <= 32) return `${w}:${h}`
  const quotient = Number((Math.max(width, height) / Math.min(width, height)).toFixed(2))
  return width >= height ? `${quotient}:1` : `1:${quotient}`
}

function format(
  id: string,
  group: SocialFormat['group'],
  width: number,
  height: number,
  platforms: readonly string[],
): SocialFormat {
  const ratioLabel = socialRatioLabel(width, height)
  return { id, group, ratioLabel, platforms, ...reducedRatio(width, height), px: { w: width, h: height } }
}

function reducedRatio(width: number, height: number): { w: number; h: number } {
  const divisor = greatestDivisor(width, height)
  return { w: width / divisor, h: height / divisor }
}
