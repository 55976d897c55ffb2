import {
  type LassoPoint,
  PHOTO_EDIT_COLORS,
  PHOTO_EDIT_MAX_LASSO_POINTS,
  PHOTO_EDIT_MIN_LASSO_POINTS,
  PHOTO_EDIT_MIN_REGION,
  type PhotoEditBox,
  type PhotoEditFrame,
  type PhotoEditRegion,
  photoEditBounds,
  photoEditRegionGroup,
} from '#shared/photo-edit/photo-edit.ts'

/** By the edges that they move. */
export const HANDLES = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w'] as const
export type Handle = (typeof HANDLES)[number]

export const HANDLE_CURSORS: Record<Handle, string> = {
  nw: 'nwse-resize',
  se: 'nwse-resize',
  ne: 'nesw-resize',
  sw: 'nesw-resize',
  n: 'ns-resize',
  s: 'ns-resize',
  e: 'ew-resize',
  w: 'ew-resize',
}

/** The whole canvas, as long as it isn't larger than the photo. */
export const FULL_CANVAS: PhotoEditBox = { x: 0, y: 0, w: 1, h: 1 }

export function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value))
}

/** The region as it was when it was grasped, after the pointer's way. Without a handle it moves as a whole. */
export function moveResizeRegion(
  held: PhotoEditRegion,
  dx: number,
  dy: number,
  handle: Handle | null,
): PhotoEditRegion {
  const right = held.x + held.w
  const bottom = held.y + held.h
  if (handle === null) {
    return withBox(held, {
      ...held,
      x: clamp(held.x + dx, 0, 1 - held.w),
      y: clamp(held.y + dy, 0, 1 - held.h),
    })
  }
  const least = PHOTO_EDIT_MIN_REGION
  const x = handle.includes('w') ? clamp(held.x + dx, 0, right - least) : held.x
  const y = handle.includes('n') ? clamp(held.y + dy, 0, bottom - least) : held.y
  const toX = handle.includes('e') ? clamp(right + dx, held.x + least, 1) : right
  const toY = handle.includes('s') ? clamp(bottom + dy, held.y + least, 1) : bottom
  return withBox(held, { x, y, w: toX - x, h: toY - y })
}

/** A lasso's points follow their box. */
function withBox(region: PhotoEditRegion, { x, y, w, h }: PhotoEditBox): PhotoEditRegion {
  const along = (value: number, from: number, size: number) => (size === 0 ? 0 : (value - from) / size)
  const points = region.points?.map(([px, py]): LassoPoint => [
    x + along(px, region.x, region.w) * w,
    y + along(py, region.y, region.h) * h,
  ])
  return { ...region, x, y, w, h, ...(points && { points }) }
}

/** Null when nothing of an area is left. */
export function simplifyLasso(
  drawn: readonly LassoPoint[],
  tolerance: number,
): (PhotoEditBox & { points: LassoPoint[] }) | null {
  const kept = withoutBends(drawn, tolerance)
  const step = Math.ceil(kept.length / PHOTO_EDIT_MAX_LASSO_POINTS)
  const points = kept.filter((_point, index) => index % step === 0)
  return points.length < PHOTO_EDIT_MIN_LASSO_POINTS ? null : { ...photoEditBounds(points), points }
}

/** Leaves out what strays less than the tolerance from a straight line (Ramer, Douglas and Peucker). */
function withoutBends(points: readonly LassoPoint[], tolerance: number): LassoPoint[] {
  const [first, last] = [points[0], points.at(-1)]
  if (points.length < 3 || !first || !last) return [...points]
  let farthest = { index: 0, distance: -1 }
  for (const [index, point] of points.entries()) {
    if (index === 0 || index === points.length - 1) continue
    const distance = distanceToLine(point, first, last)
    if (distance > farthest.distance) farthest = { index, distance }
  }
  if (farthest.distance <= tolerance) return [first, last]
  const before = withoutBends(points.slice(0, farthest.index + 1), tolerance)
  return [...before.slice(0, -1), ...withoutBends(points.slice(farthest.index), tolerance)]
}

