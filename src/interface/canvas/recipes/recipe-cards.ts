import { type Component, defineAsyncComponent } from 'vue'
import type { CanvasRecipe } from './canvas-recipes.ts'

/** The cards of recipes that need more than a text and their images. A recipe without its card isn't offered. */
const CARDS: Readonly<Record<string, Component>> = {
  reposer: defineAsyncComponent(() => import('./OrchestrateFunctionRecipeReposerCard.vue')),
}

const defaultCard = defineAsyncComponent(() => import('./OrchestrateFunctionRecipeDefaultCard.vue'))

export function hasCard({ analyzer }: Pick<CanvasRecipe, 'analyzer'>): boolean {
  return !analyzer || Object.hasOwn(CARDS, analyzer)
}

export function recipeCardFor({ analyzer }: CanvasRecipe): Component {
  return (analyzer && CARDS[analyzer]) || defaultCard
}
