/*
 * Turns an assistant's request into a batch of image jobs. Input, model, settings, look and
 * references are settled first, then the request rate, and only then is the order prepared and
 * started. The full prompt is written through a callback during that preparation, since it may
 * need a brand essence that has yet to be made. The answer names the jobs and tells what was
 * changed or attached.
 */
import type { GenerationBatchRequest } from '#bridge/generation.ts'
import { resolveBrandEssence } from '#main/brands/brand-essence.ts'
import { getAdminModelById, listAdminModels } from '#main/core/maker/admin-models.ts'
import { startGenerationBatch } from '#main/generation/generation-batch.ts'
import { prepareGenerationRequest } from '#main/generation/generation-request.ts'
import { checkModel } from '#main/spending/account/spend-guard.ts'
import { MCP_GENERATION_MAX_COUNT, MCP_GENERATION_PROMPT_MAX_CHARS } from '#shared/control/request-limits.ts'
import { AUTO_KEY_COLOR } from '#shared/generation/key-colors.ts'
import { trimmedText } from '#shared/records.ts'
import { buildStyleLayer, joinLooks } from '#shared/styles/styles.ts'
import {
  answeringBody,
  checkPaidWork,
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

/** Orders images as the prompt box does. */
export const routeGenerate = answeringBody(async (body, { response }) => {
  if (refuseOverTextLimit(response, body, ['prompt', 'fullPrompt'], MCP_GENERATION_PROMPT_MAX_CHARS)) return
  const prompt = trimmedText(body['prompt'])
  if (!prompt) throw new Refusal(400, 'prompt is required.')
  const modelId = str3(body, 'modelId') || defaultModelId()
  if (!modelId) throw new Refusal(400, 'No model available. Enable a model in the app.')
  // What an unknown one could do would be guessed wrongly below.
  const model = checkModel(modelId)
  if (!model.ok) throw new Refusal(400, `${model.message} Pick a model from list_models.`)
  // The changes travel to the answer untouched, so the assistant learns which settings differ from
  // what it asked for.
  const { settings, changes } = fitImageSettings(body, getAdminModelById(modelId))
  const look = readLook(body, modelId)
  const references = await gatherReferences(body, look, modelId)
  // Comes after the checks and the gathering of references, so a request with a wrong id or too
  // many images gets that specific refusal first.
  if (await refuseOverMcpRate(response)) return

  const transparent = body['transparentBackground'] === true
  // Transparency forces png whatever format was asked for; otherwise anything but "png" becomes
  // jpg. The reference names include the logo and the style sheet, while ownReferenceCount covers
  // just the images that the assistant named.
  const wanted: GenerationBatchRequest = {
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
    transparentBgColor: transparent ? AUTO_KEY_COLOR : null,
    source: 'mcp',
  }
  // The trimmed prompt goes into the full prompt, whereas the order itself keeps the prompt as it
  // was sent.
  const order = await orRefuse('The background can not be removed.', () =>
    prepareGenerationRequest(wanted, () => writeFullPrompt(prompt, look)),
  )
  // The guard can still refuse here although the model was checked above, as preparing the order
  // may have taken time.
  const started = startGenerationBatch(order)
  if (!started.ok) throw refuseByGuard({ ...started, message: started.error })
  const { jobIds, deduplicated } = started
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
    ...(deduplicated && { deduplicated }),
  }
})

/** The first that the user has switched on. */
export function defaultModelId(): string | null {
  return listAdminModels().find(({ isEnabled }) => isEnabled)?.id ?? null
}

function imageCount(wanted: unknown): number {
  // Always a whole number from 1 to the maximum: 2.9 gives 2, -3 gives 1, and 0, a missing value
  // or a word falls to 1 through the "|| 1".
  return Math.min(MCP_GENERATION_MAX_COUNT, Math.max(1, Math.floor(Number(wanted)) || 1))
}

/** What the model reads instead of the prompt; null when brand and style have nothing to add. */
async function writeFullPrompt(prompt: string, { brand, style }: Look): Promise<string | null> {
  // Without a brand no essence is resolved, and the answer stays null, which the join below has to
  // accept.
  const answer = brand && (await resolveBrandEssence(brand))
  if (answer && !answer.ok) throw new Refusal(502, answer.error)
  // A key colour may be bought next, and a new essence has taken its time and its place in the assistant's window.
  const check = await checkPaidWork()
  if (!check.ok) throw refuseByGuard(check)
  const layers = joinLooks(answer?.essence, style && buildStyleLayer(style))
  // Prompt and layers are separated by blank lines, with the prompt first. Null, rather than the
  // bare prompt, says that there is nothing to add.
  return layers.length > 0 ? [prompt, ...layers].join('\n\n') : null
}
