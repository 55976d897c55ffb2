import { until } from '@vueuse/core'
import { shallowReactive } from 'vue'
import { shownFileNames } from '#shared/canvas/canvas-graph.ts'
import type { CanvasNode, NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { isShaderRecipeNode } from '#shared/canvas/function-nodes.ts'
import { CUTOUT_RECIPE_ID } from '#shared/media/cutout-recipe.ts'
import { UPSCALE_RECIPE_ID } from '#shared/media/upscale-recipe.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { isLocalRecipe } from '../recipes/canvas-recipes.ts'
import { readAutoCrop, readUpscaleScale } from '../recipes/local-recipe-data.ts'
import { logoInstructions, readLogoType } from '../recipes/logo-instructions.ts'
import { analyzeMockupSource } from '../recipes/mockup-state.ts'
import { findRecipe, recipesAtHand } from '../recipes/recipe-lists.ts'
import { gatherRunModels } from '../recipes/run-model.ts'
import { canBePlanned } from './awaited-pictures.ts'
import { chainSource, chainTargets } from './chain-plan.ts'
import { type LocalOrder, runCutoutRecipe, runUpscaleRecipe } from './local-run.ts'
import { runPrompt, type WrittenPrompt } from './prompt-run.ts'
import { planRecipe, type RecipeImage, recipePictures } from './recipe-plan.ts'
import { runFunctionRecipe } from './recipe-run.ts'
import { NO_INPUT, type RunResult, type StepInput } from './run-outputs.ts'
import { dropStepFiles, renderShaderStep } from './shader-step.ts'

/**
 * Runs a node, then each next step once for every image that has come of it, to the end of each branch. Where the user
 * has chosen among options, the node that they launch makes those.
 */
export function runChain(canvas: LivingCanvas, nodeId: string, asked?: AskedRun): Promise<void> {
  return canvas.whileWorking(async () => {
    await recipesAtHand()
    await runStep(canvas, nodeId, { ...NO_INPUT, path: new Set(), suggested: new Set(), asked })
  })
}

/** Makes a failed result again, of the picture that it was for. Then, or from a finished one, the next steps run. */
export function runOnward(canvas: LivingCanvas, output: NodeOf<'output'>): Promise<void> {
  return canvas.whileWorking(async () => {
    await recipesAtHand()
    const { promptNodeId, origin, status, fileName } = output.data
    const way = { path: new Set<string>(), suggested: new Set<string>() }
    if (status === 'completed' && fileName) {
      return runNextSteps(canvas, promptNodeId, [{ chained: fileName, result: fileName }], way)
    }
    const result = origin?.chained ?? null
    const made: string[] = []
    const chained = result && (await throughEffects(canvas, promptNodeId, result, made))
    // Otherwise the card of the effect says what went wrong.
    if (chained || !result) await runStep(canvas, promptNodeId, { chained, result, again: output, ...way })
    await dropStepFiles(canvas, made)
  })
}

/** A result as it reaches a step, with the effects on the way there. Null when one fails. */
async function throughEffects(
  canvas: LivingCanvas,
  nodeId: string,
  result: string,
  made: string[],
): Promise<string | null> {
  const source = chainSource(canvas, nodeId)
  if (source?.type !== 'function' || !isShaderRecipeNode(source)) return result
  const input = await throughEffects(canvas, source.id, result, made)
  const [rendered] = await renderShaderStep(canvas, source, input)
  if (!rendered?.fileName) return null
  made.push(rendered.fileName)
  return rendered.fileName
}

/** What the user has launched. */
interface AskedRun {
  /** As it stood in the node then. */
  written?: WrittenPrompt
  images?: readonly RecipeImage[] | undefined
}

interface Way {
  /** The nodes on the way here. */
  path: ReadonlySet<string>
  /** Nodes that this launch has had scenes suggested for. */
  suggested: Set<string>
}

interface Arrival extends StepInput, Way {
  asked?: AskedRun | undefined
}

async function runStep(canvas: LivingCanvas, nodeId: string, arrival: Arrival): Promise<void> {
  await until(() => isEnriching(canvas.node(nodeId))).toBe(false)
  if (arrival.path.has(nodeId) || !(await canBePlanned(canvas, nodeId))) return
  const node = canvas.node(nodeId)
  // Nobody wants a result again that was deleted meanwhile.
  if (!node || (arrival.again && !canvas.node(arrival.again.id))) return
  countRun(node, 1)
  await makeAndGoOn(canvas, node, arrival).finally(() => countRun(node, -1))
}

const runs = shallowReactive(new WeakMap<CanvasNode, number>())

/** Its pictures are being made, or the steps behind it. */
export function isStepRunning(node: CanvasNode): boolean {
  return (runs.get(node) ?? 0) > 0
}

function countRun(node: CanvasNode, change: 1 | -1): void {
  runs.set(node, (runs.get(node) ?? 0) + change)
}

async function makeAndGoOn(canvas: LivingCanvas, node: CanvasNode, arrival: Arrival): Promise<void> {
  const results = await resultsOf(canvas, node, arrival)
  const files = results.flatMap(({ status, fileName }) => (status === 'completed' && fileName) || [])
  // An effect has no place of its own for its picture, which was only made for the steps behind it.
  const isEffect = results.some(({ outputNodeId }) => outputNodeId === node.id)
  const shown = new Set(canvas.nodes.flatMap((one) => shownFileNames(one)))
  // Whoever deletes a picture from the canvas doesn't want to pay for what would be made of it.
  const wanted = isEffect ? files : files.filter((name) => shown.has(name))
  const before = arrival.result ?? (node.type === 'function' ? (node.data.chainedRef ?? null) : null)
  const pictures = wanted.map((chained) => ({ chained, result: isEffect ? before : chained }))
  await runNextSteps(canvas, node.id, pictures, arrival)
  if (isEffect) await dropStepFiles(canvas, files)
}

/** Whoever has a step's words written anew while the one before runs wants its pictures made of the new ones. */
function isEnriching(node: CanvasNode | undefined): boolean {
  return (node?.type === 'prompt' || node?.type === 'function') && node.data.isEnriching === true
}

async function runNextSteps(
  canvas: LivingCanvas,
  nodeId: string,
  pictures: readonly StepInput[],
  { path, suggested }: Way,
): Promise<void> {
  const way = { path: new Set([...path, nodeId]), suggested }
  const targets = chainTargets(canvas, nodeId)
  await Promise.all(
    pictures.flatMap((picture) =>
      targets.map((target) => runStep(canvas, target.id, { ...picture, ...way })),
    ),
  )
}

async function resultsOf(canvas: LivingCanvas, node: CanvasNode, arrival: Arrival): Promise<RunResult[]> {
  const { images: asked, written = writtenIn(node) } = arrival.asked ?? {}
  const { chained, result, again } = arrival
  const input = { chained, result, again }
  if (node.type === 'prompt') return runPrompt(canvas, node.id, input, written)
  const recipe = node.type === 'function' ? findRecipe(node.data.recipeId) : undefined
  if (node.type !== 'function' || !recipe) return []
  if (recipe.analyzer === 'mockup-maker' && !asked && !again) {
    // Its own picture comes first. What to make of it, the user decides. It has room for the scenes of one picture.
    const [first] = recipePictures(canvas, node, chained)
    if (first && !arrival.suggested.has(node.id)) {
      arrival.suggested.add(node.id)
      await analyzeMockupSource(canvas, node.id, recipe, first)
    }
    return []
  }
  await gatherRunModels(recipe, canvas.models)
  const images = asked ?? planRecipe(canvas, node, { chained, again, text: written.prompt })
  const refs = images.flatMap(({ pictures }) => pictures)
  if (isLocalRecipe(recipe.id)) return runLocalStep(canvas, node, { recipe, refs, input })
  const drawsLogo = recipe.inputMode === 'no-input'
  return runFunctionRecipe(canvas, node.id, {
    recipe,
    images,
    userPrompt: recipe.allowUserPrompt || drawsLogo ? written.prompt : '',
    ...(drawsLogo && {
      recipePromptExtra: logoInstructions(readLogoType(node.data['logoType']), refs.length > 0),
    }),
    input,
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
  order: LocalOrder,
): Promise<RunResult[]> {
  const { recipe, refs } = order
  if (recipe.id === CUTOUT_RECIPE_ID) {
    return runCutoutRecipe(canvas, node.id, { ...order, autoCrop: readAutoCrop(node.data) })
  }
  if (recipe.id === UPSCALE_RECIPE_ID) {
    return runUpscaleRecipe(canvas, node.id, { ...order, scale: readUpscaleScale(node.data) })
  }
  return renderShaderStep(canvas, node, refs.at(-1) ?? null)
}
