import { resolveBrandEssence } from '#main/brands/brand-essence.ts'
import { getAdminModelById, listAdminModels } from '#main/core/maker/admin-models.ts'
import { type PreparedBatchRequest, startGenerationBatch } from '#main/generation/generation-batch.ts'
import { keyColorForOrder } from '#main/generation/key-color-choice.ts'
import { checkRemovalPossible } from '#main/media/worker-client.ts'
import { getActiveOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { checkCurrentSendConditions } from '#main/spending/account/spend-guard.ts'
import { MCP_GENERATION_MAX_COUNT, MCP_GENERATION_PROMPT_MAX_CHARS } from '#shared/control/request-limits.ts'
import { CUTOUT_QUALITY } from '#shared/media/cutout-recipe.ts'
import { trimmedText } from '#shared/records.ts'
import { buildStyleLayer, joinLooks } from '#shared/styles/styles.ts'
import {
  answeringBody,
  orRefuse,
  refuseByGuard,
  Refusal,
  refuseOverMcpRate,
  refuseOverTextLimit,
  str3,
} from './answers.ts'
import { describeLook, gatherReferences, type Look, readLook } from './image-look.ts'
import { fitImageSettings } from './image-settings.ts'
import { broadcastGenerationStarted } from './window-follows.ts'

/**
 * Orders images as the prompt box does. What can be refused is refused before anything is bought: the essence of a brand
 * and the choice of a key colour cost something too.
 */
export const routeGenerate = answeringBody(async (body, { response }) => {
  if (refuseOverTextLimit(response, body, ['prompt', 'fullPrompt'], MCP_GENERATION_PROMPT_MAX_CHARS)) return
  const prompt = trimmedText(body['prompt'])
  if (!prompt) throw new Refusal(400, 'prompt is required.')
  const modelId = str3(body, 'modelId') || defaultModelId()
  if (!modelId) throw new Refusal(400, 'No model available. Enable a model in the app.')
  const model = getAdminModelById(modelId)
  const { settings, changes } = fitImageSettings(body, model)
  const look = readLook(body, modelId)
  const references = await gatherReferences(body, look, modelId)
  if (refuseOverMcpRate(response)) return

  const transparent = body['transparentBackground'] === true
  const order: PreparedBatchRequest = {
    ...settings,
    prompt: String(body['prompt']),
    modelId,
    outputFormat: transparent || body['outputFormat'] === 'png' ? 'png' : 'jpg',
    count: imageCount(body['count']),
    referenceFileNames: references.fileNames,
    ownReferenceCount: references.own.length,
    brandIds: look.brand ? [look.brand.id] : [],
    characterId: look.character?.id ?? null,
    styleId: look.style?.id ?? null,
    transparentNative: transparent && model?.supportsTransparency === true,
    source: 'mcp',
  }
  requireSendable(order, references.count)
  const needsRemoval = transparent && !order.transparentNative
  if (needsRemoval) {
    await orRefuse('The background can not be removed.', () => checkRemovalPossible(CUTOUT_QUALITY))
  }
  const fullPrompt = await writeFullPrompt(prompt, look)
  if (fullPrompt) order.fullPrompt = fullPrompt
  if (needsRemoval) {
    if (refuseOverMcpRate(response)) return
    const subject = { prompt: fullPrompt ?? prompt, brandIds: order.brandIds, source: 'mcp' } as const
    const { color, decision } = await keyColorForOrder(subject)
    order.transparentBgColor = color
    order.keyColorDecision = decision
  }

  const started = startGenerationBatch(order)
  if (!started.ok) throw refuseByGuard({ ...started, message: started.error })
  const { jobIds } = started
  for (const id of jobIds) broadcastGenerationStarted(id)
  return {
    jobId: jobIds[0],
    jobIds,
    modelId,
    count: jobIds.length,
    ...changes,
    ...describeLook(look),
    ...(references.own.length > 0 && { references: references.own }),
    ...(transparent && {
      transparentBackground: order.transparentNative
        ? { native: true }
        : { keyColor: order.transparentBgColor },
    }),
  }
})

/** The first that the user has switched on. */
export function defaultModelId(): string | null {
  return listAdminModels().find(({ isEnabled }) => isEnabled)?.id ?? null
}

function imageCount(wanted: unknown): number {
  return Math.min(MCP_GENERATION_MAX_COUNT, Math.max(1, Math.floor(Number(wanted)) || 1))
}

/** What the order itself would be refused for, before it has cost anything. */
function requireSendable(order: PreparedBatchRequest, referenceCount: number): void {
  const conditions = checkCurrentSendConditions({
    source: 'mcp',
    modelId: order.modelId,
    hasApiKey: getActiveOpenRouterKey() !== null,
    outputFormat: order.outputFormat === 'png' ? 'png' : 'jpg',
    referenceCount,
  })
  if (!conditions.ok) throw refuseByGuard(conditions)
}

/** What the model reads instead of the prompt; null when brand and style have nothing to add. */
async function writeFullPrompt(prompt: string, { brand, style }: Look): Promise<string | null> {
  const answer = brand && (await resolveBrandEssence(brand))
  if (answer && !answer.ok) throw new Refusal(502, answer.error)
  const layers = joinLooks(answer?.essence, style && buildStyleLayer(style))
  return layers.length > 0 ? [prompt, ...layers].join('\n\n') : null
}
