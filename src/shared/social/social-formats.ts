import { nearestAspectRatio } from '#shared/generation/aspect-ratios.ts'
import { greatestDivisor } from '../numbers.ts'

/** A canvas that posts are laid out for. */
export interface SocialFormat {
  id: string
  group: 'social' | 'display' | 'custom'
  /** Shown, and written into prompts. */
  ratioLabel: string
  /** Empty for the user's own formats. */
  platforms: readonly string[]
  /** The ratio in its smallest whole numbers. */
  w: number
  h: number
  /** In pixels. */
  px: { w: number; h: number }
  /** Of the user's own formats. */
  name?: string
}

/** The format of a layout that names none. */
export const DEFAULT_SOCIAL_FORMAT = 'portrait'
/** Until the user chooses. */
export const DEFAULT_ENABLED_SOCIAL_FORMATS: readonly string[] = [
  'portrait',
  'vertical',
  'square',
  'landscape',
]

const PORTRAIT = format('portrait', 'social', 1080, 1350, ['Instagram', 'Facebook', 'LinkedIn', 'Threads'])

export const SOCIAL_FORMATS: readonly SocialFormat[] = [
  PORTRAIT,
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

/** A format that the user has made. */
export interface SocialCustomFormat {
  id: string
  name: string
  /** In pixels. */
  width: number
  height: number
  /** It can't be chosen any more, but posts that use it keep their canvas. */
  deleted: boolean
}

export const SOCIAL_CUSTOM_FORMAT_LIMITS = {
  /** Pixels per side. */
  min: 50,
  max: 4000,
  /** The longer side by the shorter. */
  maxRatio: 10,
  nameMax: 40,
} as const

/** Which formats new posts can have, and all that the user ever made. */
export interface SocialFormatConfig {
  enabled: string[]
  custom: SocialCustomFormat[]
}

let customFormats: readonly (SocialFormat & { deleted: boolean })[] = []

/**
 * Each process calls it as soon as it knows the user's formats, and whenever they change. A layout that is read
 * before would lose its format.
 */
export function registerCustomSocialFormats(formats: readonly SocialCustomFormat[]): void {
  customFormats = formats.map((custom) => ({ ...customSocialFormat(custom), deleted: custom.deleted }))
}

/** What was registered, for another process that is to read the same layouts. */
export function registeredCustomSocialFormats(): SocialCustomFormat[] {
  return customFormats.map(({ id, name = '', px, deleted }) => ({
    id,
    name,
    width: px.w,
    height: px.h,
    deleted,
  }))
}

export function customSocialFormat({ id, name, width, height }: SocialCustomFormat): SocialFormat {
  return { ...format(id, 'custom', width, height, []), name }
}

/** Those that a new post can have. */
export function activeSocialFormats(): SocialFormat[] {
  const own = customFormats.filter(({ deleted }) => !deleted)
  return [...SOCIAL_FORMATS, ...own.map(({ deleted: _deleted, ...active }) => active)]
}

/** Whether layouts may have this format, though it may be deleted by now. */
export function isSocialFormatId(id: unknown): id is string {
  return isBuiltInSocialFormat(id) || customFormats.some((known) => known.id === id)
}

export function isBuiltInSocialFormat(id: unknown): id is string {
  return SOCIAL_FORMATS.some((known) => known.id === id)
}

export function isActiveSocialFormatId(id: unknown): id is string {
  return isBuiltInSocialFormat(id) || customFormats.some((known) => known.id === id && !known.deleted)
}

/** Portrait for an id that nobody knows. */
export function socialFormat(id: string): SocialFormat {
  return [...SOCIAL_FORMATS, ...customFormats].find((known) => known.id === id) ?? PORTRAIT
}

/** Where a post of this format appears, as prompts say it. */
export function socialFormatPlacement({ platforms, name, ratioLabel }: SocialFormat): string {
  return platforms.join(', ') || name || ratioLabel
}

/** An own format with a shorter side below this many pixels is laid out like a banner. */
const BANNER_MAX_SIDE = 400

export function isSocialDisplayFormat(id: string): boolean {
  const { group, px } = socialFormat(id)
  return group === 'display' || (group === 'custom' && Math.min(px.w, px.h) < BANNER_MAX_SIDE)
}

/** What a picture that fills a whole post may be asked for. */
const BLEED_ASPECTS = ['1:1', '4:5', '5:4', '3:4', '4:3', '2:3', '3:2', '9:16', '16:9', '21:9', '9:21']

/** The picture aspect that is closest to the format. */
export function socialBleedAspect({ w, h }: Pick<SocialFormat, 'w' | 'h'>): string {
  return nearestAspectRatio(`${w}:${h}`, BLEED_ASPECTS) ?? '1:1'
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
