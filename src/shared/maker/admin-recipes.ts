import { isRecord, textOrEmpty, trimmedText } from '../records.ts'

export const INPUT_MODES = ['per-image', 'combined', 'one-to-many', 'no-input'] as const
export type InputMode = (typeof INPUT_MODES)[number]

export const TASK_KINDS = ['image', 'analysis', 'enrichment'] as const
export type TaskKind = (typeof TASK_KINDS)[number]

export interface LocalizedText {
  en: string
  pl: string
}

/** A step of a recipe that can run with a model of its own. */
export interface RecipeTask {
  key: string
  kind: TaskKind
  modelId: string | null
  label: LocalizedText
}

/** A recipe of the canvas as the maker publishes it. */
export interface AdminRecipe {
  id: string
  remoteDbId: number | null
  imageUrl: string | null
  title: LocalizedText
  description: LocalizedText
  prompt: string
  inputMode: InputMode
  allowUserPrompt: boolean
  userPromptPlaceholder: string | null
  sortOrder: number
  enabled: boolean
  /** Its output may feed another recipe. */
  chainable: boolean
  modelId: string | null
  /** The part of the canvas that prepares the recipe's input. */
  analyzer: string | null
  /** The built-in recipe card that this entry stands for. */
  clientRecipeId: string | null
  tasks: RecipeTask[]
}

export function normalizeInputMode(value: unknown): InputMode {
  return INPUT_MODES.find((mode) => mode === value) ?? 'per-image'
}

export function normalizeTaskKind(value: unknown): TaskKind {
  return TASK_KINDS.find((kind) => kind === value) ?? 'image'
}

/** Entries without a key are dropped. */
export function normalizeTasks(raw: unknown): RecipeTask[] {
  if (!Array.isArray(raw)) return []
  return raw.filter(isRecord).flatMap((task) => {
    const key = trimmedText(task['key'])
    if (!key) return []
    const label = isRecord(task['label']) ? task['label'] : {}
    return {
      key,
      kind: normalizeTaskKind(task['kind']),
      modelId: trimmedText(task['modelId']),
      label: { en: textOrEmpty(label['en']), pl: textOrEmpty(label['pl']) },
    }
  })
}
