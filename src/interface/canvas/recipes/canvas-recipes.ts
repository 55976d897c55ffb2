/*
 * Brings recipes from three origins into one shape, so that the canvas can treat them alike: those
 * built into the program, those of the admin and those that the user has written. The built-in
 * ones stand in two tables, for context and for local work, and become cards with their texts
 * translated. The table that a recipe stands in decides its input mode, and with it whether it can
 * be chained. Admin recipes carry texts in several languages, of which one is picked when the card
 * is made.
 */
import { CONTEXT_RECIPES } from '#shared/canvas/canvas-graph.ts'
import type { AdminRecipe, InputMode, LocalizedText, RecipeTask } from '#shared/maker/admin-recipes.ts'
import { CUTOUT_RECIPE_ID } from '#shared/media/cutout-recipe.ts'
import { UPSCALE_RECIPE_ID } from '#shared/media/upscale-recipe.ts'
import { SHADER_EFFECTS } from '#shared/photo-edit/shader-effects.ts'
import type { CustomRecipe } from '#shared/recipes/custom-recipes.ts'
import { currentLanguage, type MessageKey, translate } from '../../messages.ts'

/** A recipe as the canvas sees it, whoever has written it. */
export interface CanvasRecipe {
  id: string
  /**
   * Built-in recipes say 'admin' too, so this doesn't tell them from those that the admin has
   * written.
   */
  kind: 'admin' | 'custom'
  imageUrl: string | null
  /**
   * Filled from custom recipes only, as `imageUrl` is from admin recipes. Built-in ones have
   * neither.
   */
  previewFileName: string | null
  title: string
  description: string
  /** Comes first in each prompt that the recipe sends. */
  prompt: string
  /** Without one the canvas chooses. */
  modelId: string | null
  inputMode: InputMode
  allowUserPrompt: boolean
  userPromptPlaceholder: string
  /** Selects a card of its own: `recipe-cards.ts`. */
  analyzer: string | null
  /** Its results may go on to a next step. */
  chainable: boolean
  clientRecipeId: string | null
  /**
   * Null also where an admin recipe has an empty list, so a list that is there has at least one
   * task.
   */
  tasks: RecipeTask[] | null
}

/**
 * Title and description are keys here, not texts: the tables are made once, when the module loads,
 * while the language is applied later, in `builtInCard`.
 */
interface BuiltIn {
  id: string
  title: MessageKey
  description: MessageKey
  analyzer: string
  clientRecipeId: string
}

/** They tell a prompt something, and make no images. */
const CONTEXT: readonly BuiltIn[] = [
  {
    id: CONTEXT_RECIPES.pose,
    title: 'reposer.title',
    description: 'reposer.description',
    analyzer: 'reposer',
    clientRecipeId: 'reposer',
  },
  {
    id: CONTEXT_RECIPES.brand,
    title: 'common.brand',
    description: 'brandNode.description',
    analyzer: 'brand',
    clientRecipeId: 'brand',
  },
  {
    id: CONTEXT_RECIPES.style,
    title: 'common.style',
    description: 'styleNode.description',
    analyzer: 'style',
    clientRecipeId: 'style',
  },
  {
    id: CONTEXT_RECIPES.character,
    title: 'characters.label',
    description: 'characterNode.description',
    analyzer: 'character',
    clientRecipeId: 'character',
  },
]

/** They run on this computer and need no model. */
const LOCAL: readonly BuiltIn[] = [
  {
    id: CUTOUT_RECIPE_ID,
    title: 'cutoutNode.title',
    description: 'cutoutNode.description',
    analyzer: 'cutout',
    clientRecipeId: 'cutout',
  },
  {
    id: UPSCALE_RECIPE_ID,
    title: 'upscaleNode.title',
    description: 'upscaleNode.description',
    analyzer: 'upscale',
    clientRecipeId: 'upscale',
  },
  ...SHADER_EFFECTS.map(({ id, recipeId }) => ({
    id: recipeId,
    title: `shaderNode.${id}.title` as const,
    description: `shaderNode.${id}.description` as const,
    analyzer: 'shader',
    clientRecipeId: id,
  })),
]

const LOCAL_IDS: ReadonlySet<string> = new Set(LOCAL.map(({ id }) => id))

/**
 * Goes by the id alone, so no card has to be built or found for it. Null and undefined are
 * accepted, which spares callers a check of their own.
 */
export function isLocalRecipe(recipeId: string | null | undefined): boolean {
  return LOCAL_IDS.has(recipeId ?? '')
}

/**
 * Makes new cards at each call. A list that is kept stays in the language in which it was built.
 */
export function builtInRecipes(): CanvasRecipe[] {
  return [
    ...CONTEXT.map((recipe) => builtInCard(recipe, 'no-input')),
    ...LOCAL.map((recipe) => builtInCard(recipe, 'per-image')),
  ]
}

/**
 * Title and description are taken out of the rest because they are keys that have to be
 * translated; id, analyzer and client id pass through unchanged. `chainable` follows from the
 * input mode: 'per-image' gives true, 'no-input' gives false, since a context recipe has no images
 * to hand on.
 */
function builtInCard({ title, description, ...recipe }: BuiltIn, inputMode: InputMode): CanvasRecipe {
  return {
    ...recipe,
    kind: 'admin',
    imageUrl: null,
    previewFileName: null,
    title: translate(title),
    description: translate(description),
    prompt: '',
    modelId: null,
    inputMode,
    allowUserPrompt: false,
    userPromptPlaceholder: '',
    chainable: inputMode === 'per-image',
    tasks: null,
  }
}

/**
 * Both texts are fixed to the language at the time of the call.
 */
export function adminRecipeCard(recipe: AdminRecipe): CanvasRecipe {
  const { id, prompt, modelId, inputMode, clientRecipeId, analyzer, chainable, tasks } = recipe
  return {
    id,
    prompt,
    modelId,
    inputMode,
    clientRecipeId,
    analyzer,
    chainable,
    kind: 'admin',
    imageUrl: recipe.imageUrl,
    previewFileName: null,
    title: localizedRecipeText(recipe.title),
    description: localizedRecipeText(recipe.description),
    allowUserPrompt: recipe.allowUserPrompt,
    userPromptPlaceholder: recipe.userPromptPlaceholder ?? '',
    tasks: tasks.length > 0 ? tasks : null,
  }
}

/**
 * Name and description are in the user's own words, so they are taken as they are, without
 * translation. With no analyzer such a recipe selects no special card, and its results may always
 * go on to a next step.
 */
export function customRecipeCard(recipe: CustomRecipe): CanvasRecipe {
  const { id, previewFileName, description, prompt, modelId, inputMode } = recipe
  return {
    id,
    previewFileName,
    description,
    prompt,
    modelId,
    inputMode,
    kind: 'custom',
    imageUrl: null,
    title: recipe.name,
    allowUserPrompt: recipe.allowUserPrompt,
    userPromptPlaceholder: recipe.userPromptPlaceholder,
    analyzer: null,
    chainable: true,
    clientRecipeId: null,
    tasks: null,
  }
}

/** In the language of the studio, else in English. */
export function localizedRecipeText(texts: LocalizedText): string {
  // An empty translation falls back to English as well as a missing one, which `??` would not do.
  return texts[currentLanguage.value] || texts.en
}
