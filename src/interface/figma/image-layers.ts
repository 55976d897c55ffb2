/*
 * Makes an image layer from a picture or an inline drawing. A drawing is always rendered to PNG; a
 * picture marked as a pattern yields one rendered tile; any other picture refers to its media file
 * where it has one and is rendered otherwise. Rendering loads the address first, then gives the
 * window a turn, then draws.
 */
import { mediaFileOf } from '#interface/media/media-urls.ts'
import type { FigmaDomImage } from '#shared/figma/dom-tree.ts'
import { readRadii } from './box-styles.ts'
import { nextTurn } from './next-turn.ts'
import { drawPng, loadPicture, svgAddress } from './png-drawing.ts'

/** Pixels of a drawn picture for each of the page's. */
const SHARPNESS = 2
/**
 * Both limits hold at once: a tile of 100 by 50 is drawn 8 times as large, at 800 by 400, while
 * one of 512 by 512 stops at 4 times, at 2048.
 */
const MAX_TILE_SHARPNESS = 8
const MAX_TILE_SIDE = 2048

type Picture = Pick<FigmaDomImage, 'source' | 'fit' | 'tileScale'>
type Size = [width: number, height: number]

/** Null for what can't be loaded: the rest of the page goes without it. */
export async function imageLayer(
  element: HTMLImageElement | SVGSVGElement,
  style: CSSStyleDeclaration,
  box: FigmaDomImage['box'],
): Promise<FigmaDomImage | null> {
  const isDrawing = element instanceof SVGSVGElement
  const radius = readRadii(style, box)
  const layer = {
    kind: 'image' as const,
    name: element.dataset['figmaName'] || (isDrawing ? 'Vector' : element.alt || 'Image'),
    box,
    opacity: Number(style.opacity),
    ...(radius && { radius }),
  }
  const size: Size = [inPixels(box.w * SHARPNESS), inPixels(box.h * SHARPNESS)]
  // The awaits have to stay inside this block, or a failed load would reject the whole capture
  // instead of giving null.
  try {
    if (isDrawing) {
      return { ...layer, fit: 'fill', source: await drawnPicture(svgAddress(element, ...size), size) }
    }
    return { ...layer, ...((await repeated(element, box)) ?? (await shown(element, style.objectFit, size))) }
  } catch {
    return null
  }
}

async function shown(image: HTMLImageElement, objectFit: string, size: Size): Promise<Picture> {
  const address = image.currentSrc || image.src
  const file = mediaFileOf(address)
  // An object-fit of none has no counterpart here and ends up as fill.
  const fit = /contain|scale-down/.test(objectFit) ? 'contain' : objectFit === 'cover' ? 'cover' : 'fill'
  return { fit, source: file ? { file } : await drawnPicture(address, size) }
}

/** The picture of a pattern, as one of its tiles; null for any other picture. */
async function repeated(
  { dataset }: HTMLImageElement,
  { w, h }: FigmaDomImage['box'],
): Promise<Picture | null> {
  const { figmaTile: address, figmaTileSize, figmaTileView } = dataset
  const tile = readSize(figmaTileSize)
  if (!address || !tile) return null
  const view = readSize(figmaTileView)
  // The larger ratio wins, so the view covers the box: a view of 600 by 200 in a box of 300 by 200
  // gives 1, not 0.5.
  const shownScale = view ? Math.max(w / view[0], h / view[1]) : 1
  const drawnScale = Math.min(MAX_TILE_SHARPNESS, MAX_TILE_SIDE / Math.max(...tile))
  const source = await drawnPicture(address, tile.map((side) => inPixels(side * drawnScale)) as Size)
  // Dividing takes the extra sharpness out again: a 100 pixel tile drawn at 800 with a shown scale
  // of 0.5 gets 0.0625, which is 50 pixels on the page.
  return { fit: 'tile', tileScale: shownScale / drawnScale, source }
}

/**
 * Reads texts such as 120x80.5. A missing or malformed text becomes NaN, which fails the
 * comparison just as 0 does, and gives null.
 */
function readSize(text = ''): Size | null {
  const [, width, height] = /^(\d+(?:\.\d+)?)x(\d+(?:\.\d+)?)$/.exec(text) ?? []
  const size: Size = [Number(width), Number(height)]
  return size.every((side) => side > 0) ? size : null
}

/** As large as the size allows. */
async function drawnPicture(address: string, [width, height]: Size): Promise<{ bytes: Uint8Array }> {
  const picture = await loadPicture(address)
  await nextTurn()
  const [ownWidth, ownHeight] = [picture.naturalWidth || width, picture.naturalHeight || height]
  // The smaller ratio keeps the proportions: 800 by 300 within 400 by 300 is drawn at 400 by 150.
  const scale = Math.min(width / ownWidth, height / ownHeight)
  const size: Size = [inPixels(ownWidth * scale), inPixels(ownHeight * scale)]
  return { bytes: await drawPng(...size, (context) => context.drawImage(picture, 0, 0, ...size)) }
}

/**
 * A length of 0.3 would round to 0, and a canvas without any area can't be turned into a PNG.
 */
function inPixels(length: number): number {
  return Math.max(1, Math.round(length))
}
