/*
 * Turns a brand into the one set of labels, colours, faces and logos that the pages of its book
 * are drawn with, and shares it through Vue's inject. `brandbookTheme` settles the paper first,
 * then measures the accent, the ground and, in the dark look, the ink and its muted tone against
 * it. `pageGroundStyle` redoes the colours as CSS variables for a page or card on another ground.
 * Colours travel as hex strings throughout.
 */
import { type CSSProperties, type ComputedRef, inject, type InjectionKey } from 'vue'
import { darkestBrandColor } from '#interface/brands/brand-display-colors.ts'
import { fontStack, isSingleFamilySet } from '#interface/brands/brand-font-sets.ts'
import type { LogoSilhouette } from '#interface/brands/logo-mark/logo-mark.ts'
import { brandInk, brandPaper, type BrandColor, coreBrandColors } from '#shared/brands/brand-colors.ts'
import { type FontFace, selectedFontSet, setBody, setHeading } from '#shared/brands/brand-fonts.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { blendHex, contrastRatio } from '#shared/colors.ts'
import {
  type BrandbookLabels,
  brandbookLabels,
  type BrandbookLocale,
  brandbookLocale,
} from './brandbook-labels.ts'

/** For text of normal size. */
export const READABLE_CONTRAST = 4.5
const ACCENT_MIN_CONTRAST = 3
const GROUND_MIN_CONTRAST = 1.6
const INK = '#111111'

/** All that the pages of one book take from their brand. */
export interface BrandbookTheme {
  brandName: string
  locale: BrandbookLocale
  labels: BrandbookLabels
  year: number
  paper: string
  ink: string
  /** The ink, fainter: eight digits. */
  muted: string
  hairline: string
  accent: string
  /** For pages and cards set on a colour of the brand. */
  brandGround: string
  colors: readonly BrandColor[]
  heading: BrandbookFace
  body: BrandbookFace
  /**
   * Also true when the brand has no selected font set, since both faces then fall back to the same
   * family.
   */
  singleFace: boolean
  logo: LogoSilhouette | null
  logoVersions: LogoVersions
}

export interface BrandbookFace {
  family: string
  stack: string
}

/** The logo for other grounds, where the brand has it. */
export interface LogoVersions {
  negative: LogoSilhouette | null
  mono: string | null
  colored: { src: string; name: string | null }[]
}

/**
 * One shared object serves as the default for every theme, so nothing may be pushed into its
 * `colored` array.
 */
export const NO_LOGO_VERSIONS: Readonly<LogoVersions> = { negative: null, mono: null, colored: [] }

export const BRANDBOOK_THEME_KEY: InjectionKey<ComputedRef<BrandbookTheme>> = Symbol('brandbook theme')

export function injectBrandbookTheme(): ComputedRef<BrandbookTheme> {
  const theme = inject(BRANDBOOK_THEME_KEY, null)
  if (!theme) throw new Error('Brandbook pages need a theme.')
  return theme
}

export function brandbookTheme(
  brand: Brand,
  logo: LogoSilhouette | null,
  dark = false,
  logoVersions: LogoVersions = NO_LOGO_VERSIONS,
): BrandbookTheme {
  const colors = brand.colors ?? []
  const paper = dark ? darkestBrandColor(colors) : brandPaper(colors)
  const ink = dark ? readableInk(paper, colors) : brandInk('dark', colors)
  // The accent role wins over the secondary one, whatever their order in the palette. With
  // neither, the ink takes its place below.
  const accent = ['accent', 'secondary']
    .map((role) => colors.find((color) => color.role === role)?.hex)
    .find((hex) => hex !== undefined)
  const set = selectedFontSet(brand.fonts)
  const locale = brandbookLocale(brand.language)
  // The dark look starts the muted ink at 0.66 and raises it until it can be read; the light look
  // takes a fixed 0.58. The ground is the first core colour that stands out enough from the paper,
  // not the strongest one.
  return {
    brandName: brand.name,
    locale,
    labels: brandbookLabels(locale),
    year: new Date().getFullYear(),
    paper,
    ink,
    muted: withAlpha(ink, dark ? mutedAlpha(ink, paper, 0.66) : 0.58),
    hairline: withAlpha(ink, dark ? 0.22 : 0.16),
    accent: accent && contrastRatio(accent, paper) >= ACCENT_MIN_CONTRAST ? accent : ink,
    brandGround:
      coreBrandColors(colors).find(({ hex }) => contrastRatio(hex, paper) >= GROUND_MIN_CONTRAST)?.hex ?? ink,
    colors,
    heading: bookFace(set && setHeading(set)),
    body: bookFace(set && setBody(set)),
    singleFace: !set || isSingleFamilySet(set),
    logo,
    logoVersions,
  }
}

function bookFace(face: FontFace | null): BrandbookFace {
  return { family: face?.family ?? 'Onest', stack: fontStack(face?.family, face?.category) }
}

/** The palette's best colour for text on the ground, or a plain one when none can be read there. */
export function readableInk(ground: string, colors: readonly { hex: string }[]): string {
  let best = { hex: '', contrast: 0 }
  for (const { hex } of colors) {
    const contrast = contrastRatio(hex, ground)
    // The comparison is strict, so of two colours with equal contrast the earlier one in the
    // palette stays.
    if (contrast >= READABLE_CONTRAST && contrast > best.contrast) best = { hex, contrast }
  }
  if (best.hex) return best.hex
  // Takes the better of the two without asking for 4.5, as a mid-tone ground may leave both below
  // it.
  return contrastRatio('#ffffff', ground) >= contrastRatio(INK, ground) ? '#ffffff' : INK
}

/** Recolours everything in a page or card that lies on `ground`. */
export function pageGroundStyle(
  ground: string,
  { colors, accent }: Pick<BrandbookTheme, 'colors' | 'accent'>,
): CSSProperties {
  // Chosen anew from the palette, because the theme's ink was only matched to the theme's paper.
  // The accent is measured again below for the same reason.
  const ink = readableInk(ground, colors)
  return {
    background: ground,
    '--bb-paper': ground,
    '--bb-ink': ink,
    '--bb-muted': withAlpha(ink, 0.68),
    '--bb-hair': withAlpha(ink, 0.24),
    '--bb-accent': contrastRatio(accent, ground) >= ACCENT_MIN_CONTRAST ? accent : ink,
  }
}

/**
 * Needs a six-digit hex; an alpha that is already there is cut off and replaced. Values outside 0
 * to 1 are clamped. For example, "#111111" at 0.58 gives 147.9, rounded to 148, so "#11111194".
 */
export function withAlpha(hex: string, alpha: number): string {
  const byte = Math.round(Math.min(1, Math.max(0, alpha)) * 255)
  return `${hex.slice(0, 7)}${byte.toString(16).padStart(2, '0')}`
}

/** `top` laid over `under` at the given weight. */
export function mixHex(top: string, under: string, weight: number): string {
  return blendHex(top, weight, under)
}

/** The faintest the ink may get and still be read on the paper. */
export function mutedAlpha(ink: string, paper: string, start: number): number {
  // Counts in whole hundredths, so that the steps gather no rounding errors. From 0.66 it tries
  // 0.66, 0.68 and so on up to 0.98, and then settles for full ink.
  for (let hundredths = Math.round(start * 100); hundredths < 100; hundredths += 2) {
    const alpha = hundredths / 100
    if (contrastRatio(mixHex(ink, paper, alpha), paper) >= READABLE_CONTRAST) return alpha
  }
  return 1
}
