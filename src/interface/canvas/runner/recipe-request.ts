/** One picture of a recipe that makes several from one, such as a scene of a mockup. */
export interface RecipeOption {
  id: string
  prompt: string
  aspectRatio?: string | undefined
  modelId?: string | undefined
}

/** What a card asks for when its run button is pressed. */
export interface RecipeRunRequest {
  refs: readonly string[]
  plannedCount: number
  /** In cents, as shown. */
  activeRunCost: number
  userPrompt?: string
  /** Added to the recipe's own prompt. */
  recipePromptExtra?: string
  options?: readonly RecipeOption[]
  /** How much larger. */
  scale?: 2 | 4
  /** Crop a cut-out to what is left. */
  autoCrop?: boolean
}
