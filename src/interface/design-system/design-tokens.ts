import {
  type BrandColor,
  type BrandColorRole,
  colorScale,
  type ColorScaleStep,
} from '#shared/brands/brand-colors.ts'
import { blendHex, contrastRatio } from '#shared/colors.ts'

export const PAPER = '#FFFFFF'
export const CODE_FACE = 'JetBrains Mono'
const PLAIN_INK = '#111111'
/** For text of normal size. */
const READABLE_CONTRAST = 4.5

export const LOGO_RULES = {
  /** Of the mark's height. */
  clearSpace: 0.25,
  minWidth: 120,
  symbolMinWidth: 24,
} as const

/** One colour of the palette with its scale. */
export interface ColorToken {
  /** Unlike any other: the role, and from the second colour of a role on its number too. */
  key: string
  role: BrandColorRole
  hex: string
  name: string
  stops: ColorScaleStep[]
}

export function colorTokens(colors: readonly BrandColor[]): ColorToken[] {
  const counts = new Map<BrandColorRole, number>()
  return colors.map(({ hex, name, role }) => {
    const count = (counts.get(role) ?? 0) + 1
    counts.set(role, count)
    return { key: count === 1 ? role : `${role}-${count}`, role, hex, name, stops: colorScale(hex) }
  })
}

export interface SheetShades {
  ink: string
  muted: string
  line: string
  soft: string
}

/** What the sheet itself is drawn in, on its white paper. */
export function sheetShades(colors: readonly { hex: string }[]): SheetShades {
  const ink = readableTextOn(
    PAPER,
    colors.map(({ hex }) => hex),
  )
  return {
    ink,
    muted: blendHex(ink, 0.75, PAPER),
    line: blendHex(ink, 0.2, PAPER),
    soft: blendHex(ink, 0.04, PAPER),
  }
}

/** The candidate that reads best on the ground, or black or white when none can be read there. */
export function readableTextOn(ground: string, candidates: readonly string[]): string {
  let best = { hex: '', contrast: 0 }
  for (const hex of candidates) {
    const contrast = contrastRatio(hex, ground)
    if (contrast > best.contrast) best = { hex, contrast }
  }
  if (best.contrast >= READABLE_CONTRAST) return best.hex
  return contrastRatio(PLAIN_INK, ground) >= contrastRatio('#ffffff', ground) ? PLAIN_INK : '#ffffff'
}

export type FaceRole = 'heading' | 'body'

export interface TypeToken {
  token: string
  face: FaceRole
  weight: number
  /** These in pixels. */
  size: number
  lineHeight: number
  letterSpacing: number
}

const BASE_SIZE = 16
const SCALE = 1.25

type TypeStep = [
  token: string,
  step: number,
  leading: number,
  tracking: number,
  weight: number,
  face: FaceRole,
]

const TYPE_STEPS: readonly TypeStep[] = [
  ['display', 8, 1.04, -0.04, 700, 'heading'],
  ['h1', 6, 1.08, -0.03, 700, 'heading'],
  ['h2', 5, 1.12, -0.02, 600, 'heading'],
  ['h3', 4, 1.2, -0.02, 600, 'heading'],
  ['h4', 3, 1.25, -0.01, 600, 'heading'],
  ['body-lg', 1, 1.5, 0, 400, 'body'],
  ['body', 0, 1.5, 0, 400, 'body'],
  ['caption', -1, 1.5, 0.01, 400, 'body'],
  ['kicker', -1, 1.4, 0.12, 600, 'body'],
  ['button', 0, 1.25, 0, 600, 'body'],
]

export const designTypeScale: readonly TypeToken[] = TYPE_STEPS.map(
  ([token, step, leading, tracking, weight, face]) => {
    const size = Math.round(BASE_SIZE * SCALE ** step)
    return {
      token,
      face,
      weight,
      size,
      lineHeight: Math.round(size * leading),
      letterSpacing: Math.round(size * tracking * 100) / 100,
    }
  },
)
