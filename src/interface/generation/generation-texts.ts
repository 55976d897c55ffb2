import type { GenerationRecord } from '#shared/generation/generation-records.ts'
import { translate } from '../messages.ts'

/** What the user asked for: the own words beside a recipe, else the recipe's title, else the prompt. */
export function askedFor(generation: GenerationRecord): string {
  if (!generation.recipeId) return generation.prompt
  return generation.userPrompt?.trim() || generation.recipeTitle || ''
}

/** The picture in words, for those who don't see it. */
export function generationAltText(generation: GenerationRecord | undefined): string {
  return (generation && askedFor(generation)) || translate('imageTile.alt')
}
