/*
 * Picks the Vue component that shows a recipe: the one registered under its analyzer, else one of
 * two general cards. Each component is loaded on its own when it is first rendered. `hasCard` is
 * the test to run before `recipeCardFor`, which answers with a general card when an analyzer has
 * no entry and so doesn't reveal the gap.
 */
import { type Component, defineAsyncComponent } from 'vue'
import type { CanvasRecipe } from './canvas-recipes.ts'

/** The cards of recipes that need more than a text and their images. A recipe without its card isn't offered. */
const CARDS: Readonly<Record<string, Component>> = {
  reposer: defineAsyncComponent(() => import('./OrchestrateFunctionRecipeReposerCard.vue')),
  brand: defineAsyncComponent(() => import('./context/OrchestrateFunctionRecipeBrandCard.vue')),
  character: defineAsyncComponent(() => import('./context/OrchestrateFunctionRecipeCharacterCard.vue')),
  'mockup-maker': defineAsyncComponent(() => import('./OrchestrateFunctionRecipeMockupMakerCard.vue')),
  style: defineAsyncComponent(() => import('./context/OrchestrateFunctionRecipeStyleCard.vue')),
  cutout: defineAsyncComponent(() => import('./OrchestrateFunctionRecipeCutoutCard.vue')),
  upscale: defineAsyncComponent(() => import('./OrchestrateFunctionRecipeUpscaleCard.vue')),
  shader: defineAsyncComponent(() => import('./shader/OrchestrateFunctionRecipeShaderCard.vue')),
}

const logoMakerCard = defineAsyncComponent(() => import('./OrchestrateFunctionRecipeLogoMakerCard.vue'))
const defaultCard = defineAsyncComponent(() => import('./OrchestrateFunctionRecipeDefaultCard.vue'))

export function hasCard({ analyzer }: Pick<CanvasRecipe, 'analyzer'>): boolean {
  // A recipe without an analyzer passes, as a general card will do for it. `hasOwn` leaves out
  // inherited names such as `toString`.
  return !analyzer || Object.hasOwn(CARDS, analyzer)
}

export function recipeCardFor({ analyzer, kind, inputMode }: CanvasRecipe): Component {
  if (analyzer && CARDS[analyzer]) return CARDS[analyzer]
  return kind === 'admin' && inputMode === 'no-input' ? logoMakerCard : defaultCard
}
