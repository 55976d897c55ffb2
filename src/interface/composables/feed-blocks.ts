import type { GenerationRecord } from '#shared/generation-records.ts'

/** One image as the interface shows it: a tile of the feed, and what the image detail drawer opens. */
export interface FeedBlock {
  /** The generation record's id; for a bare file its name or another key. */
  id: string
  /** A short caption. */
  label: string
  thumbSrc?: string
  generation?: FeedGeneration
  /** For a block that stands for a file of the library. */
  fileInfo?: FeedFileInfo
}

export interface FeedFileInfo {
  fileName: string
  size?: number
  modifiedAt?: number
  isFavorite?: boolean
  brandIds?: string[]
}

/** What the screens show of a generation record. */
export interface FeedGeneration extends Pick<
  GenerationRecord,
  | 'status'
  | 'prompt'
  | 'fullPrompt'
  | 'sceneNotes'
  | 'keyColorDecision'
  | 'modelId'
  | 'createdAt'
  | 'fileName'
  | 'referenceFileNames'
  | 'error'
  | 'aspectRatio'
  | 'recipeId'
  | 'recipeTitle'
  | 'userPrompt'
  | 'brandIds'
  | 'orchestrationId'
  | 'errorCategory'
  | 'promptBar'
> {
  /** As the catalogue names the model; its id when the catalogue doesn't know it. */
  modelName: string
}
