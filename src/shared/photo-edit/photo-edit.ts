import { failure } from '../failures.ts'
import { type AdminModel, referenceLimit } from '../maker/admin-models.ts'
import { PICTURE_KINDS } from '../media/picture-kinds.ts'
import { isFiniteNumber, isRecord, textStart, trimmedText } from '../records.ts'
import { SHADER_EFFECTS } from './shader-effects.ts'

export const PHOTO_EDIT_TASK_KEY = 'photo-edit'
/** Working files in the media folder that the library doesn't show. */
export const PHOTO_EDIT_INTERNAL_PREFIX = PICTURE_KINDS.photoEditWork.prefix
export const PHOTO_EDIT_MODEL_TIER = 'tier_edit_graphics'

export const PHOTO_EDIT_MAX_REGIONS = 5
export const PHOTO_EDIT_INSTRUCTION_LIMIT = 2000
/** As parts of the photo. */
export const PHOTO_EDIT_MIN_REGION = 0.005
export const PHOTO_EDIT_MIN_LASSO_POINTS = 3
export const PHOTO_EDIT_MAX_LASSO_POINTS = 400
/** Of a photo, a reference and an expanded canvas. */
export const PHOTO_EDIT_MAX_PIXELS = 25_000_000
/** The photo takes at least this part of an expanded canvas, on each side. */
export const PHOTO_EDIT_MIN_FRAME = 0.1
/** Above this a canvas is as large as the photo. */
const WHOLE_CANVAS = 0.999
const REFERENCE_NAME_MAX = 255

export const PHOTO_EDIT_EXPAND_INSTRUCTION = 'Fill this empty canvas by extending the surrounding scene.'
const PLACE_REFERENCE_INSTRUCTION = 'Place what the reference shows into this region.'

/** By the number of the group. The names are the words that models are told. */
export const PHOTO_EDIT_COLORS = [
  { hex: '#ef4444', name: 'red' },
  { hex: '#3b82f6', name: 'blue' },
  { hex: '#22c55e', name: 'green' },
  { hex: '#f59e0b', name: 'amber' },
  { hex: '#a855f7', name: 'purple' },
] as const

export const PHOTO_EDIT_SHADER_TOOLS: readonly string[] = SHADER_EFFECTS.map(({ id }) => `shader-${id}`)
/** What makes a version without an image model. */
export const PHOTO_EDIT_TOOLS: readonly string[] = [
  'cutout',
  'upscale-2',
  'upscale-4',
  ...PHOTO_EDIT_SHADER_TOOLS,
]

export function isPhotoEditTool(value: unknown): value is string {
  return PHOTO_EDIT_TOOLS.some((tool) => tool === value)
}

export type LassoPoint = [x: number, y: number]

export interface PhotoEditBox {
  x: number
  y: number
  w: number
  h: number
}

/** A marked area, in parts of the photo. A lasso's box is the one around its points. */
export interface PhotoEditRegion extends PhotoEditBox {
  points?: LassoPoint[]
  instruction: string
  /** Regions of one group are one numbered edit, drawn with several outlines. */
  group: number
  /** A library image whose content is to be placed here. */
  reference?: string
  /** The edit applies everywhere but here. */
  invert?: true
}

/** The place of the photo inside a larger canvas, in parts of the canvas. */
export interface PhotoEditFrame extends PhotoEditBox {
  /** All of the empty canvas is filled, not only what regions mark. */
  fill: boolean
  instruction?: string
}

export interface PhotoEditGroup {
  group: number
  /** Places of its regions in the list. */
  indexes: number[]
  instruction: string
  reference?: string
  invert?: true
}

/** Null when the canvas isn't larger than the photo. */
export function normalizePhotoEditFrame(value: unknown): PhotoEditFrame | null {
  if (value === undefined || value === null) return null
  if (!isRecord(value)) throw new Error('Invalid canvas.')
  const given = readNumbers(value, ['w', 'h', 'x', 'y'], 'Invalid canvas.')
  const w = clamp(given.w, PHOTO_EDIT_MIN_FRAME, 1)
  const h = clamp(given.h, PHOTO_EDIT_MIN_FRAME, 1)
  if (w > WHOLE_CANVAS && h > WHOLE_CANVAS) return null
  const instruction = textStart(trimmedText(value['instruction']) ?? '', PHOTO_EDIT_INSTRUCTION_LIMIT)
  return {
    x: clamp(given.x, 0, 1 - w),
    y: clamp(given.y, 0, 1 - h),
    w,
    h,
    fill: value['fill'] === true,
    ...(instruction && { instruction }),
  }
}

