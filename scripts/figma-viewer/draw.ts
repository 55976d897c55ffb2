/*
 * Turns the layers of an archive into SVG text. Each top layer gets a Drawing of its own, which
 * goes down through the recursion from drawNode to drawContent and back to the children. The
 * functions return markup for the place where they are called and push what has to be named by id,
 * such as gradients, masks, clips and filters, onto the shared definitions. That list is complete
 * only when the whole content has been drawn, so drawAlone puts the SVG together last. Shapes,
 * texts and vectors differ in where their outlines come from, but share fill and stroke.
 */
import { pictureOf } from './faults.ts'
import { geometryOutlines, glyphOutline, type Outline, readNetwork, shapeOutline } from './outlines.ts'
import {
  nodeKey,
  type ReadArchive,
  type ReadColor,
  type ReadEffect,
  type ReadMatrix,
  type ReadNode,
  type ReadPaint,
} from './read-archive.ts'

export interface ViewOptions {
  /** Vectors as they look once somebody has touched them: drawn from their network instead of their outlines. */
  touched?: boolean
}

/**
 * Lives for one picture. The functions below add to its definitions as they go.
 */
interface Drawing extends ViewOptions {
  archive: ReadArchive
  /** Gradients, masks and the like, which the layers name. */
  definitions: string[]
}

export interface ViewedPicture {
  name: string
  width: number
  height: number
  svg: string
}

/** Each layer that stands on a visible page, as an SVG, from nothing but what stands in the archive. */
export function drawArchive(archive: ReadArchive, options: ViewOptions = {}): ViewedPicture[] {
  // Only the direct children of a page become pictures; deeper layers are drawn inside them. A
  // page without a value for visible counts as visible, as layers, paints and effects do further
  // down.
  return archive.nodes
    .filter(({ type, visible, internalOnly }) => type === 'CANVAS' && visible !== false && !internalOnly)
    .flatMap((page) => archive.children.get(nodeKey(page.guid)) ?? [])
    .map((node) => drawAlone(node, archive, options))
}

function drawAlone(node: ReadNode, archive: ReadArchive, options: ViewOptions): ViewedPicture {
  const drawing: Drawing = { archive, definitions: [], ...options }
  const { x: width, y: height } = node.size ?? { x: 0, y: 0 }
  // Without its transform the layer lies at the origin of its own picture, wherever it stands on
  // the page. Its children keep theirs, which count from the layer.
  const content = drawNode({ ...node, transform: undefined }, drawing)
  const size = `width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"`
  // Must come after drawNode, which fills the definitions while it builds the content.
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" ${size}><defs>${drawing.definitions.join('')}</defs>${content}</svg>`
  return { name: node.name ?? '', width, height, svg }
}

function drawNode(node: ReadNode, drawing: Drawing, mask = ''): string {
  if (node.visible === false) return ''
  const blend = blendOf(node)
  const style = blend ? ` style="${blend}"` : ''
  // The transform sits on the inner group and the mask on the outer one. A mask is drawn in the
  // parent's coordinates, so it would be moved a second time if it shared a group with the
  // transform. The filter belongs inside, where its region counts from the layer's own corner.
  const content = `<g${transformOf(node.transform)}${filterOf(node, drawing)}>${drawContent(node, drawing)}</g>`
  return `<g data-name="${escapeText(node.name ?? '')}" opacity="${node.opacity ?? 1}"${mask}${style}>${content}</g>`
}

function drawContent(node: ReadNode, drawing: Drawing): string {
  switch (node.type) {
    case 'FRAME':
      return drawFrame(node, drawing)
    case 'TEXT':
      return drawText(node, drawing)
    case 'VECTOR':
      return drawVector(node, drawing)
    default:
      return drawShape(node, drawing)
  }
}

function drawFrame(node: ReadNode, drawing: Drawing): string {
  const children = drawChildren(drawing.archive.children.get(nodeKey(node.guid)) ?? [], drawing)
  const outline = { d: shapeOutline(node), evenOdd: false }
  // Together with the ground: children that are cut off in a group of their own would no longer blend with it.
  const content = fill(outline, node, drawing) + children
  const shown = node.frameMaskDisabled ? content : `<g${clipTo(outline, drawing)}>${content}</g>`
  // The border comes last and outside the clip: it lies over the children, and the part of it
  // beyond the outline isn't cut off.
  return shown + stroke(outline, node, drawing)
}

