/*
 * Gathers from the rendered page what a Figma copy of a post needs, for its visible layers only.
 * Drawing comes first: each layer that Figma can't draw itself becomes a PNG, from its SVG or its
 * logo file. Then the texts are measured on a hidden full-size copy of the stage, once their faces
 * are known, and the sizes of fitted texts are worked out last. Boxes are found by layer id in the
 * stage, so the post has to be mounted there.
 */
import { nextTick } from 'vue'
import type { SocialFigmaCopyRequest } from '#bridge/figma.ts'
import { type DrawnFace, drawnFace } from '#interface/figma/drawn-face.ts'
import { drawPng, loadPicture, svgAddress } from '#interface/figma/png-drawing.ts'
import { isNativeShape, shapeBleed } from '#shared/figma/post/picture-nodes.ts'
import type { FigmaTextLayout } from '#shared/figma/text-layout.ts'
import { socialCanvasOf } from '#shared/social/social-canvas.ts'
import {
  SOCIAL_UNITS,
  type SocialLayer,
  type SocialLogoLayer,
  type SocialTemplate,
  type SocialTextLayer,
} from '#shared/social/social-template.ts'
import { fitWidthTextSize } from './fit-width-text.ts'
import type { PostLogo } from './use-post-logos.ts'

/** Figma takes no larger picture. */
const LARGEST_SIDE = 4096
/** Pixels of a picture for each of the post's, so that it can be enlarged a little. */
const SHARPNESS = 2

export type FigmaParts = Pick<SocialFigmaCopyRequest, 'fit' | 'text' | 'rasters'>

export interface DrawnPost {
  stage: HTMLElement
  template: SocialTemplate
  fontFamilies: Record<SocialTextLayer['font'], string>
  /**
   * By layer id.
   */
  logos: ReadonlyMap<string, PostLogo>
}

/** What only the page knows of a post: where its letters stand, and how logos, patterns and complex shapes look. */
export async function figmaParts(post: DrawnPost, width: number): Promise<FigmaParts> {
  const layers = post.template.layers.filter(({ hidden }) => !hidden)
  const texts = layers.filter((layer) => layer.type === 'text')
  const fitted = texts.filter(({ fit }) => fit === 'width')
  const rasters = await Promise.all(
    // What can't be drawn is left out.
    layers.map(async (layer) => [layer.id, await drawLayer(layer, post, width).catch(() => null)] as const),
  )
  // Properties are evaluated in order: the await on text is over before fit is computed, so fit
  // has to stay below it.
  return {
    text: await measureTexts(texts, post, width),
    // Afterwards: a face that has just arrived changes them.
    fit: Object.fromEntries(
      fitted.map((layer) => [layer.id, fitWidthTextSize(layer, post.fontFamilies[layer.font]) / 100]),
    ),
    rasters: Object.fromEntries(rasters.filter((entry): entry is [string, Uint8Array] => entry[1] !== null)),
  }
}

async function measureTexts(
  layers: readonly SocialTextLayer[],
  { stage, template }: DrawnPost,
  width: number,
): Promise<FigmaParts['text']> {
  // Null for a text that has no paragraph on the stage; it gets no layout below.
  const faces = await Promise.all(
    layers.map(async (layer) => {
      const text = boxOf(stage, layer)?.querySelector('p')
      return [layer.id, text ? await drawnFace(text) : null] as const
    }),
  )
  // A text that fits its width takes another size once its face is there.
  await nextTick()
  // Measured on a copy in full size: the canvas on the screen may be small, and its layers are turned.
  const copy = stage.cloneNode(false) as HTMLElement
  // The ratio is height over width: 1080 wide at 1.25 is 1350 high.
  const height = width * socialCanvasOf(template).ratio
  // Hidden by visibility, since display none would leave no boxes to measure.
  copy.style.cssText += `; position: fixed; inset: 0 auto auto 0; width: ${width}px; height: ${height}px; visibility: hidden`
  for (const layer of layers) {
    // Cloned only after the tick above, so that the copy has the new text size.
    const box = boxOf(stage, layer)?.cloneNode(true) as HTMLElement | undefined
    if (!box) continue
    // A turned box would report the upright rectangle around it, not its own width and height.
    box.style.transform = 'none'
    copy.append(box)
  }
  document.body.append(copy)
  try {
    const layouts = faces.flatMap(([id, face]) => {
      const text = copy.querySelector(`[data-social-layer="${CSS.escape(id)}"] p`)
      const layer = layers.find((each) => each.id === id)
      return text && face && layer ? [[id, measureText(text, layer, face)]] : []
    })
    return Object.fromEntries(layouts)
  } finally {
    // Also when measuring throws, or copies would pile up in the page.
    copy.remove()
  }
}

