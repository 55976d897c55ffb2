import { shallowReactive, shallowRef } from 'vue'
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { type AdminModel, takesReferences } from '#shared/maker/admin-models.ts'
import { bridge } from '../../bridge.ts'
import { translate } from '../../messages.ts'
import { type CanvasRecipe, isLocalRecipe } from './canvas-recipes.ts'

/** Models that draw logos, for recipes without input. Null until the list has come. */
const logoModels = shallowRef<readonly AdminModel[] | null>(null)
/** Models that people don't choose from, but recipes name. Null for one that doesn't exist. */
const unlisted = shallowReactive(new Map<string, AdminModel | null>())
const asked = new Set<string>()

export interface RunModel {
  id: string | null
  model: AdminModel | null
  /** Why it can't run. */
  issue: string | null
  options: readonly AdminModel[]
}

/** The model that a recipe would run with. Local recipes need none. */
export function runModelFor(
  recipe: CanvasRecipe | undefined,
  node: NodeOf<'function'>,
  models: readonly AdminModel[],
): RunModel {
  const options = recipe?.inputMode === 'no-input' ? (logoModels.value ?? []) : []
  if (!recipe || isLocalRecipe(recipe.id)) return { id: null, model: null, issue: null, options }
  const logoModel = options.find(({ id }) => id === node.data.logoModelId) ?? options[0]
  const id = logoModel?.id ?? recipe.modelId ?? firstUsableModel(recipe, models)?.id ?? null
  const model = knownModel(id, [...models, ...options])
  return { id, model, issue: issueOf(recipe, id, model), options }
}

/** Whether the model found for this recipe is the last word. */
export function isRunModelCertain({ inputMode }: CanvasRecipe): boolean {
  return inputMode !== 'no-input' || logoModels.value !== null
}

/** The model for pictures full of lettering; null where the recipe names none that can run. */
export function textModelFor(recipe: CanvasRecipe, models: readonly AdminModel[]): AdminModel | null {
  return usableModel(textModelId(recipe), models)
}

export function usableModel(id: string | null, models: readonly AdminModel[]): AdminModel | null {
  const model = knownModel(id, models)
  return model?.isEnabled && model.estimatedPriceCents !== null ? model : null
}

function textModelId({ tasks }: CanvasRecipe): string | null {
  return tasks?.find(({ key, kind }) => key === 'generator-text' && kind === 'image')?.modelId ?? null
}

function knownModel(id: string | null, models: readonly AdminModel[]): AdminModel | null {
  return models.find((model) => model.id === id) ?? unlisted.get(id ?? '') ?? null
}

/** The first that people can use, whose price is known, and that takes the recipe's pictures. */
function firstUsableModel(recipe: CanvasRecipe, models: readonly AdminModel[]): AdminModel | undefined {
  return models.find((model) => issueOf(recipe, model.id, model) === null)
}

function issueOf({ inputMode }: CanvasRecipe, id: string | null, model: AdminModel | null): string | null {
  if (!id) return translate('functionNode.noModels')
  if (!model) return translate('functionNode.modelUnavailable')
  const { name } = model
  if (!model.isEnabled) return translate('errors.model.off', { name })
  if (inputMode !== 'no-input' && !takesReferences(model)) {
    return translate('errors.model.noReferences', { name })
  }
  return model.estimatedPriceCents === null ? translate('functionNode.modelUnpriced') : null
}

/** Asks for what the catalogue's list doesn't tell. Cheap to call again. */
export async function gatherRunModels(
  recipe: CanvasRecipe | undefined,
  models: readonly AdminModel[],
): Promise<void> {
  if (recipe?.inputMode === 'no-input' && !logoModels.value?.length) {
    const answer = await bridge.listBrandLogoModels().catch(() => null)
    const listed = answer?.ok ? answer.models : []
    // Whoever follows the list asks again with each new one: a second empty list is no news.
    if (listed.length > 0 || !logoModels.value) logoModels.value = listed
  }
  const named = recipe ? [recipe.modelId, textModelId(recipe)] : []
  const missing = named.filter((id) => id !== null && !models.some((known) => known.id === id))
  await Promise.all(missing.map((id) => askFor(id ?? '')))
}

async function askFor(id: string): Promise<void> {
  if (asked.has(id)) return
  asked.add(id)
  const answer = await bridge.getAdminModelById(id).catch(() => null)
  if (answer) unlisted.set(id, answer.ok ? answer.model : null)
  else asked.delete(id)
}