/** A mask works on all siblings above it, until the next one. */
function drawChildren(children: ReadNode[], drawing: Drawing): string {
  // Carried from one child to the next, so the children have to be visited in order. With A, mask
  // M, B, C, mask N, D, the layer A is drawn freely, B and C through M, and D through N.
  let mask = ''
  return children
    .map((child) => {
      if (!child.mask) return drawNode(child, drawing, mask)
      const content = drawNode(child, drawing)
      // By default a mask reaches little beyond the box of what it is applied to and goes by
      // brightness. The wide region keeps layers from being cut at that box, and alpha makes the
      // mask's opacity count, whatever its colour.
      const region = 'maskUnits="userSpaceOnUse" x="-20000" y="-20000" width="40000" height="40000"'
      // The mask goes into the definitions and leaves nothing in its own place.
      mask = ` mask="url(#${define('mask', `${region} style="mask-type:alpha"`, content, drawing)})"`
      return ''
    })
    .join('')
}

function drawShape(node: ReadNode, drawing: Drawing): string {
  const outline = { d: shapeOutline(node), evenOdd: false }
  return fill(outline, node, drawing) + stroke(outline, node, drawing)
}

function drawText(node: ReadNode, drawing: Drawing): string {
  if (!node.derivedTextData) return drawUnsetText(node)
  const outline = { d: glyphOutline(node, drawing.archive.blobs), evenOdd: false }
  // The reverse of other shapes: the fill covers the half of a centred line that runs into the
  // letters, so they keep their form.
  return stroke(outline, node, drawing) + fill(outline, node, drawing)
}

/** Figma sets such a text itself. Nobody knows where its letters will stand: the frame around it says so. */
function drawUnsetText(node: ReadNode): string {
  const { fontSize = 12, textAlignHorizontal = 'LEFT', size = { x: 0, y: 0 } } = node
  const { value, units } = node.lineHeight ?? { value: 1.2, units: 'RAW' }
  // A RAW height is a multiple of the font size; with other units the value is taken as it stands.
  const lineHeight = units === 'RAW' ? value * fontSize : value
  // LEFT and whatever else isn't listed start at the left edge.
  const [x, anchor] = { CENTER: [size.x / 2, 'middle'], RIGHT: [size.x, 'end'] }[textAlignHorizontal] ?? [
    0,
    'start',
  ]
  const lines = (node.textData?.characters ?? '').split('\n').map((line, index) => {
    // SVG places text by its baseline. The middle of the line plus about a third of the font size
    // puts the letters near the centre. At size 12 with the default height of 14.4, the baselines
    // are at 11.4 and 25.8.
    const y = (index + 0.5) * lineHeight + 0.35 * fontSize
    return `<text x="${x}" y="${y}" text-anchor="${anchor}" font-size="${fontSize}" font-family="${escapeText(node.fontName?.family ?? '')}">${escapeText(line)}</text>`
  })
  // Text of nothing but white space gets no frame either.
  if (!node.textData?.characters.trim()) return ''
  const frame = `<rect width="${size.x}" height="${size.y}" fill="none" stroke="red" stroke-dasharray="4 4"/>`
  return `${frame}<g fill="${colorOf(node.fillPaints?.[0]?.color)}">${lines.join('')}</g>`
}

function drawVector(node: ReadNode, drawing: Drawing): string {
  const { blobs } = drawing.archive
  // With touched set, this network is drawn if it can be read; otherwise the stored outlines below
  // are used.
  const network = node.vectorData && readNetwork(blobs[node.vectorData.vectorNetworkBlob] ?? new Uint8Array())
  if (drawing.touched && network) {
    const lines = stroke({ d: network.lines, evenOdd: false }, node, drawing)
    return network.regions.map((region) => fill(region, node, drawing)).join('') + lines
  }
  const fills = geometryOutlines(node.fillGeometry, blobs).map((outline) => fill(outline, node, drawing))
  // Figma fills the outlines of a line with the line's colour.
  const lines = { ...node, fillPaints: node.strokePaints }
  return [
    ...fills,
    ...geometryOutlines(node.strokeGeometry, blobs).map((outline) => fill(outline, lines, drawing)),
  ].join('')
}

/**
 * Paints are stacked in their order, the later ones on top. A picture can't be the ink of a path
 * here, so it is drawn whole and clipped to the outline.
 */