/** The size of an enlarged canvas: at the photo's own resolution, as far as the pixel limit allows. */
export function photoEditCanvasSize(
  photo: { width: number; height: number },
  frame: PhotoEditBox,
): { width: number; height: number } {
  const [fullWidth, fullHeight] = [photo.width / frame.w, photo.height / frame.h]
  const scale = Math.min(1, Math.sqrt(PHOTO_EDIT_MAX_PIXELS / (fullWidth * fullHeight)))
  const sized = (round: (value: number) => number) => ({
    width: Math.max(1, round(fullWidth * scale)),
    height: Math.max(1, round(fullHeight * scale)),
  })
  const rounded = sized(Math.round)
  return rounded.width * rounded.height > PHOTO_EDIT_MAX_PIXELS ? sized(Math.floor) : rounded
}

/** Throws what is wrong with them. The first region of a group speaks for all of it. */
export function normalizePhotoEditRegions(value: unknown, frame: PhotoEditFrame | null): PhotoEditRegion[] {
  const fewest = frame?.fill ? 0 : 1
  if (!Array.isArray(value) || value.length < fewest || value.length > PHOTO_EDIT_MAX_REGIONS) {
    throw frame ? failure('errors.photo.emptySpace') : new Error('Invalid region count.')
  }
  const regions = value.map(readRegion)
  return regions.map(({ x, y, w, h, points, group }) => {
    const first = regions.find((region) => region.group === group)
    return {
      x,
      y,
      w,
      h,
      ...(points && { points }),
      instruction: groupInstruction(first, frame),
      group,
      ...(first?.reference !== undefined && { reference: first.reference }),
      ...(first?.invert && { invert: true as const }),
    }
  })
}

export interface PhotoEditMarks {
  regions: PhotoEditRegion[]
  frame: PhotoEditFrame | null
}

/** On which somebody still works: words may be missing. Null when they can't be read. */
export function unfinishedPhotoEditMarks(value: unknown): PhotoEditMarks | null {
  if (!isRecord(value) || !Array.isArray(value['regions'])) return null
  try {
    return { regions: value['regions'].map(readRegion), frame: normalizePhotoEditFrame(value['frame']) }
  } catch {
    return null
  }
}

function readRegion(value: unknown, index: number): PhotoEditRegion {
  if (!isRecord(value)) throw new Error('Invalid region.')
  const points = normalizeLassoPoints(value['points'])
  const box = regionBox(value, points)
  const instruction = trimmedText(value['instruction']) ?? ''
  const reference = normalizeRegionReference(value['reference'])
  assertPhotoEditGroup(value['group'])
  if (box.w < PHOTO_EDIT_MIN_REGION || box.h < PHOTO_EDIT_MIN_REGION)
    throw failure('errors.photo.regionTooSmall')
  if (instruction.length > PHOTO_EDIT_INSTRUCTION_LIMIT) throw new Error('Invalid region instruction.')
  return {
    ...box,
    ...(points && { points }),
    instruction,
    group: photoEditRegionGroup(value, index),
    ...(reference !== undefined && { reference }),
    ...(value['invert'] === true && { invert: true }),
  }
}

function normalizeLassoPoints(value: unknown): LassoPoint[] | undefined {
  if (value === undefined || value === null) return undefined
  const isLasso =
    Array.isArray(value) &&
    value.length >= PHOTO_EDIT_MIN_LASSO_POINTS &&
    value.length <= PHOTO_EDIT_MAX_LASSO_POINTS &&
    value.every((point) => Array.isArray(point) && point.length === 2 && point.every(isFiniteNumber))
  if (!isLasso) throw new Error('Invalid lasso.')
  return value.map(([x, y]): LassoPoint => [clamp(x, 0, 1), clamp(y, 0, 1)])
}

function regionBox(region: Record<string, unknown>, points: LassoPoint[] | undefined): PhotoEditBox {
  if (points) return photoEditBounds(points)
  const given = readNumbers(region, ['x', 'y', 'w', 'h'], 'Invalid region coordinates.')
  const x = clamp(given.x, 0, 1)
  const y = clamp(given.y, 0, 1)
  return { x, y, w: Math.min(clamp(given.w, 0, 1), 1 - x), h: Math.min(clamp(given.h, 0, 1), 1 - y) }
}

