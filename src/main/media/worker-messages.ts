import type { Rgb } from '#shared/colors.ts'
import type { UpscaleScale } from '#shared/media/upscale-recipe.ts'

/** Remove the background of an image. */
export interface WorkerRunRequest {
  type: 'run'
  id: number
  modelPath: string
  /** The path of its file, or its bytes. */
  source: string | Uint8Array
  autoCrop: boolean
  /** Look at the subject a second time, from nearer. */
  refine: boolean
  /** The plain background that a generated image was painted on, if any. */
  keyColor: Rgb | null
}

/** Enlarge an image file. */
export interface WorkerUpscaleRequest {
  type: 'upscale'
  id: number
  modelPath: string
  sourcePath: string
  scale: UpscaleScale
}

export type WorkerRequest = WorkerRunRequest | WorkerUpscaleRequest

export type EncodedFormat = 'png' | 'webp' | 'jpeg'

export interface WorkerImage {
  /** The encoded image. A cut-out is always PNG; an enlarged image is what `format` says. */
  png: Uint8Array
  width: number
  height: number
  format?: EncodedFormat
}

export interface WorkerFailure {
  ok: false
  error: string
  /** Set by the main process when the worker ended by itself. */
  crashed?: boolean
}

export type WorkerAnswer = ({ ok: true } & WorkerImage) | WorkerFailure

/** The one message that comes back for each request. */
export type WorkerResult = { type: 'result'; id: number } & WorkerAnswer