function fill(outline: Outline, node: ReadNode, drawing: Drawing): string {
  return (node.fillPaints ?? [])
    .filter(({ visible }) => visible !== false)
    .map((paint) => {
      if (paint.type === 'IMAGE')
        return `<g${clipTo(outline, drawing)}>${drawPicture(paint, node, drawing)}</g>`
      return `<path d="${outline.d}" ${rule(outline, 'fill')} ${inkOf(paint, node, drawing, 'fill')}/>`
    })
    .join('')
}

function stroke(outline: Outline, node: ReadNode, drawing: Drawing): string {
  const { strokeWeight = 0, strokeAlign = 'CENTER', strokePaints = [], type } = node
  const paints = strokePaints.filter(({ visible }) => visible !== false)
  if (strokeWeight <= 0 || paints.length === 0) return ''
  // Frames and plain shapes get a ring between two outlines, which allows a width for each side.
  // Vectors and texts bring outlines of their own and go on below.
  if (strokeAlign === 'INSIDE' && type !== 'VECTOR' && type !== 'TEXT') return border(node, paints, drawing)
  // SVG centres a line on its path. For a line on one side, double the width is drawn and the
  // wrong half hidden: a weight of 3 is drawn as 6, and 3 of it remain.
  const width = strokeAlign === 'CENTER' ? strokeWeight : 2 * strokeWeight
  const line = [
    `stroke-width="${width}"`,
    `stroke-linejoin="${(node.strokeJoin ?? 'MITER').toLowerCase()}"`,
    `stroke-linecap="${{ ROUND: 'round', SQUARE: 'square' }[node.strokeCap ?? ''] ?? 'butt'}"`,
    ...(node.dashPattern?.length ? [`stroke-dasharray="${node.dashPattern.join(' ')}"`] : []),
  ].join(' ')
  const drawn = paints
    .map((paint) => `<path d="${outline.d}" fill="none" ${line} ${inkOf(paint, node, drawing, 'stroke')}/>`)
    .join('')
  if (strokeAlign === 'CENTER') return drawn
  if (strokeAlign === 'INSIDE') return `<g${clipTo(outline, drawing)}>${drawn}</g>`
  const region = 'maskUnits="userSpaceOnUse" x="-20000" y="-20000" width="40000" height="40000"'
  // This mask goes by brightness: the white ground lets the line show, and the shape, black by
  // default, hides what lies inside it.
  const outside = `<path d="M-20000-20000h40000v40000h-40000z" fill="white"/><path d="${outline.d}" ${rule(outline, 'fill')}/>`
  return `<g mask="url(#${define('mask', region, outside, drawing)})">${drawn}</g>`
}

/** The strip along the inside, which may have another width on each side. */
function border(node: ReadNode, paints: ReadPaint[], drawing: Drawing): string {
  const { strokeWeight = 0, borderStrokeWeightsIndependent: apart } = node
  const { borderTopWeight = 0, borderRightWeight = 0, borderBottomWeight = 0, borderLeftWeight = 0 } = node
  // The widths go in the order top, right, bottom, left. With the even-odd rule the inner outline
  // becomes a hole in the outer one: a weight of 2 leaves a ring 2 wide.
  const inner = shapeOutline(
    node,
    apart
      ? [borderTopWeight, borderRightWeight, borderBottomWeight, borderLeftWeight]
      : [strokeWeight, strokeWeight, strokeWeight, strokeWeight],
  )
  return paints
    .map(
      (paint) =>
        `<path d="${shapeOutline(node)}${inner}" fill-rule="evenodd" ${inkOf(paint, node, drawing, 'fill')}/>`,
    )
    .join('')
}

function inkOf(paint: ReadPaint, node: ReadNode, drawing: Drawing, use: 'fill' | 'stroke'): string {
  // Multiplied with the colour's own alpha, here and in each stop: 0.5 and 0.5 give 0.25.
  const opacity = paint.opacity ?? 1
  if (paint.type === 'SOLID') {
    return `${use}="${colorOf(paint.color)}" ${use}-opacity="${(paint.color?.a ?? 1) * opacity}"`
  }
  const stops = (paint.stops ?? []).map(
    ({ color, position }) =>
      `<stop offset="${position}" stop-color="${colorOf(color)}" stop-opacity="${color.a * opacity}"/>`,
  )
  // The gradients are laid out in the paint's unit square, and this transform carries them onto
  // the layer. userSpaceOnUse keeps the box of the path from stretching them once more.
  const place = `gradientUnits="userSpaceOnUse" gradientTransform="${fromPaint(paint, node)}"`
  const gradient =
    paint.type === 'GRADIENT_RADIAL'
      ? define('radialGradient', `cx="0.5" cy="0.5" r="0.5" ${place}`, stops.join(''), drawing)
      : define('linearGradient', `x1="0" y1="0.5" x2="1" y2="0.5" ${place}`, stops.join(''), drawing)
  return `${use}="url(#${gradient})"`
}