function distanceToLine([x, y]: LassoPoint, [ax, ay]: LassoPoint, [bx, by]: LassoPoint): number {
  const [dx, dy] = [bx - ax, by - ay]
  const length = Math.hypot(dx, dy)
  if (length === 0) return Math.hypot(x - ax, y - ay)
  return Math.abs(dy * (x - ax) - dx * (y - ay)) / length
}

/** The first colour that no region has; null when all are used. */
export function nextFreeGroup(regions: readonly PhotoEditRegion[]): number | null {
  const used = new Set(regions.map(photoEditRegionGroup))
  const free = PHOTO_EDIT_COLORS.findIndex((_color, group) => !used.has(group))
  return free === -1 ? null : free
}

/**
 * Gives regions another colour: that of a group that they join, with their words below its own, or one of their own.
 * Every other region's colour is written down, so that it doesn't change when one is removed.
 */
export function regroupRegions(
  regions: readonly PhotoEditRegion[],
  indexes: readonly number[],
  target: number | 'new',
): PhotoEditRegion[] {
  const group = target === 'new' ? nextFreeGroup(regions) : target
  const moved = regions[indexes[0] ?? -1]
  if (group === null || !moved) return [...regions]
  const isMember = (region: PhotoEditRegion, index: number) =>
    !indexes.includes(index) && photoEditRegionGroup(region, index) === group
  const member = target === 'new' ? undefined : regions.find(isMember)
  const shared = {
    instruction: joinWords(member?.instruction ?? '', moved.instruction),
    reference: member?.reference ?? moved.reference,
    invert: (member ?? moved).invert,
  }
  return regions.map((region, index) =>
    indexes.includes(index) || isMember(region, index)
      ? withGroupSettings({ ...region, group }, shared)
      : { ...region, group: photoEditRegionGroup(region, index) },
  )
}

/** Each paragraph once: regions that were apart for a while may still say the same. */
function joinWords(words: string, added: string): string {
  if (!words.trim()) return added
  const known = ['', ...words.split('\n').map((paragraph) => paragraph.trim())]
  return [words, ...added.split('\n').filter((paragraph) => !known.includes(paragraph.trim()))].join('\n')
}

/** What the regions of a group have in common. */
export interface GroupSettings {
  instruction: string
  reference?: string
  invert?: boolean
}

export function withGroupSettings(region: PhotoEditRegion, settings: GroupSettings): PhotoEditRegion {
  const { x, y, w, h, points, group } = region
  const { instruction, reference, invert } = settings
  return {
    x,
    y,
    w,
    h,
    ...(points && { points }),
    instruction,
    group,
    ...(reference && { reference }),
    ...(invert && { invert: true as const }),
  }
}

/** Regions stay with the photo when the canvas around it changes. What no longer lies on the canvas goes. */
export function remapRegions(
  regions: readonly PhotoEditRegion[],
  from: PhotoEditFrame | null,
  to: PhotoEditFrame | null,
): PhotoEditRegion[] {
  const before = from ?? FULL_CANVAS
  const after = to ?? FULL_CANVAS
  const mapped = ([x, y]: LassoPoint): LassoPoint => [
    clamp(after.x + ((x - before.x) / before.w) * after.w, 0, 1),
    clamp(after.y + ((y - before.y) / before.h) * after.h, 0, 1),
  ]
  return regions
    .map((region) => {
      if (region.points) {
        const points = region.points.map(mapped)
        return { ...region, ...photoEditBounds(points), points }
      }
      const { x, y, w, h } = region
      return { ...region, ...photoEditBounds([mapped([x, y]), mapped([x + w, y + h])]) }
    })
    .filter(({ w, h }) => w >= PHOTO_EDIT_MIN_REGION && h >= PHOTO_EDIT_MIN_REGION)
}
