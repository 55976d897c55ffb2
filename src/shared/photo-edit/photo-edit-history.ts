import type { PhotoEditFrame, PhotoEditRegion } from './photo-edit.ts'

/** One state of an edited photo. The first one of a history is the source file itself. */
export interface PhotoEditVersion {
  /** The request that asked for it chose this id. */
  id: string
  editId: string
  /** The version it was made from. Null for the source. */
  parentVersionId: string | null
  /** Null until it is completed. */
  fileName: string | null
  /** What the model drew, before it was blended into the photo. */
  rawFileName: string | null
  regions: PhotoEditRegion[]
  /** Set when the canvas was enlarged. */
  frame: PhotoEditFrame | null
  modelId: string | null
  /** The model also changed what it wasn't asked to change, or its picture couldn't be blended in. */
  drift: boolean
  generatedImageId: string | null
  /** What made it without an image model: one of `PHOTO_EDIT_TOOLS`. */
  tool: string | null
  status: PhotoEditStatus
  error: string | null
  createdAt: number
}

export type PhotoEditStatus = 'processing' | 'completed' | 'failed'

/** All versions of a photo, the oldest first. */
export interface PhotoEditHistory {
  id: string
  sourceFileName: string
  versions: PhotoEditVersion[]
}

/** A recently edited photo. */
export interface PhotoEditSummary {
  id: string
  sourceFileName: string
  latestFileName: string
  /** Completed versions, the source not counted. */
  edits: number
  updatedAt: number
  processing: boolean
}
