import { SOCIAL_FORMATS } from '#shared/social/social-formats.ts'
import type { SocialFrame } from '#shared/social/social-template.ts'

/** The grid of a post: so many square cells lie side by side. All measures of the designer are cells. */
export const COLUMNS = 20

export interface Area {
  x: number
  y: number
  w: number
  h: number
}

/** The canvas of a post. */
export interface Stage extends Area {
  /** Its width in pixels. */
  px: number
  /** The built-in format of this shape: these services don't know those of the user. */
  format: string
  /** Where words and marks may stand. */
  safe: Area
  shape: 'tall' | 'wide' | 'poster' | 'column' | 'strip'
}

/** The canvas that a prompt speaks of, with the zones that it keeps free. */
export function readStage(prompt: string): Stage {
  const [line = '', width, height] = /^THE (?:NEW )?CANVAS — .+?, (\d+)×(\d+) px/m.exec(prompt) ?? []
  const px = Number(width ?? 1080)
  const rows = (COLUMNS * Number(height ?? 1350)) / px
  const about = prompt.slice(prompt.indexOf(line))
  const format = nearestFormat(px, Number(height ?? 1350), about.includes('DISPLAY BANNER —'))
  const canvas = { x: 0, y: 0, w: COLUMNS, h: rows, px, format }
  const inner = { x: 1, y: 1, w: COLUMNS - 2, h: Math.floor(rows) - 2 }
  if (about.includes('DISPLAY BANNER —')) {
    if (rows <= COLUMNS / 4) return { ...canvas, shape: 'strip', safe: { x: 0.5, y: 0, w: 19, h: rows } }
    return { ...canvas, shape: rows >= COLUMNS * 2.5 ? 'column' : 'poster', safe: inner }
  }
  if (about.includes('SAFE ZONE —')) {
    const top = Math.ceil(rows * 0.13)
    return { ...canvas, shape: 'tall', safe: { ...inner, y: top, h: Math.floor(rows * 0.82) - top } }
  }
  if (about.includes('LINK CARD —')) return { ...canvas, shape: 'wide', safe: { ...inner, x: 2, w: 16 } }
  if (about.includes('WIDESCREEN —')) {
    return { ...canvas, shape: 'wide', safe: { ...inner, h: Math.floor(rows * 0.8) - 1 } }
  }
  return { ...canvas, shape: rows < COLUMNS * 0.85 ? 'wide' : 'tall', safe: inner }
}

function nearestFormat(width: number, height: number, isAd: boolean): string {
  const distance = ({ px }: (typeof SOCIAL_FORMATS)[number]) =>
    Math.abs(Math.log(px.w / px.h / (width / height)))
  const [nearest] = SOCIAL_FORMATS.filter(({ group }) => (group === 'display') === isAd).toSorted(
    (a, b) => distance(a) - distance(b) || Math.abs(a.px.w - width) - Math.abs(b.px.w - width),
  )
  return nearest?.id ?? 'portrait'
}

/** An ad that is shown at its own size. */
export function isBanner({ shape }: Stage): boolean {
  return shape === 'strip' || shape === 'column' || shape === 'poster'
}

/** In the shares that layouts are written in. */
export function frameOf({ h: rows }: Stage, { x, y, w, h }: Area): Required<SocialFrame> {
  return { x: share(x / COLUMNS), y: share(y / rows), w: share(w / COLUMNS), h: share(h / rows) }
}

export function share(value: number): number {
  return Math.round(value * 1e10) / 1e10
}

/** An area without what lies to the left of `x`, and so on. Whole cells stay whole. */
export function inset(area: Area, left: number, top = left, right = left, bottom = top): Area {
  return { x: area.x + left, y: area.y + top, w: area.w - left - right, h: area.h - top - bottom }
}

/** What both areas share. */
export function common(a: Area, b: Area): Area {
  const [x, y] = [Math.max(a.x, b.x), Math.max(a.y, b.y)]
  return { x, y, w: Math.min(a.x + a.w, b.x + b.w) - x, h: Math.min(a.y + a.h, b.y + b.h) - y }
}