/** A paint's transform leads from the layer's unit square into the paint's; drawing needs the way back. */
function fromPaint(paint: ReadPaint, node: ReadNode): string {
  const { x: w, y: h } = node.size ?? { x: 0, y: 0 }
  // The letters follow SVG's order for a matrix, which goes column by column.
  const { m00: a, m01: c, m02: e, m10: b, m11: d, m12: f } = paint.transform ?? UNCHANGED
  const area = a * d - b * c
  // The inverse of the matrix, which needs an area other than zero. If m00 is 2 and the rest
  // unchanged, area is 2 and the result 0.5 0 0 1 0 0: on a layer 200 wide, a linear gradient then
  // ends at 100.
  const back = [d, -b, -c, a, c * f - d * e, b * e - a * f].map((value) => value / area)
  // SVG applies the rightmost first: from the paint's square to the layer's, then up to the
  // layer's size.
  return `scale(${w} ${h}) matrix(${back.join(' ')})`
}

const UNCHANGED: ReadMatrix = { m00: 1, m01: 0, m02: 0, m10: 0, m11: 1, m12: 0 }

function drawPicture(paint: ReadPaint, node: ReadNode, drawing: Drawing): string {
  // A picture that can't be found leaves its place empty; archiveFaults reports it.
  const bytes = pictureOf(paint, drawing.archive)
  if (!bytes) return ''
  const { x: w, y: h } = node.size ?? { x: 0, y: 0 }
  const {
    originalImageWidth: across = 1,
    originalImageHeight: down = 1,
    imageScaleMode = 'FILL',
    scale = 1,
  } = paint
  const type = bytes[0] === 0x89 ? 'png' : 'jpeg'
  const link = `href="data:image/${type};base64,${Buffer.from(bytes).toString('base64')}" opacity="${paint.opacity ?? 1}"`
  switch (imageScaleMode) {
    case 'STRETCH':
      // Read from the right: the picture at its original size shrinks to the unit square, then
      // fromPaint places it. At 400 × 200 the first step is scale(0.0025 0.005).
      return `<g transform="${fromPaint(paint, node)} scale(${1 / across} ${1 / down})"><image width="${across}" height="${down}" preserveAspectRatio="none" ${link}/></g>`
    case 'TILE': {
      // A picture 100 wide at a scale of 0.5 repeats every 50, counted from the layer's corner.
      const [width, height] = [across * scale, down * scale]
      const size = `width="${width}" height="${height}"`
      const tile = define(
        'pattern',
        `patternUnits="userSpaceOnUse" ${size}`,
        `<image ${size} ${link}/>`,
        drawing,
      )
      return `<rect width="${w}" height="${h}" fill="url(#${tile})"/>`
    }
    default:
      // FIT shows the whole picture and may leave bare strips; the others cover the layer and lose
      // what sticks out.
      return `<image width="${w}" height="${h}" preserveAspectRatio="xMidYMid ${imageScaleMode === 'FIT' ? 'meet' : 'slice'}" ${link}/>`
  }
}

function filterOf(node: ReadNode, drawing: Drawing): string {
  const effects = (node.effects ?? []).filter(({ visible }) => visible !== false)
  if (effects.length === 0) return ''
  const blur = effects.find(({ type }) => type === 'FOREGROUND_BLUR')
  // The index that map passes on becomes part of the result's name, and the merge below asks for
  // the same names.
  const shadows = effects.filter(({ type }) => type === 'DROP_SHADOW').map(shadowSteps)
  const layers = [
    '<feMerge result="all">',
    ...shadows.map((_, index) => `<feMergeNode in="shadow${index}"/>`),
  ]
  // The layer itself is merged last and so lies over its shadows. The blur follows the merge and
  // softens both together.
  const merged = `${layers.join('')}<feMergeNode in="SourceGraphic"/></feMerge>`
  const blurred = blur ? `<feGaussianBlur in="all" stdDeviation="${(blur.radius ?? 0) / 2}"/>` : ''
  const { x: w, y: h } = node.size ?? { x: 0, y: 0 }
  // What lies beyond the region is cut off, so it leaves ample room. A layer of 100 × 50 with
  // radius 10 and spread 2 gets 100 + 3 × 12 = 136 on each side.
  const room = Math.max(w, h) + 3 * Math.max(...effects.map(({ radius = 0, spread = 0 }) => radius + spread))
  const region = `filterUnits="userSpaceOnUse" x="${-room}" y="${-room}" width="${w + 2 * room}" height="${h + 2 * room}"`
  const steps = `${shadows.join('')}${merged}${blurred}`
  // Filters reckon in linear RGB unless told otherwise, which would shift the colours.
  return ` filter="url(#${define('filter', `${region} color-interpolation-filters="sRGB"`, steps, drawing)})"`
}

