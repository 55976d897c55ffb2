/*
 * Builds the text nodes of a post, either bare or standing on a pill. A layout measured by layer
 * id decides the sizes; without one they are estimated from font size, leading and letter count.
 * textHeight is needed first, to place the box, and textNode or pillNode then read the same layout
 * and textMeasures, so box and content agree. Font and paragraph settings for both come from
 * textProperties.
 */
import { splitSocialColor } from '../../social/social-colors.ts'
import type { SocialColor, SocialTextLayer } from '../../social/social-template.ts'
import { type FigmaNodeChange, figmaTextData } from '../message.ts'
import { matrix, movedAlong } from '../placement.ts'
import { figmaFontStyle } from '../text-layout.ts'
import { type Box, drawnLayer, type FigmaPost, layerName, type LayerNode } from './layer-nodes.ts'
import { solid } from './paints.ts'

/** Around the text on a pill, as shares of the font size. */
const PILL_PADDING = { x: 1.2, y: 0.62 }
/** About as wide as a letter is, where nobody has measured. */
const LETTER_WIDTH = 0.55

/** Of a text's box without a height of its own. */
export function textHeight(layer: SocialTextLayer, post: FigmaPost): number {
  const layout = post.text.get(layer.id)
  const { fontSize, height } = textMeasures(layer, post)
  // Without a layout, two lines at size 40 and leading 1.2 are 96 high; a pill adds 2 x 0.62 x 40
  // and makes it 145.6.
  return layer.fill ? (layout?.pill?.h ?? height + 2 * PILL_PADDING.y * fontSize) : (layout?.h ?? height)
}

function textMeasures(layer: SocialTextLayer, post: FigmaPost): { fontSize: number; height: number } {
  const { id, fit, size, text, leading } = layer
  // A missing, zero or endless measure falls back to the layer's own size, a share of the canvas
  // width.
  const fitted = fit === 'width' ? (post.measured.get(id)?.fontSize ?? 0) : 0
  const fontSize = fitted > 0 && Number.isFinite(fitted) ? fitted : size * post.width
  // Only written line breaks count here; lines that wrap are known from a layout alone.
  return { fontSize, height: fontSize * leading * text.split('\n').length }
}

export function textNode(layer: SocialTextLayer, box: Box, post: FigmaPost): LayerNode {
  // The measured height wins even over one that the frame sets.
  const h = post.text.get(layer.id)?.h ?? box.h
  return drawnLayer('TEXT', layer, { ...box, h }, post, textProperties(layer, post))
}

/** The pill has the layer's looks, and the text stands in it. */
export function pillNode(layer: SocialTextLayer, fill: SocialColor, box: Box, post: FigmaPost): LayerNode {
  const layout = post.text.get(layer.id)
  const { fontSize, height } = textMeasures(layer, post)
  const [px, py] = [PILL_PADDING.x * fontSize, PILL_PADDING.y * fontSize]
  // Text fitted to the width takes the whole box. Otherwise the guess includes the padding on both
  // sides and stops at the box's width.
  const guessed = layer.fit === 'width' ? box.w : Math.min(box.w, guessedWidth(layer, fontSize) + 2 * px)
  const { w, h } = layout?.pill ?? { w: guessed, h: height + 2 * py }
  // What the pill leaves free goes to the side that the alignment asks for: a pill of 300 in a box
  // of 400 moves by 50 when centred, by 100 when right-aligned.
  const free = { left: 0, center: (box.w - w) / 2, right: box.w - w }[layer.align ?? 'left']
  // Measured text is centred in the pill, while guessed text starts after the padding. The lower
  // limit keeps the width above zero when the padding takes up all of it.
  const text = layout
    ? { w: layout.w, h: layout.h, transform: matrix((w - layout.w) / 2, (h - layout.h) / 2) }
    : { w: Math.max(0.01, w - 2 * px), h: height, transform: matrix(px, py) }
  const pill = drawnLayer('FRAME', layer, { w, h, transform: movedAlong(box.transform, free, 0) }, post, {
    frameMaskDisabled: true,
    fillPaints: [solid(fill, post.look)],
    cornerRadius: Math.min(w, h) / 2,
  })
  // Made without drawnLayer, because the pill's looks already cover its content: an opacity of 0.5
  // on both would leave the text at 0.25.
  const inside = {
    type: 'TEXT',
    name: layerName(layer),
    ...text,
    fields: textProperties(layer, post),
  } as const
  return { ...pill, children: [inside] }
}

function guessedWidth({ text, tracking = 0 }: SocialTextLayer, fontSize: number): number {
  const widths = text.split('\n').map((line) => {
    // Counts code points, so a simple emoji is one letter and not two. Tracking lies only between
    // letters: five of them at size 20 with tracking 0.1 give (2.75 + 0.4) x 20 = 63.
    const { length } = Array.from(line)
    return (length * LETTER_WIDTH + Math.max(0, length - 1) * tracking) * fontSize
  })
  return Math.max(0, ...widths)
}

function textProperties(layer: SocialTextLayer, post: FigmaPost): Partial<FigmaNodeChange> {
  const { id, text, font, leading, tracking = 0, align = 'left', color } = layer
  const { displayFont, bodyFont } = post.look
  const face = font === 'display' ? displayFont : bodyFont
  // The laid-out style goes before the one asked for, so that the font named here fits the derived
  // outlines.
  const laidOut = post.derived.get(id)
  return {
    textData: figmaTextData(text),
    ...(laidOut && { derivedTextData: laidOut.derived }),
    fontName: {
      family: face?.family ?? 'Inter',
      style: laidOut?.style ?? figmaFontStyle(layer),
      postscript: laidOut?.postscript ?? '',
    },
    fontVersion: '',
    fontSize: textMeasures(layer, post).fontSize,
    lineHeight: { value: leading, units: 'RAW' },
    letterSpacing: { value: tracking * 100, units: 'PERCENT' },
    textAlignHorizontal: ({ left: 'LEFT', center: 'CENTER', right: 'RIGHT' } as const)[align],
    textAlignVertical: 'TOP',
    textAutoResize: isTight(layer, post) ? 'WIDTH_AND_HEIGHT' : 'HEIGHT',
    fillPaints: [solid(color, post.look)],
    ...textStroke(layer, post),
  }
}

/** In a box as wide as the letters, Figma's own measure would break the line as soon as somebody changes one. */
function isTight({ id, fit, fill, text }: SocialTextLayer, post: FigmaPost): boolean {
  if (fit === 'width') return true
  // As many shown lines as written ones means that nothing wrapped. Without a layout the set is
  // empty and the text counts as not tight.
  const shownLines = new Set(post.text.get(id)?.line)
  return fill !== undefined && shownLines.size === text.split('\n').length
}

/** The filling lies on the inner half of the stroke. Where one sees through it, the stroke is all outside. */
function textStroke(
  { stroke, color }: SocialTextLayer,
  { look, width }: FigmaPost,
): Partial<FigmaNodeChange> {
  if (!stroke) return {}
  // A stroke of 0.01 on a canvas of 1080 is 5.4 pixels wide around an opaque text, 10.8 around a
  // translucent one.
  const visible = splitSocialColor(color).alpha === 1 ? stroke.width / 2 : stroke.width
  return {
    strokePaints: [solid(stroke.color, look)],
    strokeWeight: visible * width,
    strokeAlign: 'OUTSIDE',
    strokeJoin: 'ROUND',
  }
}