function measureText(paragraph: Element, layer: SocialTextLayer, { weight }: DrawnFace): FigmaTextLayout {
  const letters = paragraph.querySelector('.letters') ?? paragraph
  // Only the first text node directly inside is measured; without one, xs and line stay empty.
  const node = [...letters.childNodes].find((child) => child instanceof Text)
  const box = letters.getBoundingClientRect()
  const lineHeight = Number.parseFloat(getComputedStyle(paragraph).lineHeight)
  const xs: (number | null)[] = []
  const line: number[] = []
  const range = document.createRange()
  // Split by UTF-16 code units, because Range offsets count them too: xs and line get one entry
  // for each unit of the text.
  for (const [at, unit] of (node?.data ?? '').split('').entries()) {
    range.setStart(node!, at)
    range.setEnd(node!, at + 1)
    const place = unit === '\n' ? undefined : range.getClientRects()[0]
    // A space that collapses at a line break has no width and gets null, while a visible character
    // keeps its place even at zero width.
    xs.push(place && (place.width > 0 || unit.trim() !== '') ? place.left - box.left : null)
    const middle = place && (place.top + place.bottom) / 2 - box.top
    line.push(middle === undefined ? (line.at(-1) ?? 0) : Math.max(0, Math.floor(middle / lineHeight)))
  }
  // The paragraph's whole box, padding included, where w and h hold only the letters.
  const pill = layer.fill ? paragraph.getBoundingClientRect() : null
  return {
    xs,
    line,
    w: box.width,
    h: box.height,
    ...(pill && { pill: { w: pill.width, h: pill.height } }),
    weight,
  }
}

/** Null for what Figma draws itself. */
async function drawLayer(layer: SocialLayer, post: DrawnPost, width: number): Promise<Uint8Array | null> {
  if (layer.type === 'text' || layer.type === 'image') return null
  if (layer.type === 'shape' && isNativeShape(layer)) return null
  // A share of the canvas width, like the frame's w. The frame's h is a share of the height, so it
  // goes through the ratio first.
  const bleed = layer.type === 'shape' ? shapeBleed(layer) : 0
  const { w, h = 0 } = layer.frame
  const across = (w + 2 * bleed) * width
  const down = (h * socialCanvasOf(post.template).ratio + 2 * bleed) * width
  // 1080 by 1350 is drawn twice as large, at 2160 by 2700. From a side of 2048 on, the limit
  // lowers the factor.
  const sharpness = Math.min(SHARPNESS, LARGEST_SIDE / Math.max(across, down))
  // A flat line without height still gets one pixel, as an empty canvas gives no picture.
  const size = [across, down].map((side) => Math.max(1, Math.round(side * sharpness))) as [number, number]
  if (layer.type === 'logo') return drawLogo(layer, post.logos.get(layer.id), size)
  const svg = boxOf(post.stage, layer)?.querySelector('svg')
  if (!svg) return null
  // The same bleed in the SVG's own units, so that the wider view fills the enlarged picture
  // without distortion.
  const picture = await loadPicture(svgAddress(svg, ...size, widened(svg, bleed * SOCIAL_UNITS)))
  return drawPng(...size, (context) => context.drawImage(picture, 0, 0, ...size))
}

/** As large as the box allows, at the side that the layer names. */
async function drawLogo(
  { align }: SocialLogoLayer,
  logo: PostLogo | undefined,
  [width, height]: [number, number],
): Promise<Uint8Array | null> {
  if (!logo?.address) return null
  const picture = await loadPicture(logo.address)
  // The smaller factor keeps the proportions: one side fills the box, the other may leave room.
  const scale = Math.min(width / picture.naturalWidth, height / picture.naturalHeight)
  const [w, h] = [picture.naturalWidth * scale, picture.naturalHeight * scale]
  // With 100 pixels to spare, x is 0, 50 or 100.
  const x = { left: 0, center: 0.5, right: 1 }[align] * (width - w)
  return drawPng(width, height, (context) => {
    context.globalAlpha = logo.opacity
    context.drawImage(picture, x, (height - h) / 2, w, h)
  })
}

/** With room for the half of a stroke that lies outside. */
function widened(svg: SVGSVGElement, room: number): string {
  const { width, height } = svg.viewBox.baseVal
  // A view of 200 by 100 with room 10 becomes "-10 -10 220 120".
  return [-room, -room, width + 2 * room, height + 2 * room].join(' ')
}

function boxOf(stage: HTMLElement, { id }: SocialLayer): Element | null {
  return stage.querySelector(`[data-social-layer="${CSS.escape(id)}"]`)
}
