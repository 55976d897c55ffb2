/** Task key of every paid call that a style needs. */
export const STYLE_TASK_KEY = 'style'

export type StyleType = 'illustration' | 'photo' | '3d' | 'mixed'

export interface StylePaletteColour {
  name: string
  /** `#RRGGBB`, upper case. */
  hex: string
  role: string
  /** Whole percent; those of a palette make 100. */
  share: number
}

/** What the images of a style have in common. */
export interface StyleDna {
  type: StyleType
  medium: string
  rendering: string
  line: string
  edges: string
  shading: string
  lighting: string
  /** The dominant colour first. */
  palette: StylePaletteColour[]
  valueSaturation: string
  texture: string
  detailDensity: string
  shapeLanguage: string
  composition: string
  /** For photographic styles. */
  camera: string | null
  influences: string
  mood: string
  /** What differs from image to image. */
  varies: string
  /** Subjects that the source images repeat and new images shouldn't. */
  recurringMotifs: string[]
}

/** What is made of some images. */
export interface StyleWork {
  status: 'analyzing' | 'generating' | 'done' | 'error'
  error: string | null
  name: string
  summary: string
  sourceFileNames: string[]
  /** What the user wants the style to be about. */
  focus: string
  dna: StyleDna | null
  directive: string
  compositionHint: string
  consistency: string
  /** Numbers of the source images that don't fit, counted from 1. */
  outliers: number[]
  sheetPrompt: string
  /** The picture in four quadrants that carries the style into a generation. */
  sheetFileName: string | null
  sheetModelId: string | null
  analysisModelId: string | null
  analysisRaw: string | null
}

export interface Style extends StyleWork {
  id: string
  /** What a finished style is being made anew as. It takes over once it has its sheet; a failed one can be taken up again. */
  attempt: StyleWork | null
  createdAt: number
  updatedAt: number
}

/** What is being made, or was made last. */
export function styleWork(style: Style): StyleWork {
  return style.attempt ?? style
}

export function isStyleInWork(style: Style): boolean {
  const { status } = styleWork(style)
  return status === 'analyzing' || status === 'generating'
}

export type ReadyStyle = Style & { status: 'done'; sheetFileName: string }

/** Only a finished style with a sheet can be used in a generation. */
export function isReadyStyle(style: Style): style is ReadyStyle {
  return style.status === 'done' && Boolean(style.sheetFileName)
}

export function isPhotographic(type: StyleType): boolean {
  return type === 'photo' || type === '3d'
}

const SHEET_COMES_LAST = 'STYLE REFERENCE: the last attached image is a style sheet'

/** Whether the last reference of an image that was ordered with this prompt is the sheet of a style. */
export function tellsOfStyleSheet(fullPrompt: string | null): boolean {
  return fullPrompt?.includes(SHEET_COMES_LAST) ?? false
}

/** Tells an image model how to read the style sheet, which must be the last of its references. */
export function sheetReading(type: StyleType): string {
  const closeUp = isPhotographic(type) ? 'surface, grain and light' : 'line and texture'
  return `${SHEET_COMES_LAST} in four quadrants: top-left the palette with colour proportions, top-right a close-up of ${closeUp}, bottom-left a lighting and form study, bottom-right a sample subject. Take only style from it: medium, line, texture, lighting and colour. Render one single full-bleed image of the requested subject, with no grid, no quadrants, no palette blocks, no sphere, cube or cloth, and no copy of the sample subject.`
}

export const STYLE_OVER_BRAND =
  'The saved style decides technique and finish; the brand only steers content and mood.'

/** What a brand and a style add to an image prompt, in the order in which models read it. */
export function joinLooks(brand: string | null | undefined, style: string | null | undefined): string[] {
  return [brand, brand && style && STYLE_OVER_BRAND, style].filter((text): text is string => Boolean(text))
}

/** What a style adds to the prompt of an image. */
export function buildStyleLayer(style: {
  dna?: Partial<Pick<StyleDna, 'type' | 'recurringMotifs'>> | null
  directive: string
  compositionHint: string
}): string {
  const motifs = style.dna?.recurringMotifs?.filter(Boolean).join(', ')
  return [
    sheetReading(style.dna?.type ?? 'illustration'),
    style.directive && `STYLE: ${style.directive}`,
    style.compositionHint && `Composition, only where the request sets none: ${style.compositionHint}`,
    motifs && `Leave out ${motifs} unless the request asks for them.`,
  ]
    .filter(Boolean)
    .join('\n')
}
