/*
 * Checks a layout by estimated boxes and contrast, and reports issues that each point to a layer.
 * `lintSocialTemplate` works out the canvas once, leaves out hidden layers and blank texts, and
 * joins the results of checks that do not depend on one another. `describeSocialLint` then turns
 * the issues into lines for a reader. Positions and sizes are shares of the canvas, so pixel
 * limits need its width, and the box estimates need its ratio.
 */
import { estimateSocialTextBox, socialBoxArea, socialBoxOverlap, socialPaintedBox } from './social-boxes.ts'
import { socialCanvasOf } from './social-canvas.ts'
import type { SocialPalette } from './social-colors.ts'
import { socialLayerContrast } from './social-contrast.ts'
import { isSocialDisplayFormat, socialFormat } from './social-formats.ts'
import type { SocialLayer, SocialTemplate, SocialTextLayer } from './social-template.ts'

export interface SocialLintIssue {
  level: 'error' | 'warn' | 'note'
  /** The layer that it is about. */
  layerId: string
  /**
   * Names the layer by itself, because `describeSocialLint` prints the message without `layerId`.
   */
  message: string
}

/** In pixels, on a banner that is shown at its own size. */
export const DISPLAY_TEXT_MIN_PX = 11
export const DISPLAY_PICTURE_MIN_PX = 200
/** A share of the canvas width. */
const FEED_TEXT_WARN = 0.025
/** How much of the smaller text, or of the mark, may be covered. */
const TEXT_COLLISION_SHARE = 0.1
const LOGO_COLLISION_SHARE = 0.05
/** How far an estimated text may reach over the edge of the canvas. */
const EDGE_TOLERANCE = 0.02
/** A layer that covers more of the canvas is a ground: marks may lie on it. */
const GROUND_AREA = 0.5
/** Shares that are equal but for rounding. */
const SLACK = 1e-9

/** What can be said against a layout without drawing it. */
export function lintSocialTemplate(template: SocialTemplate, colors: SocialPalette): SocialLintIssue[] {
  const canvas = canvasOf(template)
  // Hidden layers go first, so they are neither reported nor counted as covering something. The
  // contrast check still gets the whole template.
  const layers = template.layers.filter(({ hidden }) => !hidden)
  const texts = layers.filter((layer) => layer.type === 'text').filter(({ text }) => text.trim())
  return [
    ...texts.flatMap((text) => [
      ...contrastIssues(template, text, colors),
      ...sizeIssues(text, canvas),
      ...edgeIssues(text, canvas),
    ]),
    ...collisionIssues(texts, canvas),
    ...logoIssues(layers, canvas),
    ...pictureIssues(layers, canvas),
  ]
}

/**
 * The place in this list is the sort key, so the order matters. Sorting is stable: within a level,
 * issues stay in the order of the checks.
 */
const LEVELS = ['error', 'warn', 'note']

/** The worst first. */
export function describeSocialLint(issues: readonly SocialLintIssue[]): string[] {
  if (issues.length === 0) return ['No geometry or contrast problems found. Judge the design on the render.']
  return issues
    .toSorted((a, b) => LEVELS.indexOf(a.level) - LEVELS.indexOf(b.level))
    .map(({ level, message }) => `${level.toUpperCase()}: ${message}`)
}

interface Canvas {
  ratio: number
  /** In pixels. */
  w: number
  h: number
  isDisplay: boolean
}

/**
 * Without a format, the canvas is taken as 1080 pixels wide: a ratio of 1.25 gives 1080 by 1350.
 * Such a canvas never counts as a display banner.
 */
function canvasOf(template: SocialTemplate): Canvas {
  const { ratio } = socialCanvasOf(template)
  const { format } = template
  const size = format ? socialFormat(format).px : { w: 1080, h: Math.round(1080 * ratio) }
  return { ratio, ...size, isDisplay: format !== undefined && isSocialDisplayFormat(format) }
}

function contrastIssues(
  template: SocialTemplate,
  text: SocialTextLayer,
  colors: SocialPalette,
): SocialLintIssue[] {
  const { level, ratio, behind, required } = socialLayerContrast(template, text, colors)
  if (level === 'ok') return []
  // Nothing can be measured here, so it is a note and not an error.
  if (level === 'unknown') {
    return [issue('note', text, 'sits on an untinted picture: check its legibility on the render.')]
  }
  // The contrast result may lack a ratio or a backdrop, hence the substitutes. A ratio of 2.34
  // reads as `2.3:1`.
  const measured = `${ratio?.toFixed(1) ?? '?'}:1 against ${behind ?? 'its backdrop'}`
  return [
    issue(
      'error',
      text,
      `has contrast ${measured}; it needs ${required}:1. Change the colour, tint what is behind it, or move it.`,
    ),
  ]
}

