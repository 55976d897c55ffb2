/*
 * Lets the assistant look at a brand's patterns, ask for more, vary one, keep a selection and have
 * packshots made. The two paid requests check the balance first and the request rate second, and
 * record the request once these checks have passed. While a guided build is under way, choosing
 * stays with the user: a selection is refused and the app is shown instead. Patterns leave here
 * with a short text in place of the logo, and a clone takes the real logo from its parent.
 */
import { getBrand } from '#main/brands/brand-store.ts'
import { isBrandGenerationActive } from '#main/brands/generation/brand-tasks.ts'
import { suggestBrandPatterns } from '#main/brands/generation/pattern-rounds.ts'
import { cloneBrandPattern, selectBrandPatterns } from '#main/brands/generation/pattern-versions.ts'
import { generateBrandPatternShots } from '#main/brands/guided-build/pattern-packshots.ts'
import { moreGuidedBrandPatterns } from '#main/brands/guided-build/pattern-review.ts'
import { packshotCents } from '#main/brands/guided-build/step-prices.ts'
import { recordMcpRequest } from '#main/spending/account/spend-guard.ts'
import { ROUND_COST_CENTS } from '#shared/brands/brand-prices.ts'
import type { Brand } from '#shared/brands/brands.ts'
import type { BrandPattern } from '#shared/brands/patterns/pattern-recipes.ts'
import { isRecord } from '#shared/records.ts'
import { answering, answeringBody, orRefuse, Refusal, refuseOverMcpRate, str3 } from './answers.ts'
import { refuseLowBalance } from './brand-balance.ts'
import { leaveChoiceToUser, requireBrand } from './brand-routes.ts'

const LOW_BALANCE = 'The OpenRouter balance is too low. Ask the user to top up their OpenRouter credits.'

export const routeBrandPatternsGet = answering(({ param }) => {
  const brand = requireBrand(param)
  const { id, name, patternMode, patternAssessment, buildState } = brand
  const shots = brand.moodImages?.filter(({ purpose }) => purpose === 'pattern') ?? []
  return {
    brand: {
      id,
      name,
      patternMode,
      patternAssessment,
      buildState: buildState && { mode: buildState.mode, stage: buildState.stage },
      ...patternView(brand),
    },
    shots: shots.map((shot) => ({
      id: shot.id,
      status: shot.status,
      fileName: shot.fileName,
      patternId: shot.patternId,
      objectId: shot.objectId,
      ...(shot.error && { error: shot.error }),
    })),
  }
})

/** In a build that waits for the choice of patterns, another round joins it. Else the round is waited for. */
export const routeBrandPatternsSuggest = answeringBody(async (body, { response }) => {
  const brand = requireBrand(str3(body, 'brandId'))
  // A round that joins a waiting build has to cover just its own price. Otherwise no price is
  // given, and the balance check for brand work as a whole applies.
  await refuseLowBalance(LOW_BALANCE, waitsForPatterns(brand) ? ROUND_COST_CENTS : undefined)
  // The refusal has been written to the response by then. Returning nothing keeps a second answer
  // from being sent.
  if (await refuseOverMcpRate(response)) return
  return orRefuse('Could not propose patterns.', async () => {
    // The brand is read again because the checks above were waited for, and the build may have
    // left the review of patterns meanwhile.
    if (waitsForPatterns(requireBrand(brand.id))) {
      moreGuidedBrandPatterns(brand.id)
      recordMcpRequest()
      return { queued: true }
    }
    if (isBrandGenerationActive(brand.id)) throw new Refusal(409, 'Wait for brand generation to finish.')
    // Recorded before the wait, so a round that fails later is recorded too. In the queued case it
    // comes after the call, and an error there leaves nothing recorded.
    recordMcpRequest()
    await suggestBrandPatterns(brand.id)
    return { brand: patternView(requireBrand(brand.id)) }
  })
})

function waitsForPatterns({ buildState }: Brand): boolean {
  return buildState?.mode === 'guided' && buildState.stage === 'patterns_review'
}

export const routeBrandPatternsClone = answeringBody(async (body) => {
  const brand = requireBrand(str3(body, 'brandId'))
  const parent = brand.patterns.find(({ id }) => id === str3(body, 'patternId'))
  if (!parent) throw new Refusal(404, 'Pattern not found. Use a patternId from get_brand_patterns.')
  const changes = isRecord(body['changes']) ? body['changes'] : {}
  // The order matters: the changes override the parent's recipe, and the parent's logo comes last.
  // An assistant that sends back the '(brand symbol)' it was shown therefore can't overwrite the
  // real one.
  const recipe = { ...parent.recipe, ...changes, logo: parent.recipe.logo }
  const name = typeof body['name'] === 'string' ? body['name'] : undefined
  const saved = await orRefuse('Could not save the pattern.', () =>
    cloneBrandPattern(brand.id, parent.id, recipe, name),
  )
  return { pattern: patternForAgent(saved) }
})

export const routeBrandPatternsSelect = answeringBody(async (body) => {
  const { id, buildState, patterns } = requireBrand(str3(body, 'brandId'))
  // This throws, so nothing below runs while the guided build is unfinished.
  if (buildState?.mode === 'guided' && buildState.stage !== 'complete') leaveChoiceToUser(id)
  const { patternIds } = body
  const wanted: unknown[] = Array.isArray(patternIds) ? patternIds : []
  // Left out, they would take the user's own choice with them.
  const unknown = wanted.filter((patternId) => !patterns.some((pattern) => pattern.id === patternId))
  // One unknown id refuses the whole selection: with patterns a and b, a request for a and x names
  // x in the refusal and saves nothing.
  if (unknown.length > 0) {
    throw new Refusal(
      404,
      `These patterns do not exist: ${unknown.join(', ')}. Use ids from get_brand_patterns.`,
    )
  }
  await orRefuse('Could not keep the patterns.', () => selectBrandPatterns(id, patternIds))
  return { brand: getBrand(id) }
})

export const routeBrandPatternsShots = answeringBody(async (body, { response }) => {
  const brand = requireBrand(str3(body, 'brandId'))
  await refuseLowBalance(LOW_BALANCE, packshotCents(brand))
  if (await refuseOverMcpRate(response)) return
  await orRefuse('Could not start the packshots.', () => generateBrandPatternShots(brand.id))
  // Reached only when the start succeeded, since orRefuse throws otherwise.
  recordMcpRequest()
  // The empty object still counts as an answer and becomes { ok: true }. Returning nothing would
  // leave the request unanswered.
  return {}
})

function patternView({ patternSelection, patterns }: Brand) {
  return { patternSelection, patterns: patterns.map(patternForAgent) }
}

/** The mark is large, and nothing that an assistant should change. */
function patternForAgent(pattern: BrandPattern) {
  // The text goes into a copy, so the stored recipe keeps its logo. Null tells the assistant that
  // the pattern has none.
  const logo = pattern.recipe.logo ? '(brand symbol)' : null
  return { ...pattern, recipe: { ...pattern.recipe, logo } }
}
