/**
 * What Figma reads, in its own words: one message with a change for each node, and blobs that nodes name by number.
 * Its encoder drops a field that Figma doesn't know and writes what is no number, both without a word: these types
 * are what stands in the way.
 */
export interface FigmaMessage {
  type: 'NODE_CHANGES'
  sessionID: number
  ackID: number
  nodeChanges: FigmaNodeChange[]
  blobs: { bytes: Uint8Array }[]
  pasteID?: number
  pasteFileKey?: string
  pasteIsPartiallyOutsideEnclosingFrame?: boolean
  pastePageId?: FigmaGuid
  isCut?: boolean
  pasteEditorType?: 'DESIGN'
  publishedAssetGuids?: FigmaGuid[]
  clipboardSelectionRegions?: FigmaSelectionRegion[]
  pasteAssetType?: 'UNKNOWN'
}

export interface FigmaSelectionRegion {
  parent: FigmaGuid
  nodes: FigmaGuid[]
  pasteIsPartiallyOutsideEnclosingFrame: boolean
  focusType: 'NONE'
}

export interface FigmaGuid {
  sessionID: number
  localID: number
}

export interface FigmaVector {
  x: number
  y: number
}

/** Each channel from 0 to 1. */
export interface FigmaColor {
  r: number
  g: number
  b: number
  a: number
}

/** Leads a point (x, y) to (m00 · x + m01 · y + m02, m10 · x + m11 · y + m12). */
export interface FigmaMatrix {
  m00: number
  m01: number
  m02: number
  m10: number
  m11: number
  m12: number
}

export interface FigmaNumber {
  value: number
  units: 'PIXELS' | 'PERCENT'
}

/** `RAW` counts font sizes. `PERCENT` would count the font's own line height, which no two fonts share. */
export interface FigmaLineHeight {
  value: number
  units: 'PIXELS' | 'RAW'
}

export interface FigmaFontName {
  family: string
  style: string
  /** Empty when nobody knows it. */
  postscript: string
}

export type FigmaNodeKinds =
  | 'DOCUMENT'
  | 'CANVAS'
  | 'FRAME'
  | 'TEXT'
  | 'ROUNDED_RECTANGLE'
  | 'ELLIPSE'
  | 'VECTOR'
  | 'VARIABLE_SET'
  | 'VARIABLE'

/** A layer, a page or the document. Lengths are pixels. */
export interface FigmaNodeChange {
  /** Figma refuses everything when two nodes share one. */
  guid: FigmaGuid
  phase: 'CREATED'
  /** Siblings lie in the order of their positions (`position`), the last on top. */
  parentIndex?: { guid: FigmaGuid; position: string }
  type: FigmaNodeKinds
  name?: string
  visible?: boolean
  opacity?: number
  blendMode?: FigmaBlendMode
  size?: FigmaVector
  /** From the node's own space to its parent's. */
  transform?: FigmaMatrix
  fillPaints?: FigmaPaint[]
  strokePaints?: FigmaPaint[]
  strokeWeight?: number
  strokeAlign?: 'INSIDE' | 'CENTER' | 'OUTSIDE'
  strokeJoin?: 'MITER' | 'BEVEL' | 'ROUND'
  strokeCap?: 'NONE' | 'ROUND' | 'SQUARE'
  dashPattern?: number[]
  cornerRadius?: number
  /** Then the four radii hold. */
  rectangleCornerRadiiIndependent?: boolean
  rectangleTopLeftCornerRadius?: number
  rectangleTopRightCornerRadius?: number
  rectangleBottomRightCornerRadius?: number
  rectangleBottomLeftCornerRadius?: number
  /** False cuts a frame's children off at its edge. */
  frameMaskDisabled?: boolean
  /** Of the siblings above it. */
  mask?: boolean
  maskType?: 'ALPHA'
  effects?: FigmaEffect[]
  textData?: FigmaTextData
  derivedTextData?: FigmaDerivedText
  fontName?: FigmaFontName
  fontVersion?: string
  fontSize?: number
  lineHeight?: FigmaLineHeight
  letterSpacing?: FigmaNumber
  textAlignHorizontal?: 'LEFT' | 'CENTER' | 'RIGHT'
  textAlignVertical?: 'TOP'
  /** `HEIGHT`: the width stays. */
  textAutoResize?: 'HEIGHT' | 'WIDTH_AND_HEIGHT'
  backgroundOpacity?: number
  backgroundEnabled?: boolean
  backgroundColor?: FigmaColor
  documentColorProfile?: 'SRGB'
  isPageDivider?: boolean
  internalOnly?: boolean
  styleIdForText?: { guid: FigmaGuid }
  borderStrokeWeightsIndependent?: boolean
  borderTopWeight?: number
  borderRightWeight?: number
  borderBottomWeight?: number
  borderLeftWeight?: number
  vectorData?: { vectorNetworkBlob: number; normalizedSize: FigmaVector }
  fillGeometry?: FigmaPath[]
  strokeGeometry?: FigmaPath[]
  isPublishable?: boolean
  description?: string
  sortPosition?: string
  variableSetModes?: { id: FigmaGuid; name: string; sortPosition: string }[]
  variableSetID?: { guid: FigmaGuid }
  variableResolvedType?: 'COLOR'
  variableDataValues?: { entries: { modeID: FigmaGuid; variableData: FigmaVariableData }[] }
  /** The members' names are not ours to list: we leave it empty. */
  variableScopes?: never[]
  codeSyntax?: { entries: { platform: 'WEB'; value: string }[] }
  styleType?: 'TEXT'
}

