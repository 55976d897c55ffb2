import type { GenerationRecord } from '#shared/generation/generation-records.ts'
import { textStart } from '#shared/records.ts'
import { mediaThumbUrl } from '#interface/media/media-urls.ts'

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
  | 'resolution'
  | 'recipeId'
  | 'recipeTitle'
  | 'userPrompt'
  | 'brandIds'
  | 'orchestrationId'
  | 'errorCategory'
  | 'promptBar'
  | 'hasStyleSheet'
  | 'modelDownload'
> {
  /** As the catalogue names the model; its id when the catalogue doesn't know it. */
  modelName: string
}

const LABEL_LENGTH = 24

/** `modelNames`: what the catalogue calls each model. */
export function feedBlockOf(record: GenerationRecord, modelNames: ReadonlyMap<string, string>): FeedBlock {
  const caption = record.recipeTitle?.trim() || record.userPrompt?.trim() || record.prompt
  const isShown = record.status === 'completed' && record.fileName !== null
  return {
    id: record.id,
    label: shortLabel(caption.trim()),
    ...(isShown && { thumbSrc: mediaThumbUrl(record.fileName ?? '') }),
    generation: feedGenerationOf(record, modelNames),
  }
}

function shortLabel(caption: string): string {
  return caption && caption.length <= LABEL_LENGTH ? caption : `${textStart(caption, LABEL_LENGTH)}…`
}

export function feedGenerationOf(
  record: GenerationRecord,
  modelNames: ReadonlyMap<string, string>,
): FeedGeneration {
  return {
    status: record.status,
    prompt: record.prompt,
    fullPrompt: record.fullPrompt,
    sceneNotes: record.sceneNotes,
    keyColorDecision: record.keyColorDecision,
    modelId: record.modelId,
    modelName: modelNames.get(record.modelId) ?? record.modelId,
    createdAt: record.createdAt,
    fileName: record.fileName,
    referenceFileNames: record.referenceFileNames,
    error: record.error,
    aspectRatio: record.aspectRatio,
    resolution: record.resolution,
    recipeId: record.recipeId,
    recipeTitle: record.recipeTitle,
    userPrompt: record.userPrompt,
    brandIds: record.brandIds,
    orchestrationId: record.orchestrationId,
    errorCategory: record.errorCategory,
    promptBar: record.promptBar,
    ...(record.hasStyleSheet && { hasStyleSheet: true }),
    ...(record.modelDownload && { modelDownload: record.modelDownload }),
  }
}
