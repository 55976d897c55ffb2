import type { SocialLayoutGrid } from './social-grid.ts'

/** Roles of the palette, and the colours that its texts and grounds are drawn in. */
export const SOCIAL_COLOR_TOKENS = ['dominant', 'secondary', 'accent', 'supporting', 'paper', 'ink'] as const

/** A token or "#rrggbb", with "/NN" behind it when it is not fully opaque: "accent/40". */
export type SocialColor = string

export const SOCIAL_BLENDS = ['multiply', 'screen', 'overlay', 'lighten', 'darken', 'soft-light'] as const
export const SOCIAL_SHAPES = [
  'rect',
  'ellipse',
  'pill',
  'arch',
  'triangle',
  'diamond',
  'chevron',
  'cross',
  'star',
  'burst',
  'blob',
  'wave',
] as const
export const SOCIAL_PATTERNS = ['stripes', 'dots', 'grid', 'checker', 'waves', 'zigzag', 'scallop'] as const

/** The canvas of a layout without a format. */
export const SOCIAL_CANVAS = { w: 4, h: 5 } as const
/** Shapes, patterns and gradients are drawn in units of which the canvas width has this many. */
export const SOCIAL_UNITS = 1000
/** In pixels, of a layout without a format. */
export const SOCIAL_EXPORT_WIDTH = 2048
export const SOCIAL_RENDER_MAX_WIDTH = 4096
/** In pixels, of the renders that models are shown. */
export const SOCIAL_REFERENCE_LONG_EDGE = 1280

export const SOCIAL_LAYERS_MAX = 25
/** Picture slots of a post. */
export const SOCIAL_POOL_MAX = 10
export const SOCIAL_BRIEF_MAX = 6000
/** As shares of the canvas width. */
export const SOCIAL_TEXT_SIZE_MIN = 0.012
export const SOCIAL_TEXT_SIZE_MAX = 1.5

/** What a post is for; the hints are handed to models. */
export const SOCIAL_POST_TYPES = [
  { value: 'announcement', hint: 'news or a launch: one idea, said once, nothing explaining it' },
  { value: 'product', hint: 'one product: what it is and why it is worth having' },
  { value: 'offer', hint: 'a promotion: the offer itself is the loudest thing on the post' },
  { value: 'quote', hint: 'a line the brand stands behind, set as type — no product, no CTA' },
  { value: 'gallery', hint: 'a set of pictures where the arrangement IS the design; little copy' },
  { value: 'event', hint: 'a date and a place a reader has to remember afterwards' },
  { value: 'tip', hint: 'something genuinely useful — one clear point, said in a line' },
  { value: 'testimonial', hint: "a customer's own words, attributed, set as the subject" },
  { value: 'hiring', hint: 'an open role, said plainly, with the brand doing the charming' },
  { value: 'story', hint: 'behind the scenes: process, hands, materials, the people' },
] as const

export type SocialPostType = (typeof SOCIAL_POST_TYPES)[number]['value']

export function socialPostTypeHint(value: string | null | undefined): string | null {
  return SOCIAL_POST_TYPES.find((type) => type.value === value)?.hint ?? null
}

/** Task key of every paid call that writes or changes a layout. */
export const SOCIAL_TEMPLATE_TASK_KEY = 'social-template'

/** One layout of a post: a ground and a stack of layers, all measured in shares of the canvas. */
export interface SocialTemplate {
  id: string
  layoutGrid?: SocialLayoutGrid
  name: string
  /** One line on the style. */
  vibe: string
  background: SocialColor
  /** Drawn over the solid ground. */
  backgroundGradient?: SocialGradient
  grain?: number
  vignette?: { color: SocialColor; strength: number }
  /** The first is furthest back. */
  layers: SocialLayer[]
  /** Media files by picture slot. */
  pool?: string[]
  /** Slots that still wait for a picture. */
  pendingSlots?: number[]
  pendingError?: string
  /** What the user asked for. */
  brief?: string
  postType?: SocialPostType
  /** The model that wrote the layout. */
  modelId?: string
  /** Absent for portrait. */
  format?: string
}

