import { isRecord } from '../records.ts'
import { type HandPose, readHandPose } from './hand-pose.ts'
import { type PersonPose, readPersonPose } from './person-pose.ts'
import type { PoseMode } from './pose-prompt.ts'
import { finiteOr, readXyz, type Xyz } from './pose-values.ts'

/** What a node of the canvas keeps of a posed figure, under the key `reposer`. Both poses stay, whichever is shown. */
export interface ReposerData {
  mode: PoseMode
  person: PersonPose | null
  hand: HandPose | null
  /** Where the light comes from, in degrees. */
  light: { azimuth: number; elevation: number }
  /** Field of view in degrees. */
  fov: number
  zoom: number
  /** Where the camera is, once the figure has been shown. */
  camera: Xyz | null
  collapsed: boolean
  /** A small picture of the pose, as a data URL. */
  thumb: string | null
}

export function defaultReposerData(): ReposerData {
  return {
    mode: 'person',
    person: null,
    hand: null,
    light: { azimuth: 135, elevation: 55 },
    fov: 45,
    zoom: 1,
    camera: null,
    collapsed: false,
    thumb: null,
  }
}

export function normalizeReposerData(saved: unknown): ReposerData {
  const initial = defaultReposerData()
  if (!isRecord(saved)) return initial
  const light = isRecord(saved['light']) ? saved['light'] : {}
  // The figure's pose had this name before there were hands.
  const person = readPersonPose(saved['person'] ?? saved['simple'])
  const hand = readHandPose(saved['hand'])
  return {
    mode: saved['mode'] === 'hand' ? 'hand' : 'person',
    person,
    hand,
    light: {
      azimuth: finiteOr(light['azimuth'], initial.light.azimuth),
      elevation: finiteOr(light['elevation'], initial.light.elevation),
    },
    fov: finiteOr(saved['fov'], initial.fov),
    zoom: finiteOr(saved['zoom'], initial.zoom),
    camera: (person || hand) && isRecord(saved['camera']) ? readXyz(saved['camera']) : null,
    collapsed: Boolean(saved['collapsed']),
    thumb: typeof saved['thumb'] === 'string' ? saved['thumb'] : null,
  }
}