export type FigmaBlendMode =
  | 'PASS_THROUGH'
  | 'NORMAL'
  | 'MULTIPLY'
  | 'SCREEN'
  | 'OVERLAY'
  | 'LIGHTEN'
  | 'DARKEN'
  | 'SOFT_LIGHT'

export interface FigmaPaint {
  type: 'SOLID' | 'GRADIENT_LINEAR' | 'GRADIENT_RADIAL' | 'IMAGE'
  color?: FigmaColor
  opacity: number
  visible: true
  blendMode: 'NORMAL'
  /** By ascending position. */
  stops?: { color: FigmaColor; position: number }[]
  /**
   * From the layer's unit square into the paint's: along a gradient, or to the point of a stretched picture that
   * shows there.
   */
  transform?: FigmaMatrix
  image?: FigmaImage
  /** Of a file. With another hash than the image's the layer stays empty. */
  imageThumbnail?: FigmaImage
  imageScaleMode?: 'FILL' | 'FIT' | 'STRETCH' | 'TILE'
  /** Of a tile. */
  scale?: number
  originalImageWidth?: number
  originalImageHeight?: number
  /** The colour variable that the fill stands for. */
  colorVar?: FigmaVariableData
}

/** Its bytes lie in a blob, or in a file beside the archive. */
export interface FigmaImage {
  /** The 20 bytes of the SHA-1 of the picture's bytes. */
  hash: Uint8Array
  dataBlob?: number
  name?: string
}

export interface FigmaEffect {
  type: 'DROP_SHADOW' | 'FOREGROUND_BLUR'
  color?: FigmaColor
  offset?: FigmaVector
  radius: number
  spread?: number
  visible: true
  blendMode?: 'NORMAL'
  showShadowBehindNode?: false
}

export interface FigmaTextData {
  characters: string
  lines: FigmaTextLine[]
}

export interface FigmaTextLine {
  lineType: 'PLAIN'
  styleId: 0
  indentationLevel: 0
  sourceDirectionality: 'AUTO'
  listStartOffset: 0
  isFirstLineOfList: false
}

/** A text as it was laid out. Figma shows it so until somebody changes it. */
export interface FigmaDerivedText {
  layoutSize: FigmaVector
  baselines: FigmaBaseline[]
  glyphs: FigmaGlyph[]
  fontMetaData: FigmaFontMetaData[]
  truncationStartIndex: -1
  truncatedHeight: -1
  derivedLines: { directionality: 'LTR' }[]
}

export interface FigmaBaseline {
  position: FigmaVector
  width: number
  lineY: number
  lineHeight: number
  lineAscent: number
  /** Both count UTF-16 units. */
  firstCharacter: number
  endCharacter: number
}

export interface FigmaGlyph {
  commandsBlob: number
  position: FigmaVector
  fontSize: number
  firstCharacter: number
  /** As a share of the font size. */
  advance: number
  rotation: 0
}

export interface FigmaFontMetaData {
  key: FigmaFontName
  fontLineHeight: number
  fontDigest: Uint8Array
  fontStyle: 'NORMAL' | 'ITALIC'
  fontWeight: number
}

export interface FigmaPath {
  windingRule: 'NONZERO' | 'ODD'
  commandsBlob: number
  styleID: 0
}

export interface FigmaVariableData {
  value: { alias: { guid: FigmaGuid } } | { colorValue: FigmaColor }
  dataType: 'ALIAS' | 'COLOR'
  resolvedDataType: 'COLOR'
}

/** Each line of a text has a record of its own. */
export function figmaTextData(characters: string): FigmaTextData {
  return {
    characters,
    lines: characters.split('\n').map(() => ({
      lineType: 'PLAIN',
      styleId: 0,
      indentationLevel: 0,
      sourceDirectionality: 'AUTO',
      listStartOffset: 0,
      isFirstLineOfList: false,
    })),
  }
}

/** Figma's own fills keep their transparency beside the colour, not in it. */
export function solidPaint({ a, ...channels }: FigmaColor): FigmaPaint {
  return { type: 'SOLID', color: { ...channels, a: 1 }, opacity: a, visible: true, blendMode: 'NORMAL' }
}
