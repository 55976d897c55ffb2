import type {
  SocialAlign,
  SocialImageLayer,
  SocialLayer,
  SocialShapeLayer,
  SocialTemplate,
  SocialTextLayer,
} from '#shared/social/social-template.ts'
import type { Seeded } from '../seeded.ts'
import { factsIn } from './facts.ts'
import { type Area, frameOf, inset, type Stage } from './stage.ts'
import { type Run, setRuns } from './typesetting.ts'
import { badgeOn, groundOf, quietOn, readableOn, type Tokens } from './tokens.ts'

export interface Copy {
  headline: string
  line: string
  cta: string
  /** One to three words for a sticker or a corner. */
  label: string
  /** The number or the word that can stand alone. */
  hero: string
}

export interface Picture {
  slot: number
  /** Width by height. */
  aspect: number
  isCutout: boolean
}

/** Everything that a structure is built from. */
export interface Design {
  stage: Stage
  tokens: Tokens
  copy: Copy
  pictures: readonly Picture[]
  /** The aspect of the brand's mark. */
  mark: number | null
  name: string
  chance: Seeded
  /** That of the post which this one is made from. */
  ground?: string
}

export type Built = Pick<SocialTemplate, 'background' | 'layers'> &
  Partial<Pick<SocialTemplate, 'backgroundGradient' | 'grain' | 'vignette'>>

/** A ground that small copy can be read on. Brands don't always get the same one. */
export function groundFor({ tokens, chance }: Design, ...wanted: readonly string[]): string {
  const start = Math.floor(chance.number() * wanted.length)
  return groundOf(tokens, [...wanted.slice(start), ...wanted.slice(0, start)])
}

export function form(
  stage: Stage,
  id: string,
  shape: SocialShapeLayer['shape'],
  area: Area,
  fill: string,
  more: Partial<SocialShapeLayer> = {},
): SocialShapeLayer {
  return { id, type: 'shape', shape, fill, radius: 0, frame: frameOf(stage, area), ...more }
}

/** A large form behind everything that only just shows. */
export function quietForm(
  { stage, tokens }: Design,
  id: string,
  shape: SocialShapeLayer['shape'],
  area: Area,
  ground: string,
): SocialShapeLayer {
  const { fill, ...more } = quietOn(tokens, ground)
  return form(stage, id, shape, area, fill, more)
}

/** An object without a background stands whole on what lies behind it, with a shadow. */
export function photo(
  stage: Stage,
  { slot, isCutout }: Picture,
  area: Area,
  more: Partial<SocialImageLayer> = {},
): SocialImageLayer {
  const base = { id: `picture${slot + 1}`, type: 'image' as const, slot, frame: frameOf(stage, area) }
  if (!isCutout) return { ...base, fit: 'cover', ...more }
  return { ...base, fit: 'contain', shadow: { color: 'ink/40', blur: 0.04, y: 0.025 } }
}

export function headline({ copy, stage }: Design, color: string, size = 3.2, more: Partial<Run> = {}): Run {
  // On a wide canvas a cell is a larger part of what people see.
  const largest = stage.shape === 'wide' ? Math.min(size, 2.2) : size
  return {
    id: 'headline',
    role: 'headline',
    text: copy.headline,
    font: 'display',
    weight: 700,
    leading: 1.02,
    tracking: -0.02,
    color,
    size: largest,
    ...more,
  }
}

export function line({ copy }: Design, color: string, size = 0.84): Run | null {
  if (!copy.line) return null
  return { id: 'line', role: 'body', text: copy.line, font: 'body', weight: 400, leading: 1.3, color, size }
}

/** The same where a structure has no place for small copy: only what people have to know. */
export function facts(design: Design, color: string, size = 0.84): Run | null {
  const known = factsIn(design.copy.line)
  return known ? line({ ...design, copy: { ...design.copy, line: known } }, color, size) : null
}

