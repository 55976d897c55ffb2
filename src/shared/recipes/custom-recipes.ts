export type CustomInputMode = 'per-image' | 'combined'

/** A recipe that the user has written. */
export interface CustomRecipe {
  id: string
  name: string
  description: string
  prompt: string
  /** An image model of the catalogue. */
  modelId: string
  isEnabled: boolean
  /** A picture of the media folder; the first result becomes it. */
  previewFileName: string | null
  /** The catalogue no longer has its model. */
  modelMissing: boolean
  /** One image for each input, or one from all of them. */
  inputMode: CustomInputMode
  /** Whoever runs it may add a text. */
  allowUserPrompt: boolean
  userPromptPlaceholder: string
  createdAt: number
  updatedAt: number
}

/** What a request may set. */
export type CustomRecipePayload = Partial<
  Omit<CustomRecipe, 'id' | 'modelMissing' | 'createdAt' | 'updatedAt'>
>

export function normalizeCustomInputMode(value: unknown): CustomInputMode {
  return value === 'combined' ? 'combined' : 'per-image'
}