/** The box around the points. */
export function photoEditBounds(points: readonly LassoPoint[]): PhotoEditBox {
  const xs = points.map(([x]) => x)
  const ys = points.map(([, y]) => y)
  const [x, y] = [Math.min(...xs), Math.min(...ys)]
  return { x, y, w: Math.max(...xs) - x, h: Math.max(...ys) - y }
}

function normalizeRegionReference(value: unknown): string | undefined {
  if (value === undefined || value === null) return undefined
  if (typeof value !== 'string' || !value.trim() || value.length > REFERENCE_NAME_MAX) {
    throw new Error('Invalid region reference.')
  }
  return value
}

function assertPhotoEditGroup(value: unknown): void {
  if (value !== undefined && value !== null && !isGroup(value)) throw new Error('Invalid region colour.')
}

function isGroup(value: unknown): value is number {
  return Number.isInteger(value) && Number(value) >= 0 && Number(value) < PHOTO_EDIT_COLORS.length
}

/** Regions without a group of their own take the colours in turn. */
export function photoEditRegionGroup(region: { group?: unknown }, index: number): number {
  return isGroup(region.group) ? region.group : index % PHOTO_EDIT_COLORS.length
}

function groupInstruction(first: PhotoEditRegion | undefined, frame: PhotoEditFrame | null): string {
  if (first?.instruction) return first.instruction
  if (first?.reference !== undefined) return PLACE_REFERENCE_INSTRUCTION
  if (frame) return PHOTO_EDIT_EXPAND_INSTRUCTION
  throw new Error('Invalid region instruction.')
}

/** As somebody typed them: without the words that stand in where there were none. */
export function typedPhotoEditRegions(regions: readonly PhotoEditRegion[]): PhotoEditRegion[] {
  const standIns = [PLACE_REFERENCE_INSTRUCTION, PHOTO_EDIT_EXPAND_INSTRUCTION]
  return regions.map((region) =>
    standIns.includes(region.instruction) ? { ...region, instruction: '' } : region,
  )
}

/** The numbered edits of a request, in the order of their numbers. */
export function photoEditGroups(regions: readonly PhotoEditRegion[]): PhotoEditGroup[] {
  const groups = new Map<number, PhotoEditGroup>()
  for (const [index, region] of regions.entries()) {
    const group = photoEditRegionGroup(region, index)
    const known = groups.get(group)
    if (known) known.indexes.push(index)
    else {
      const { instruction, reference, invert } = region
      groups.set(group, {
        group,
        indexes: [index],
        instruction,
        ...(reference !== undefined && { reference }),
        ...(invert && { invert }),
      })
    }
  }
  return [...groups.values()].toSorted((a, b) => a.group - b.group)
}

/** Each reference once, with the groups that use it: the order in which models see them. */
export function photoEditReferences(
  regions: readonly PhotoEditRegion[],
): { fileName: string; groups: number[] }[] {
  const references = new Map<string, number[]>()
  for (const { reference, group } of photoEditGroups(regions)) {
    if (reference !== undefined) references.set(reference, [...(references.get(reference) ?? []), group])
  }
  return Array.from(references, ([fileName, groups]) => ({ fileName, groups }))
}

/** What a model gets to see: the photo, the map of the regions and the references. */
export function photoEditImageCount(regions: readonly PhotoEditRegion[]): number {
  return 2 + photoEditReferences(regions).length
}

export function photoEditModelAllowed(
  { isEnabled, supportedParameters }: Pick<AdminModel, 'isEnabled' | 'supportedParameters'>,
  imageCount = 2,
): boolean {
  return isEnabled && referenceLimit(supportedParameters) >= imageCount
}

/** Error texts that the page reads as codes: it shows sentences of its own with the numbers in them. */
export function photoEditTooManyPixels(width: number, height: number): string {
  return `photo-edit-too-many-pixels:${width}x${height}`
}

export function photoEditFileTooLarge(bytes: number): string {
  return `photo-edit-file-too-large:${bytes}`
}

function readNumbers<Key extends string>(
  record: Record<string, unknown>,
  keys: readonly Key[],
  complaint: string,
): Record<Key, number> {
  if (!keys.every((key) => isFiniteNumber(record[key]))) throw new Error(complaint)
  return record as Record<Key, number>
}

function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value))
}
