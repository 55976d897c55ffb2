import type { GenerationBatchRequest } from '#bridge/generation.ts'
import { firstTierModelId } from '#main/core/maker/model-tiers.ts'
import { failureOf } from '#main/media/failure.ts'
import { askLanguageModel } from '#main/spending/models/language-model.ts'
import { type GenerationSource, normalizeGenerationSource } from '#shared/generation/generation-records.ts'
import { MAX_REFERENCE_IMAGES } from '#shared/generation/generation-rules.ts'
import { normalizeSceneNotes, SCENE_THINK_SYSTEM } from '#shared/generation/scene-notes.ts'
import { creativeStores } from './creative-stores.ts'
import { normalizeReferencePayload } from './generation-references.ts'

const SCENE_THINK_TIMEOUT_MS = 45_000
/** Small enough to keep the wait before a batch short. */
const SCENE_THINK_IMAGE_BOX = 768
const CACHE_LIMIT = 50

export interface SceneCheck {
  prompt: string
  referenceFileNames: string[]
  source: GenerationSource
  brandIds?: string[] | null | undefined
  orchestrationId?: number | null | undefined
}

/**
 * What the image model should take from each reference and what it should leave out. Null when the user didn't ask
 * for the check, when there is nothing to say, and when the check fails: it never stops a generation.
 */
export async function sceneNotesForGeneration(request: GenerationBatchRequest): Promise<string | null> {
  const prompt = typeof request.prompt === 'string' ? request.prompt.trim() : ''
  if (request.think !== true || !prompt) return null
  const referenceFileNames = referencesOf(request)
  if (referenceFileNames.length === 0) return null
  try {
    return await thinkScene({
      prompt,
      referenceFileNames,
      source: normalizeGenerationSource(request.source),
      brandIds: request.brandIds,
      orchestrationId: request.orchestrationId,
    })
  } catch (error) {
    console.warn('[scene-think] check failed, generating without notes:', failureOf(error).error)
    return null
  }
}

/** Pending and finished checks, oldest first: the same prompt with the same references is checked once. */
const checks = new Map<string, Promise<string | null>>()

export function thinkScene(check: SceneCheck): Promise<string | null> {
  const modelId = firstTierModelId('tier_fast')
  const key = JSON.stringify([modelId, check.prompt, check.referenceFileNames])
  const earlier = checks.get(key)
  if (earlier) return earlier
  const notes = runSceneThink(modelId, check)
  remember(key, notes)
  notes.catch(() => {
    if (checks.get(key) === notes) checks.delete(key)
  })
  return notes
}

export function remember(key: string, notes: Promise<string | null>): void {
  checks.set(key, notes)
  const [oldest] = checks.keys()
  if (checks.size > CACHE_LIMIT && oldest !== undefined) checks.delete(oldest)
}

export function runSceneThink(modelId: string, check: SceneCheck): Promise<string | null> {
  const { prompt, referenceFileNames, source, brandIds, orchestrationId } = check
  const references = referenceFileNames.map((_, index) => `Ref ${index + 1}`).join(', ')
  return askLanguageModel(
    {
      kind: 'analysis',
      modelId,
      source,
      prompt,
      referenceFileNames,
      taskKey: 'scene-think',
      taskLabel: 'Scene check',
      brandIds,
      orchestrationId,
      forImage: true,
    },
    {
      system: SCENE_THINK_SYSTEM,
      user: `User prompt:\n${prompt}\n\nReference images attached below, in order: ${references}.`,
      attachments: referenceFileNames.map((fileName) => ({
        kind: 'image',
        fileName,
        maxDimension: SCENE_THINK_IMAGE_BOX,
      })),
      timeoutMs: SCENE_THINK_TIMEOUT_MS,
    },
    normalizeSceneNotes,
  )
}

/** A character's sheets come first. Whatever is wrong with the references, the batch itself will say so. */
function referencesOf(request: GenerationBatchRequest): string[] {
  try {
    const { referenceFileNames } = creativeStores().resolveGenerationCharacter(request)
    const wanted = Array.isArray(referenceFileNames) ? [...new Set(referenceFileNames)] : []
    const references = normalizeReferencePayload(wanted.slice(0, MAX_REFERENCE_IMAGES))
    return references.ok ? references.names : []
  } catch {
    return []
  }
}
