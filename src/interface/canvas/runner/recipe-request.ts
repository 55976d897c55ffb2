/** One picture of a recipe that makes several from one, such as a scene of a mockup. */
export interface RecipeOption {
  id: string
  prompt: string
  aspectRatio?: string | undefined
  modelId?: string | undefined
}

/** What a card asks for that lets its user choose among options. All others run as their document says. */
export interface RecipeRunRequest {
  refs: readonly string[]
  options: readonly RecipeOption[]
  plannedCount: number
  /** In cents, as shown. */
  activeRunCost: number
}