/** x and w are shares of the canvas width, y and h of its height. Without a height the content decides. */
export interface SocialFrame {
  x: number
  y: number
  w: number
  h?: number
}

export interface SocialPoint {
  x: number
  y: number
}

export interface SocialShadow {
  color: SocialColor
  blur: number
  x?: number
  y?: number
}

/** A mask that melts the layer's edge into what lies behind: opaque up to `start`, transparent at `end`. */
export interface SocialFade {
  type: 'radial' | 'linear'
  /** Linear only. */
  angle?: number
  start: number
  end: number
}

export interface SocialGradientStop {
  color: SocialColor
  offset: number
}

/** An angle of 0 points up, 90 to the right. */
export type SocialGradient =
  | { type: 'linear'; angle: number; stops: SocialGradientStop[] }
  | { type: 'radial'; center: SocialPoint; stops: SocialGradientStop[] }

/** What has a natural value may be missing: opacity and zoom are then 1, angles and radii 0. */
interface SocialLayerBase {
  /** Unique within the template. */
  id: string
  hidden?: true
  frame: SocialFrame
  opacity?: number
  /** Degrees clockwise about the frame's centre. */
  rotate?: number
  shadow?: SocialShadow
  blend?: (typeof SOCIAL_BLENDS)[number]
  blur?: number
  fade?: SocialFade
}

/** How far the round top of an arch reaches down its sides, as a share of the height. */
export const PICTURE_ARCH_RISE = 0.32

export interface SocialImageLayer extends SocialLayerBase {
  type: 'image'
  slot: number
  /** Pinned by a person; it goes before the slot's picture. */
  fileName?: string
  /** The point of the picture that stays in view. */
  focus?: SocialPoint
  zoom?: number
  fit: 'cover' | 'contain'
  /** The picture may reach beyond its frame. */
  clip?: false
  shape?: 'rect' | 'circle' | 'arch'
  /** A share of the layer's shorter side, like every corner radius. */
  radius?: number
  tint?: { color: SocialColor; opacity: number }
}

export interface SocialLogoLayer extends SocialLayerBase {
  type: 'logo'
  color: SocialColor
  /** `original`, `negative`, `mono` or the SVG file of a coloured version; absent for one colour. */
  variant?: string
  align: SocialAlign
}

export interface SocialShapeLayer extends SocialLayerBase {
  type: 'shape'
  shape: (typeof SOCIAL_SHAPES)[number]
  fill: SocialColor
  gradient?: SocialGradient
  /** Outline only. */
  filled?: false
  stroke?: { color: SocialColor; width: number; dash?: 'dashed' | 'dotted' }
  radius: number
}

export interface SocialPatternLayer extends SocialLayerBase {
  type: 'pattern'
  pattern: (typeof SOCIAL_PATTERNS)[number]
  color: SocialColor
  /** Absent lets the layer below show. */
  background?: SocialColor
  scale: number
  angle: number
  radius: number
}

export interface SocialTextLayer extends SocialLayerBase {
  type: 'text'
  role: 'headline' | 'kicker' | 'body' | 'cta'
  text: string
  font: 'display' | 'body'
  /** A share of the canvas width. */
  size: number
  weight?: number
  /** Letter spacing in em. */
  tracking?: number
  leading: number
  align?: SocialAlign
  italic?: boolean
  color: SocialColor
  /** The pill behind the text. */
  fill?: SocialColor
  stroke?: { color: SocialColor; width: number }
  /** One line as wide as the frame, whatever its size. */
  fit?: 'width'
}

export type SocialAlign = 'left' | 'center' | 'right'

export type SocialLayer =
  | SocialImageLayer
  | SocialLogoLayer
  | SocialShapeLayer
  | SocialPatternLayer
  | SocialTextLayer
