/*
 * Fills a whole generation record from the few facts that a screen has at the start, so that code
 * written for full records can take it. The poll also builds its timed-out record on top of it.
 */
import type { GenerationRecord } from '#shared/generation/generation-records.ts'

/** What a screen knows of a generation that it started. */
export type GenerationSeed = Pick<
  GenerationRecord,
  'prompt' | 'modelId' | 'aspectRatio' | 'outputFormat' | 'createdAt' | 'referenceFileNames'
>

/** Stands for the main process's own record until that has been read. */
export function startedGeneration(id: string, seed: GenerationSeed): GenerationRecord {
  // While the status is 'processing', `settledAt` stays null and `updatedAt` equals `createdAt`.
  // Whoever spreads this into a settled record has to set both anew, as `timedOut` does.
  return {
    id,
    status: 'processing',
    prompt: seed.prompt,
    fullPrompt: null,
    sceneNotes: null,
    keyColorDecision: null,
    modelId: seed.modelId,
    aspectRatio: seed.aspectRatio,
    resolution: null,
    outputFormat: seed.outputFormat,
    fileName: null,
    referenceFileNames: seed.referenceFileNames,
    recipeId: null,
    recipeTitle: null,
    userPrompt: null,
    error: null,
    createdAt: seed.createdAt,
    updatedAt: seed.createdAt,
    kind: 'image',
    taskKey: null,
    taskLabel: null,
    costUsd: null,
    promptTokens: null,
    completionTokens: null,
    openrouterGenerationId: null,
    source: 'ui',
    brandIds: [],
    orchestrationId: null,
    promptBar: null,
    errorCategory: null,
    costSource: null,
    orderId: null,
    attempt: 1,
    settledAt: null,
  }
}