function sizeIssues(text: SocialTextLayer, { w, h, isDisplay }: Canvas): SocialLintIssue[] {
  const { size, fit } = text
  const px = size * w
  // Text that is fitted to its width is not judged by its `size`.
  if (fit === 'width') return []
  // On a banner 300 pixels wide, a size of 0.03 gives 9 px and is an error. Banners are held to
  // this pixel limit alone, the rest to the share of the width below.
  if (isDisplay && px < DISPLAY_TEXT_MIN_PX) {
    const message = `is ${px.toFixed(1)} px tall on a ${w}×${h} banner; nothing under ${DISPLAY_TEXT_MIN_PX} px reads at 1:1.`
    return [issue('error', text, message)]
  }
  if (isDisplay || size >= FEED_TEXT_WARN) return []
  const measured = `${size.toFixed(3)} of the width (${Math.round(px)} px)`
  return [
    issue(
      'warn',
      text,
      `is ${measured}; in a feed, type under about ${FEED_TEXT_WARN} is lost at thumbnail size.`,
    ),
  ]
}

function edgeIssues(text: SocialTextLayer, { ratio }: Canvas): SocialLintIssue[] {
  const { x, y, w, h } = estimateSocialTextBox(text, ratio)
  // How far the box passes the right and bottom edges; negative while it stays inside. With x at
  // 0.5 and a width of 0.6, `right` is 0.1, which is above the tolerance and is reported as 0.10.
  const [right, below] = [x + w - 1, y + h - 1]
  if (Math.max(right, below, -x, -y) <= EDGE_TOLERANCE) return []
  const [beyondRight, beyondBelow] = [right, below].map((beyond) => Math.max(0, beyond).toFixed(2))
  const measured = `${beyondBelow} of the height below, ${beyondRight} of the width right`
  return [
    issue(
      'warn',
      text,
      `reaches past the canvas edge by its estimated size (${measured}); intentional only for a cropped display word.`,
    ),
  ]
}

function collisionIssues(texts: readonly SocialTextLayer[], { ratio }: Canvas): SocialLintIssue[] {
  const boxes = texts.map((text) => ({ id: text.id, box: estimateSocialTextBox(text, ratio) }))
  // Each pair is compared once, as a text meets only those after it. The issue goes to the later
  // one, which lies higher in the stack.
  return boxes.flatMap((earlier, index) =>
    boxes.slice(index + 1).flatMap((later): SocialLintIssue[] => {
      // Measured against the smaller box, so that a short text under a large one is not played
      // down: areas of 0.02 and 0.1 that share 0.003 overlap by 15%. An empty box counts as no
      // overlap, which also avoids dividing by zero.
      const smaller = Math.min(socialBoxArea(earlier.box), socialBoxArea(later.box))
      const share = smaller > 0 ? socialBoxOverlap(earlier.box, later.box) / smaller : 0
      if (share <= TEXT_COLLISION_SHARE + SLACK) return []
      const message = `"${earlier.id}" and "${later.id}" overlap by about ${percent(share)}% of the smaller run.`
      return [{ level: 'error', layerId: later.id, message }]
    }),
  )
}

function logoIssues(layers: readonly SocialLayer[], { ratio }: Canvas): SocialLintIssue[] {
  return layers.flatMap((logo, index) => {
    // A logo without a height gets an area of 0 and is passed over below, before anything is
    // divided by it.
    const { x, y, w, h = 0 } = logo.frame
    const frame = { x, y, w, h }
    const area = socialBoxArea(frame)
    if (logo.type !== 'logo' || area <= 0) return []
    return layers.flatMap((other, otherIndex): SocialLintIssue[] => {
      // A picture over the full canvas has an area of 1 and is a ground. Text never is, however
      // large its frame.
      const isGround = other.type !== 'text' && other.frame.w * (other.frame.h ?? 0) > GROUND_AREA
      // Leaving out logos also keeps the mark from being compared with itself, since the inner
      // loop runs over all layers.
      const box = other.type === 'logo' || isGround ? null : socialPaintedBox(other, ratio)
      const share = box ? socialBoxOverlap(frame, box) / area : 0
      // What lies behind the whole mark carries it, like a plate.
      const carriesIt = other.type !== 'text' && otherIndex < index && share > 1 - SLACK
      // A shape behind the mark that covers 60% of it is reported, one that covers all of it is
      // not. In front of the mark, full cover is reported as well.
      if (share <= LOGO_COLLISION_SHARE + SLACK || carriesIt) return []
      const message = `The mark "${logo.id}" overlaps "${other.id}" by about ${percent(share)}% of its box. The mark gets clear space on every side.`
      return [{ level: 'error', layerId: logo.id, message }]
    })
  })
}

function pictureIssues(layers: readonly SocialLayer[], { w, isDisplay }: Canvas): SocialLintIssue[] {
  // The limit is in real pixels, so it is applied to banners alone: a quarter of a banner 728
  // pixels wide is 182 and gets a warning.
  if (!isDisplay) return []
  return layers
    .filter(({ type, frame }) => type === 'image' && frame.w * w < DISPLAY_PICTURE_MIN_PX)
    .map(({ id, frame }) => ({
      level: 'warn',
      layerId: id,
      message: `Picture "${id}" is ${Math.round(frame.w * w)} px wide on this banner; under ${DISPLAY_PICTURE_MIN_PX} px it is a smudge. Drop it or run it at full height.`,
    }))
}

/**
 * Puts the quoted id in front, so `message` has to go on from there with a verb.
 */
function issue(level: SocialLintIssue['level'], { id }: SocialTextLayer, message: string): SocialLintIssue {
  return { level, layerId: id, message: `"${id}" ${message}` }
}

function percent(share: number): number {
  return Math.round(share * 100)
}
