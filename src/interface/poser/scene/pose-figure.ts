import type { Camera, Mesh, Object3D } from 'three'
import type { ReposerData } from '#shared/poser/reposer-data.ts'
import type { Aim, Pull } from './pulling.ts'
import type { TurnRing } from './turn-ring.ts'

/** A dot that shows where something can be taken hold of. */
export interface HandleSpec {
  /** The grip that it belongs to. */
  grip: string
  color: number
  size: number
  follows: () => Object3D
}

/** The data of a figure without light and camera. */
export type PoseOnly = Partial<Pick<ReposerData, 'person' | 'hand'>>

/** What stands on the stage. Nobody else needs to know whether it is a person or a hand. */
export interface PoseFigure {
  object: Object3D
  read: () => PoseOnly
  apply: (data: ReposerData) => void
  createTurnRing?: () => TurnRing
  /** Parts of the body that can be pulled. */
  grips: () => readonly Mesh[]
  handles: readonly HandleSpec[]
  /** Null when there is nothing to pull from here. With `mirror`, the other side does the same. */
  grab: (grip: string, aim: Aim, mirror: boolean) => Pull | null
  /** What a model reads beside the picture. */
  describe: (camera: Camera) => string
}