/** A radius is twice the deviation. What lies under the layer itself is cut out, unless the effect says otherwise. */
function shadowSteps(effect: ReadEffect, index: number): string {
  const { color, offset = { x: 0, y: 0 }, radius = 0, spread = 0, showShadowBehindNode } = effect
  const spreadOut = spread < 0 ? 'erode' : 'dilate'
  // A step without "in" takes the result of the step before, so the order matters. Each shadow
  // uses the name "blur" anew, and in2 finds the nearest one before it. The name that filterOf
  // merges by goes on whichever step is last.
  return [
    `<feOffset in="SourceAlpha" dx="${offset.x}" dy="${offset.y}"/>`,
    spread === 0 ? '' : `<feMorphology operator="${spreadOut}" radius="${Math.abs(spread)}"/>`,
    `<feGaussianBlur stdDeviation="${radius / 2}" result="blur"/>`,
    `<feFlood flood-color="${colorOf(color)}" flood-opacity="${color?.a ?? 1}"/>`,
    `<feComposite in2="blur" operator="in"${showShadowBehindNode ? ` result="shadow${index}"` : ''}/>`,
    showShadowBehindNode ? '' : `<feComposite in2="SourceAlpha" operator="out" result="shadow${index}"/>`,
  ].join('')
}

function blendOf({ type, blendMode = 'NORMAL' }: ReadNode): string {
  if (blendMode === 'PASS_THROUGH') return ''
  // What lies in a frame that doesn't pass through mixes with the frame's own content alone.
  if (blendMode === 'NORMAL') return type === 'FRAME' ? 'isolation:isolate' : ''
  // CSS writes these names in small letters with a hyphen: COLOR_DODGE becomes color-dodge.
  return `mix-blend-mode:${blendMode.toLowerCase().replace('_', '-')}`
}

function clipTo(outline: Outline, drawing: Drawing): string {
  const path = `<path d="${outline.d}" ${rule(outline, 'clip')}/>`
  return ` clip-path="url(#${define('clipPath', '', path, drawing)})"`
}

/**
 * Without the attribute SVG uses the nonzero rule. Inside a clipPath clip-rule counts, not
 * fill-rule.
 */
function rule({ evenOdd }: Outline, use: 'fill' | 'clip'): string {
  return evenOdd ? `${use}-rule="evenodd"` : ''
}

function define(element: string, attributes: string, content: string, { definitions }: Drawing): string {
  // The length of the list makes the id unique within one picture: d0, d1 and so on. Each picture
  // starts again at d0, so two of them in one document would mix up their definitions.
  const id = `d${definitions.length}`
  definitions.push(`<${element} id="${id}" ${attributes}>${content}</${element}>`)
  return id
}

function transformOf(matrix: ReadMatrix | undefined): string {
  if (!matrix) return ''
  const { m00, m01, m02, m10, m11, m12 } = matrix
  // Column by column, as SVG wants it: a shift by 30 and 40 gives matrix(1 0 0 1 30 40).
  return ` transform="matrix(${[m00, m10, m01, m11, m02, m12].join(' ')})"`
}

/**
 * Channels run from 0 to 1, so 0.5 becomes 128. Alpha is left out; callers that need it write it
 * as an opacity. No colour means black.
 */
function colorOf(color: ReadColor | undefined): string {
  const { r, g, b } = color ?? { r: 0, g: 0, b: 0 }
  return `rgb(${[r, g, b].map((channel) => Math.round(channel * 255)).join(' ')})`
}

function escapeText(text: string): string {
  // The ampersand has to go first, or those of the other replacements would be escaped again.
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;').replaceAll('"', '&quot;')
}
