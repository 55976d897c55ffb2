import { shownFileNames } from '#shared/canvas/canvas-graph.ts'
import type { CanvasNode, NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { recipeInputFiles } from '#shared/canvas/function-nodes.ts'
import { CUTOUT_RECIPE_ID } from '#shared/media/cutout-recipe.ts'
import { UPSCALE_RECIPE_ID } from '#shared/media/upscale-recipe.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { type CanvasRecipe, isLocalRecipe } from '../recipes/canvas-recipes.ts'
import { readAutoCrop, readUpscaleScale } from '../recipes/local-recipe-data.ts'
import { logoInstructions, readLogoType } from '../recipes/logo-instructions.ts'
import type { RecipeRunRequest } from './recipe-request.ts'
import { analyzeMockupSource } from '../recipes/mockup-state.ts'
import { findRecipe, recipesAtHand } from '../recipes/recipe-lists.ts'
import { gatherRunModels, runModelFor } from '../recipes/run-model.ts'
import { canBePlanned } from './awaited-pictures.ts'
import { chainTargets, lacksDescription } from './chain-plan.ts'
import { runCutoutRecipe, runUpscaleRecipe } from './local-run.ts'
import { runPrompt, type WrittenPrompt } from './prompt-run.ts'
import { runFunctionRecipe } from './recipe-run.ts'
import type { RunResult } from './run-outputs.ts'
import { dropStepFiles, renderShaderStep } from './shader-step.ts'

/**
 * Runs a node, then each next step once for every image that has come of it, to the end of each branch. Where the user
 * has chosen among options, the node that they launch makes those.
 */
export function runChain(canvas: LivingCanvas, nodeId: string, asked?: AskedRun): Promise<void> {
  return canvas.whileWorking(async () => {
    await recipesAtHand()
    await runStep(canvas, nodeId, { chained: null, path: new Set(), suggested: new Set(), asked })
  })
}

/** What the user has launched. */
interface AskedRun {
  /** As it stood in the node then. */
  written?: WrittenPrompt
  request?: RecipeRunRequest | undefined
}

interface Arrival {
  /** The image that the step before has made. */
  chained: string | null
  /** The nodes on the way here. */
  path: ReadonlySet<string>
  /** Nodes that this launch has had scenes suggested for. */
  suggested: Set<string>
  asked?: AskedRun | undefined
}

async function runStep(canvas: LivingCanvas, nodeId: string, arrival: Arrival): Promise<void> {
  if (arrival.path.has(nodeId) || !(await canBePlanned(canvas, nodeId))) return
  const node = canvas.node(nodeId)
  if (!node) return
  const results = await resultsOf(canvas, node, arrival)
  const files = results.flatMap(({ status, fileName }) => (status === 'completed' && fileName) || [])
  // An effect has no place of its own for its picture, which was only made for the steps behind it.
  const isEffect = results.some(({ outputNodeId }) => outputNodeId === nodeId)
  const shown = new Set(canvas.nodes.flatMap((one) => shownFileNames(one)))
  // Whoever deletes a picture from the canvas doesn't want to pay for what would be made of it.
  const wanted = isEffect ? files : files.filter((name) => shown.has(name))
  const { suggested } = arrival
  const path = new Set([...arrival.path, nodeId])
  await Promise.all(
    wanted.flatMap((chained) =>
      chainTargets(canvas, nodeId).map((target) => runStep(canvas, target.id, { chained, path, suggested })),
    ),
  )
  if (isEffect) await dropStepFiles(canvas, files)
}

async function resultsOf(canvas: LivingCanvas, node: CanvasNode, arrival: Arrival): Promise<RunResult[]> {
  const { request, written = writtenIn(node) } = arrival.asked ?? {}
  if (node.type === 'prompt') return runPrompt(canvas, node.id, arrival.chained, written)
  const recipe = node.type === 'function' ? findRecipe(node.data.recipeId) : undefined
  if (node.type !== 'function' || !recipe) return []
  const wired = recipeInputFiles(canvas, node.id)
  const refs = request?.refs ?? [...new Set([...wired, ...(arrival.chained ? [arrival.chained] : [])])]
  if (isLocalRecipe(recipe.id)) return runLocalStep(canvas, node, recipe, refs)
  if (recipe.analyzer === 'mockup-maker' && !request) {
    // Its own picture comes first. What to make of it, the user decides. It has room for the scenes of one picture.
    if (refs[0] && !arrival.suggested.has(node.id)) {
      arrival.suggested.add(node.id)
      await analyzeMockupSource(canvas, node.id, recipe, refs[0])
    }
    return []
  }
  await gatherRunModels(recipe, canvas.models)
  const { id: modelId, issue } = runModelFor(recipe, node, canvas.models)
  // Its card says what is missing, and nobody was told a price for it.
  if (!modelId || (!request && (issue !== null || lacksDescription(recipe, written.prompt)))) return []
  const drawsLogo = recipe.inputMode === 'no-input'
  return runFunctionRecipe(canvas, node.id, {
    userPrompt: recipe.allowUserPrompt || drawsLogo ? written.prompt : '',
    ...(drawsLogo && {
      recipePromptExtra: logoInstructions(readLogoType(node.data['logoType']), refs.length > 0),
    }),
    ...(request && { options: request.options }),
    recipe,
    modelId,
    refs,
  })
}

/** What the user has written into a node. */
export function writtenIn({ type, data }: CanvasNode): WrittenPrompt {
  if (type === 'prompt') return { prompt: data.prompt, enriched: data.enriched }
  return { prompt: (type === 'function' && data.userPrompt) || '', enriched: false }
}

function runLocalStep(
  canvas: LivingCanvas,
  node: NodeOf<'function'>,
  recipe: CanvasRecipe,
  refs: readonly string[],
): Promise<RunResult[]> {
  if (recipe.id === CUTOUT_RECIPE_ID) {
    return runCutoutRecipe(canvas, node.id, { recipe, refs, autoCrop: readAutoCrop(node.data) })
  }
  if (recipe.id === UPSCALE_RECIPE_ID) {
    return runUpscaleRecipe(canvas, node.id, { recipe, refs, scale: readUpscaleScale(node.data) })
  }
  return renderShaderStep(canvas, node, refs.at(-1) ?? null)
}
