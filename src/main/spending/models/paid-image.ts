import { getAdminModelById } from '#main/core/maker/admin-models.ts'
import { type PaidCallRequest, type PaidCallResult, runPaidCall } from '#main/spending/account/paid-call.ts'
import {
  callOpenRouterImageGeneration,
  type ImageGenerationOptions,
} from '#main/spending/openrouter/openrouter-images.ts'
import { picturePriceUsd } from '#shared/generation/picture-price.ts'
import { configuredResolution } from '#shared/maker/admin-models.ts'

export type ImageWishes = Omit<ImageGenerationOptions, 'apiKey' | 'model' | 'prompt' | 'supportedParameters'>

/** Like every paid call, a successful one is still to be settled. */
export type PaidImageResult = PaidCallResult & {
  /** The ratio that was really asked for: a model may not offer the wanted one. */
  aspectRatio: string
}

export type BoughtImage = Extract<PaidImageResult, { ok: true }>

/** Buys one image from a model of the catalogue, at the resolution that stands there unless another one is wished for. */
export async function buyImage(
  request: Omit<PaidCallRequest, 'kind' | 'estimatedCostUsd'>,
  wishes: ImageWishes,
): Promise<PaidImageResult> {
  const { modelId, prompt, fullPrompt } = request
  const model = getAdminModelById(modelId)
  let { aspectRatio } = wishes
  const call = await runPaidCall(
    { ...request, kind: 'image', estimatedCostUsd: picturePriceUsd(model, wishes.resolution) },
    async (apiKey) => {
      const answer = await callOpenRouterImageGeneration({
        ...wishes,
        apiKey,
        model: modelId,
        prompt: fullPrompt || prompt,
        resolution: wishes.resolution ?? configuredResolution(model),
        supportedParameters: model?.supportedParameters ?? null,
      })
      aspectRatio = answer.effectiveAspectRatio
      return answer.data
    },
  )
  return { ...call, aspectRatio }
}
