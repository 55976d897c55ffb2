import { classifyBrandForEval } from '#main/brands/brand-classification.ts'
import { decide, type DecisionImageAsset, tobrinImageAsset } from '#main/spending/models/decisions.ts'
import type { DecisionQuestions } from '#shared/account/decisions.ts'
import { isRecord, textOrEmpty } from '#shared/records.ts'
import { answeringBody, Refusal, str3, json } from './answers.ts'

/** How the decision model sees a brand, without a change to it. */
export const routeDevTobrinClassify = answeringBody(async (body) => {
  const brandId = str3(body, 'brandId')
  if (!brandId) throw new Refusal(400, 'brandId is required.')
  const result = await classifyBrandForEval(brandId)
  if (!result) throw new Refusal(404, 'Brand not found.')
  return result
})

/** Any questions to the decision model, to find wordings that it understands. */
export const routeDevTobrinRaw = answeringBody(async ({ questions, state, images }, { response }) => {
  if (!isRecord(questions)) throw new Refusal(400, 'questions is required.')
  const facts: Record<string, unknown> = isRecord(state) ? { ...state } : {}
  const assets: Record<string, DecisionImageAsset['asset']> = {}
  for (const [key, fileName] of Object.entries(isRecord(images) ? images : {})) {
    const image = await tobrinImageAsset(textOrEmpty(fileName))
    if (!image) throw new Refusal(400, `Could not prepare ${String(fileName)}.`)
    facts[key] = image.ref
    assets[image.ref] = image.asset
  }
  const result = await decide({
    state: facts,
    questions: questions as DecisionQuestions,
    assets: Object.keys(assets).length > 0 ? assets : undefined,
    taskLabel: 'Dev Tobrin probe',
    source: 'mcp',
    prompt: JSON.stringify(questions),
  })
  if (result.ok) return { raw: result.raw }
  // The probe itself went well: what the model answered is its result.
  json(response, 200, { ok: false, error: result.error, raw: result.raw })
})
