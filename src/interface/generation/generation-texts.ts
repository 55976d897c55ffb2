import type { GenerationRecord } from '#shared/generation/generation-records.ts'
import { translate } from '../messages.ts'

type Wish = Pick<GenerationRecord, 'prompt' | 'userPrompt' | 'recipeId' | 'recipeTitle'>

/** What the user asked for: the own words beside a recipe, else the recipe's title, else the prompt. */
export function askedFor(generation: Wish): string {
  if (!generation.recipeId) return generation.prompt
  return generation.userPrompt?.trim() || generation.recipeTitle || ''
}

/** The picture in words, for those who don't see it. */
export function generationAltText(generation: Wish | undefined): string {
  return (generation && askedFor(generation)) || translate('imageTile.alt')
}
