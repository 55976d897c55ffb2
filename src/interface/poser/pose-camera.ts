import type { PoseMode } from '#shared/poser/pose-prompt.ts'
import { clampFinite, finiteOr, type Xyz, xyz } from '#shared/poser/pose-values.ts'
import type { ReposerData } from '#shared/poser/reposer-data.ts'

/** Field of view in degrees, and how near the figure looks. */
export const REPOSER_LENS = {
  FOV_MIN: 8,
  FOV_MAX: 140,
  BASE_FOV: 45,
  ZOOM_MIN: 0.5,
  ZOOM_MAX: 2.5,
  ZOOM_STEP: 0.05,
} as const

/** What every camera looks at. */
export const CAMERA_TARGET = xyz(0, 0.95, 0)
/** How far away the camera is with the usual lens and a zoom of 1. */
const CAMERA_DISTANCE: Record<PoseMode, number> = { person: 3.4, hand: 2.9 }

/** Beyond it nothing is seen. No lens and zoom lead so far. */
export const CAMERA_FARTHEST = 100

export type ViewPresetId = 'front' | 'threeQuarter' | 'side' | 'back'

/** Where the camera goes, seen from the figure. */
export const VIEW_PRESETS: Record<ViewPresetId, { icon: string; direction: Xyz }> = {
  front: { icon: 'i-ph-user-focus', direction: xyz(0, 0.06, 1) },
  threeQuarter: { icon: 'i-ph-perspective', direction: xyz(0.72, 0.1, 0.78) },
  side: { icon: 'i-ph-arrow-line-right', direction: xyz(1, 0.06, 0) },
  back: { icon: 'i-ph-arrow-u-down-left', direction: xyz(0, 0.06, -1) },
}

/** A figure's data once it has been looked at. */
export type SeenData = ReposerData & { camera: Xyz }

/** As the figure was last seen, else from the front. Person and hand share one camera. */
export function withCamera(data: ReposerData): SeenData {
  const { camera, mode } = data
  const fov = clampFov(data.fov)
  const distance = camera ? lengthOf(fromTarget(camera)) : 0
  if (!camera || distance < 0.000_001 || distance > CAMERA_FARTHEST) {
    return seenFrom({ ...data, fov, zoom: clampZoom(data.zoom) }, xyz(0, 0.15, CAMERA_DISTANCE[mode]))
  }
  return { ...data, fov, zoom: clampZoom((CAMERA_DISTANCE[mode] * lensFactor(fov)) / distance), camera }
}

/** Another lens moves the camera, so that the figure stays as large as it is. */
export function withFov(data: SeenData, chosen: number): SeenData {
  const fov = clampFov(chosen)
  const closer = lensFactor(fov) / lensFactor(data.fov)
  return { ...data, fov, camera: atTarget(fromTarget(data.camera), closer) }
}

export function withZoom(data: SeenData, zoom: number): SeenData {
  return seenFrom({ ...data, zoom: clampZoom(zoom) }, fromTarget(data.camera))
}

export function seenFrom(data: ReposerData, direction: Xyz): SeenData {
  const length = lengthOf(direction)
  const distance = (CAMERA_DISTANCE[data.mode] / data.zoom) * lensFactor(data.fov)
  const camera = length > 0 ? atTarget(direction, distance / length) : atTarget(xyz(0, 0, 1), distance)
  return { ...data, camera }
}

/** How much further away than the usual lens one must be to show the figure as large. */
function lensFactor(fov: number): number {
  const halfHeight = (degrees: number) => Math.tan((degrees * Math.PI) / 360)
  return halfHeight(REPOSER_LENS.BASE_FOV) / halfHeight(fov)
}

function clampFov(value: unknown): number {
  const fov = finiteOr(value, 0) || REPOSER_LENS.BASE_FOV
  return clampFinite(fov, REPOSER_LENS.FOV_MIN, REPOSER_LENS.FOV_MAX)
}

function clampZoom(value: unknown): number {
  const zoom = finiteOr(value, 1)
  return zoom > 0 ? clampFinite(zoom, REPOSER_LENS.ZOOM_MIN, REPOSER_LENS.ZOOM_MAX) : 1
}

function fromTarget({ x, y, z }: Xyz): Xyz {
  return xyz(x - CAMERA_TARGET.x, y - CAMERA_TARGET.y, z - CAMERA_TARGET.z)
}

function atTarget({ x, y, z }: Xyz, factor: number): Xyz {
  return xyz(CAMERA_TARGET.x + x * factor, CAMERA_TARGET.y + y * factor, CAMERA_TARGET.z + z * factor)
}

function lengthOf({ x, y, z }: Xyz): number {
  return Math.hypot(x, y, z)
}