export function cta({ copy, tokens }: Design, ground: string, size = 0.74): Run | null {
  if (!copy.cta) return null
  const fill = badgeOn(tokens, ground)
  const color = readableOn(tokens, fill)
  return { id: 'cta', role: 'cta', text: copy.cta, font: 'body', weight: 600, color, fill, size }
}

/** A quiet word in a corner. */
export function label({ copy }: Design, color: string): Run | null {
  if (!copy.label) return null
  const text = copy.label.toUpperCase()
  return { id: 'label', role: 'kicker', text, font: 'body', weight: 600, tracking: 0.14, color, size: 0.56 }
}

export function texts(
  { stage }: Design,
  area: Area,
  runs: readonly (Run | null)[],
  placing?: Parameters<typeof setRuns>[3],
): SocialTextLayer[] {
  return setRuns(stage, area, runs, placing)
}

/** How many cells a mark of this shape is wide, so that all of them weigh the same. */
export function markWidth(aspect: number, weight = 9): number {
  return Math.max(2, Math.min(7, Math.round(Math.sqrt(weight * aspect))))
}

/** The mark, or the name, at the lower or upper edge of an area, and what is left of this. */
export function signed(
  design: Design,
  area: Area,
  ground: string,
  { align = 'left', at = 'bottom' }: { align?: SocialAlign; at?: 'top' | 'bottom' } = {},
): { layers: SocialLayer[]; rest: Area } {
  const { stage, mark, name, tokens } = design
  const color = readableOn(tokens, ground)
  const width = mark ? markWidth(mark, stage.shape === 'wide' ? 5 : 9) : area.w
  const height = mark ? width / mark : 1
  const rows = Math.ceil(height - 1e-6)
  const shift = { left: 0, center: Math.round((area.w - width) / 2), right: area.w - width }[align]
  const place = { x: area.x + shift, y: at === 'top' ? area.y : area.y + area.h - rows, w: width, h: height }
  const rest = at === 'top' ? inset(area, 0, rows + 1, 0, 0) : inset(area, 0, 0, 0, rows + 1)
  if (mark)
    return { layers: [{ id: 'logo', type: 'logo', color, align, frame: frameOf(stage, place) }], rest }
  const run: Run = { id: 'name', role: 'kicker', text: name, font: 'display', weight: 700, color, size: 0.8 }
  return { layers: name ? setRuns(stage, { ...place, h: 1 }, [run], { align }) : [], rest }
}

/** A round sticker, pressed on at a tilt. */
export function sticker(
  design: Design,
  text: string,
  { x, y, w }: Pick<Area, 'x' | 'y' | 'w'>,
  ground: string,
  shape: SocialShapeLayer['shape'] = 'ellipse',
): SocialLayer[] {
  if (!text) return []
  const { stage, tokens } = design
  const fill = badgeOn(tokens, ground)
  const color = readableOn(tokens, fill)
  const area = { x, y, w, h: w }
  const inner = inset(area, 1)
  const run: Run = {
    id: 'sticker-text',
    role: 'kicker',
    text: text.replaceAll(' ', '\n'),
    font: 'display',
    weight: 700,
    leading: 1,
    color,
    size: w / 3.4,
  }
  const [words] = setRuns(stage, inner, [run], { align: 'center', at: 'middle' })
  return [
    form(stage, 'sticker', shape, area, fill, { rotate: -8 }),
    ...(words ? [{ ...words, rotate: -8 }] : []),
  ]
}

/** Darkness that grows towards one side, for words on a photograph. */
export function veil(stage: Stage, area: Area, angle: number, color = 'ink'): SocialShapeLayer {
  const stops = [
    { color: `${color}/0`, offset: 0 },
    { color: `${color}/70`, offset: 0.55 },
    { color: `${color}/88`, offset: 1 },
  ]
  return form(stage, 'veil', 'rect', area, color, {
    gradient: { type: 'linear', angle, stops },
    blend: 'multiply',
  })
}
