/*
 * Opens a Figma document from any of three wrappings and hands it on in a form that is easy to
 * draw from. The wrapping is told by the first bytes, and `openfig-core` does the parsing. The
 * flat list of nodes is then also grouped by parent, with siblings in drawing order, so that a
 * tree can be walked from any node's key. The types describe parsed data without checking it: the
 * nodes are merely cast.
 */
import { type FigDocument, parseFig, parseFigBinary } from 'openfig-core'

/** A layer as the archive has it. Only what the viewer draws is typed. */
export interface ReadNode {
  /**
   * Unique only as a pair; `nodeKey` joins both numbers.
   */
  guid: { sessionID: number; localID: number }
  type: string
  name?: string
  /**
   * `position` is a string that orders siblings by comparison; it is no index.
   */
  parentIndex?: { guid: ReadNode['guid']; position: string }
  visible?: boolean
  opacity?: number
  blendMode?: string
  size?: ReadPoint
  transform?: ReadMatrix
  fillPaints?: ReadPaint[]
  strokePaints?: ReadPaint[]
  strokeWeight?: number
  strokeAlign?: string
  strokeJoin?: string
  strokeCap?: string
  dashPattern?: number[]
  cornerRadius?: number
  rectangleCornerRadiiIndependent?: boolean
  rectangleTopLeftCornerRadius?: number
  rectangleTopRightCornerRadius?: number
  rectangleBottomRightCornerRadius?: number
  rectangleBottomLeftCornerRadius?: number
  borderStrokeWeightsIndependent?: boolean
  borderTopWeight?: number
  borderRightWeight?: number
  borderBottomWeight?: number
  borderLeftWeight?: number
  frameMaskDisabled?: boolean
  mask?: boolean
  internalOnly?: boolean
  backgroundColor?: ReadColor
  effects?: ReadEffect[]
  textData?: { characters: string }
  derivedTextData?: { glyphs?: ReadGlyph[] }
  fontName?: { family: string; style: string }
  fontSize?: number
  lineHeight?: { value: number; units: string }
  textAlignHorizontal?: string
  vectorData?: { vectorNetworkBlob: number }
  fillGeometry?: ReadPath[]
  strokeGeometry?: ReadPath[]
}

export interface ReadPoint {
  x: number
  y: number
}

export interface ReadColor {
  r: number
  g: number
  b: number
  a: number
}

export interface ReadMatrix {
  m00: number
  m01: number
  m02: number
  m10: number
  m11: number
  m12: number
}

export interface ReadPaint {
  type: string
  color?: ReadColor
  opacity?: number
  visible?: boolean
  stops?: { color: ReadColor; position: number }[]
  transform?: ReadMatrix
  image?: { hash?: Uint8Array; dataBlob?: number }
  imageThumbnail?: { hash?: Uint8Array }
  imageScaleMode?: string
  scale?: number
  originalImageWidth?: number
  originalImageHeight?: number
}

export interface ReadEffect {
  type: string
  color?: ReadColor
  offset?: ReadPoint
  radius?: number
  spread?: number
  visible?: boolean
  showShadowBehindNode?: boolean
}

/**
 * `commandsBlob` is an index into the archive's `blobs`, here as in `ReadPath`. The outline of the
 * glyph is scaled by `fontSize` and moved to `position`.
 */
export interface ReadGlyph {
  commandsBlob: number
  position: ReadPoint
  fontSize: number
}

export interface ReadPath {
  windingRule?: string
  commandsBlob: number
}

export interface ReadArchive {
  version: number
  /**
   * In the order of the archive, not sorted.
   */
  nodes: ReadNode[]
  /** By the parent's `nodeKey`, from the lowest to the topmost. */
  children: Map<string, ReadNode[]>
  /**
   * Others refer to these by index, so the order must stay as it was read.
   */
  blobs: Uint8Array[]
  /** Of a file: its pictures by their hash. */
  pictures: Map<string, Uint8Array>
}

/** Reads a .fig file, the HTML of a clipboard, or a bare archive. */
export function readArchive(bytes: Uint8Array): ReadArchive {
  const { header, message, nodes: read, images } = openAny(bytes)
  // A message without blobs counts as one with an empty list.
  const { blobs = [] } = message as { blobs?: { bytes: Uint8Array }[] }
  const nodes = read as ReadNode[]
  const placeOf = ({ parentIndex }: ReadNode) => parentIndex?.position ?? ''
  // Sorting everything once is enough, as grouping keeps the order within each parent. Positions
  // are compared by code unit; a comparison by locale could order them differently. `toSorted`
  // leaves `nodes` as it was. Nodes without a parent end up under the empty key.
  const sorted = nodes.toSorted((a, b) => (placeOf(a) < placeOf(b) ? -1 : 1))
  return {
    version: header.version,
    nodes,
    children: Map.groupBy(sorted, ({ parentIndex }) => (parentIndex ? nodeKey(parentIndex.guid) : '')),
    blobs: blobs.map((blob) => blob.bytes),
    pictures: images,
  }
}

function openAny(bytes: Uint8Array): FigDocument {
  // Latin-1 turns each byte into one character, so binary data survives the look at its start.
  // `PK` opens a zip file, and a start without any `<` is taken for a bare archive.
  const start = Buffer.from(bytes.subarray(0, 200)).toString('latin1')
  if (start.startsWith('PK')) return parseFig(bytes)
  if (!start.includes('<')) return parseFigBinary(bytes)
  const html = Buffer.from(bytes).toString('latin1')
  // The opening mark is 11 characters long. If it is missing, `indexOf` gives -1 and `from`
  // becomes 10, which the check below catches.
  const [from, to] = [html.indexOf('<!--(figma)') + 11, html.indexOf('(/figma)-->')]
  if (from < 11 || to < 0) throw new Error('This HTML holds nothing for Figma.')
  return parseFigBinary(Buffer.from(html.slice(from, to), 'base64'))
}

/**
 * A string, because a `Map` compares objects by identity: session 1 and local 23 give `1:23`.
 */
export function nodeKey({ sessionID, localID }: ReadNode['guid']): string {
  return `${sessionID}:${localID}`
}
