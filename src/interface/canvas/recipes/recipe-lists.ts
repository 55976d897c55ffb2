import { computed, ref, shallowRef } from 'vue'
import type { AdminRecipe } from '#shared/maker/admin-recipes.ts'
import { livingList } from '#interface/base/living-list.ts'
import { bridge } from '../../bridge.ts'
import { adminRecipeCard, builtInRecipes, type CanvasRecipe, customRecipeCard } from './canvas-recipes.ts'
import { hasCard } from './recipe-cards.ts'

const customList = livingList({
  ask: () => bridge.listCustomRecipes(),
  itemsIn: (answer) => answer.recipes,
  order: (a, b) => b.updatedAt - a.updatedAt,
  listen: () => [],
})
const customRecipes = customList.items
const adminRecipes = shallowRef<AdminRecipe[]>([])
const arePublishedHere = ref(false)
const arePublishedAwaited = ref(false)

// Each by itself: people's own are read again with every card that comes into view, which must not redraw all others.
const builtIn = computed(() => builtInRecipes().filter(hasCard))
const published = computed(() =>
  adminRecipes.value.filter((recipe) => recipe.enabled && hasCard(recipe)).map(adminRecipeCard),
)
/** In the order in which people choose from them: built in, published, their own. */
const offered = computed<CanvasRecipe[]>(() => [
  ...builtIn.value,
  ...published.value,
  ...customRecipes.value
    .filter(({ isEnabled, modelMissing }) => isEnabled && !modelMissing)
    .map(customRecipeCard),
])
/** Until then, nobody can say that a recipe was withdrawn. */
const areKnown = computed(() => customList.hasArrived.value && arePublishedHere.value)
const areAwaited = computed(() => customList.isAwaited.value || arePublishedAwaited.value)
const byId = computed(() => new Map(offered.value.map((recipe) => [recipe.id, recipe])))

/** The one list of recipes for the whole window. Whatever has been withdrawn isn't in it. */
export function useRecipes() {
  customList.keepCurrent()
  const { loading, failure } = customList
  return { recipes: offered, customRecipes, areKnown, areAwaited, loading, failure }
}

/** Asks for newly published recipes too, and answers why the user's own can't be had. */
export async function readRecipesAnew(): Promise<unknown> {
  await recipesAtHand()
  void readNewlyPublished()
  return customList.failure.value
}

async function readNewlyPublished(): Promise<void> {
  const answer = await bridge.refreshAdminRecipes().catch(() => null)
  if (answer?.ok) adminRecipes.value = answer.recipes
}

/** None without a choice, and none for a recipe that is no longer offered. Whoever reads it follows the lists. */
export function findRecipe(id: string | null | undefined): CanvasRecipe | undefined {
  return id ? byId.value.get(id) : undefined
}

/** For work that may begin before any page has read the lists. */
export async function recipesAtHand(): Promise<void> {
  await Promise.all([
    customList.hasArrived.value || customList.refresh(),
    arePublishedHere.value || readPublished(),
  ])
}

let reading: Promise<void> | undefined

function readPublished(): Promise<void> {
  reading ??= load().finally(() => (reading = undefined))
  return reading
}

async function load(): Promise<void> {
  arePublishedAwaited.value = true
  // The built-in recipes and the user's own work without them.
  const answer = await bridge.listAdminRecipes().catch(() => null)
  arePublishedAwaited.value = false
  if (!answer?.ok) return
  adminRecipes.value = answer.recipes
  arePublishedHere.value = true
}

/** For the window's own requests: the list learns of the recipe that they answer with. */
export const heardRecipe = customList.put
export const forgetRecipe = customList.drop
