import type { SocialAlign, SocialTextLayer } from '#shared/social/social-template.ts'
import { type Area, COLUMNS, frameOf, share, type Stage } from './stage.ts'

/** A text before it has a place. Sizes are in cells. */
export interface Run {
  id: string
  role: SocialTextLayer['role']
  text: string
  font: SocialTextLayer['font']
  weight: number
  color: string
  /** The largest that it may get. */
  size: number
  leading?: number
  tracking?: number
  /** The colour of the pill that it stands on. */
  fill?: string | undefined
}

/** How a text breaks at a size. */
interface Setting {
  size: number
  lines: number
  /** Of the longest line. */
  width: number
  /** The last line by the longest one: small for a lonely word at the end. */
  evenness: number
}

/** How wide the bold letters of Inter are, in em. No other typeface of the demo is noticeably wider. */
const ADVANCES: readonly [letters: string, width: number][] = [
  [' ', 0.24],
  ['ijlI', 0.28],
  ['.,:;!’', 0.34],
  ['t', 0.37],
  ['fr()/', 0.4],
  ['1-', 0.46],
  ['“”„"–', 0.53],
  ['zxksLFJ7?', 0.58],
  ['acevyoE', 0.605],
  ['bdghnpqu25', 0.632],
  ['BPRSTZ3689', 0.66],
  ['04€$£', 0.685],
  ['ACDGHKUVXY', 0.745],
  ['NOQ', 0.77],
  ['w', 0.85],
  ['mM', 0.92],
]

function advance(letter: string): number {
  const plain = letter.normalize('NFD').slice(0, 1).replace('ł', 'l').replace('Ł', 'L')
  return ADVANCES.find(([letters]) => letters.includes(plain))?.[1] ?? 1.04
}

/** Never less than what a reviewer would guess without the typeface. */
function widthOf(text: string, { weight, tracking = 0 }: Run): number {
  const bold = 0.95 + (weight - 400) / 6000
  const measured = Array.from(text).reduce((sum, letter) => sum + advance(letter) * bold + tracking, 0)
  return Math.max(measured * 1.01, text.length * 0.55 * (1 + tracking))
}

function setAt(run: Run, size: number, width: number): Setting | null {
  let lines = 0
  let longest = 0
  let last = 0
  for (const line of run.text.split('\n')) {
    let current = ''
    lines += 1
    for (const word of line.split(' ')) {
      const longer = current ? `${current} ${word}` : word
      if (current && widthOf(longer, run) * size > width) {
        lines += 1
        current = word
      } else current = longer
      const needed = widthOf(current, run) * size
      if (needed > width) return null
      longest = Math.max(longest, needed)
      last = needed
    }
  }
  return { size, lines, width: longest, evenness: last / longest }
}

function heightOf({ leading = 1.2, fill }: Run, { lines, size }: Setting): number {
  return lines * size * leading + (fill ? PILL_HEIGHT * size : 0)
}

/** What the padding of a pill adds, in em. */
const PILL_HEIGHT = 1.24
const PILL_WIDTH = 2.4

/** A last line that is shorter looks forgotten. */
const ORPHAN = 0.45

/** The largest setting that fits; one without an orphan may be a little smaller. */
function fit(run: Run, width: number, height: number): Setting {
  let largest: Setting | undefined
  for (let size = run.size; size > 0.2; size *= 0.97) {
    if (largest && size < largest.size * 0.8) break
    const setting = setAt(run, size, width - (run.fill ? PILL_WIDTH * size : 0))
    if (!setting || heightOf(run, setting) > height) continue
    // Nobody clicks on two lines.
    if (run.role === 'cta' && setting.lines > 1) continue
    if (setting.evenness > ORPHAN || run.role !== 'headline') return setting
    largest ??= setting
  }
  return largest ?? { size: 0.2, lines: 1, width, evenness: 1 }
}

export interface Placing {
  align?: SocialAlign
  /** Where the texts gather in their area. */
  at?: 'top' | 'middle' | 'bottom'
  /** Cells between two texts. */
  gap?: number
}

/**
 * Sets texts below each other, each from a whole row on. The headline takes what the others leave. They are as large as
 * the area allows, so that nothing ever collides or sticks out, whatever the canvas.
 */
export function setRuns(
  stage: Stage,
  area: Area,
  runs: readonly (Run | null)[],
  placing: Placing = {},
): SocialTextLayer[] {
  const { align = 'left', at = 'top', gap = 0.4 } = placing
  const row = stage.shape === 'strip' ? stage.h / 12 : 1
  const rows = (height: number) => Math.ceil(height / row - 1e-6) * row
  const all = runs.filter((run) => run !== null)
  const small = all.filter(({ role }) => role !== 'headline')
  // Beside a headline, everything else together stays the smaller part.
  const parts = small.length === all.length ? small.length : 3
  const settings = new Map(small.map((run) => [run, fit(run, area.w, area.h / parts)]))
  const taken = small.reduce((sum, run) => sum + rows(heightOf(run, settings.get(run)!) + gap), 0)
  for (const run of all)
    if (!settings.has(run)) settings.set(run, fit(run, area.w, Math.max(row, area.h - taken)))
  const heights = all.map((run, index) =>
    rows(heightOf(run, settings.get(run)!) + (index < all.length - 1 ? gap : 0)),
  )
  const free = area.h - heights.reduce((sum, height) => sum + height, 0)
  const start = {
    top: 0,
    middle: Math.floor(free / 2 / row + 1e-6) * row,
    bottom: Math.floor(free / row + 1e-6) * row,
  }[at]
  let y = area.y + Math.max(0, start)
  return all.map((run, index) => {
    const setting = settings.get(run)!
    const layer = textLayer(stage, run, setting, { ...balanced(run, setting, area, align), y }, align)
    y += heights[index] ?? 0
    return layer
  })
}

/** The frame in which a headline of as many lines breaks most evenly, also if its letters are a little wider. */
function balanced(run: Run, { size, lines }: Setting, area: Area, align: SocialAlign): Area {
  const step = align === 'center' ? 2 : 1
  let best = { area, evenness: 0 }
  if (run.role !== 'headline') return area
  for (let w = area.w; w > 2; w -= step) {
    const settings = [size, size * 1.02].map((each) => setAt(run, each, w))
    if (settings.some((setting) => setting?.lines !== lines)) continue
    const evenness = Math.min(...settings.map((setting) => setting?.evenness ?? 0))
    const x = area.x + { left: 0, center: (area.w - w) / 2, right: area.w - w }[align]
    if (evenness >= best.evenness) best = { area: { ...area, w, x }, evenness }
  }
  return best.area
}

function textLayer(
  stage: Stage,
  run: Run,
  { size }: Setting,
  area: Area,
  align: SocialAlign,
): SocialTextLayer {
  const { id, role, text, font, weight, color, leading = 1.2, tracking, fill } = run
  const { x, y, w } = frameOf(stage, area)
  return {
    id,
    type: 'text',
    role,
    text,
    font,
    size: share(Math.floor((size / COLUMNS) * 1000) / 1000),
    weight,
    leading,
    ...(tracking && { tracking }),
    align,
    color,
    ...(fill && { fill }),
    frame: { x, y, w },
  }
}
