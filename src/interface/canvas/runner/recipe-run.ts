/*
 * Turns an order for recipe images into output nodes on the canvas. The input files are first made
 * readable, then each image has its references, model, shape and prompt settled as a job, and the
 * jobs are started side by side. Trouble with the inputs is written on the function node and ends
 * the run, while trouble with one order goes to that image's own output node and leaves the others
 * alone. The node's count of active runs rises before the jobs are prepared and falls by the same
 * number afterwards, also after an error.
 */
import type { NodeOf, ResultOrigin } from '#shared/canvas/canvas-nodes.ts'
import { failureSentence } from '#shared/failures.ts'
import {
  ASPECT_RATIO_CHOICES,
  modelAspectRatios,
  nearestAspectRatio,
  ratioValue,
} from '#shared/generation/aspect-ratios.ts'
import type { RecipeTask } from '#shared/maker/admin-recipes.ts'
import { useGenerationKillSwitch } from '#interface/account/generation-pause.ts'
import { failureWords } from '#interface/base/failure-text.ts'
import { savedFileExists } from '#interface/media/saved-files.ts'
import { bridge } from '../../bridge.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { type CanvasRecipe, localizedRecipeText } from '../recipes/canvas-recipes.ts'
import { heardRecipe } from '../recipes/recipe-lists.ts'
import { flattenSvgInputs, pictureOfDrawing } from './flatten-vectors.ts'
import { type RecipeImage, recipePrompt } from './recipe-plan.ts'
import {
  createOutputNode,
  failOutput,
  followOutput,
  NO_INPUT,
  orderImage,
  type RunResult,
  type StepInput,
} from './run-outputs.ts'

/**
 * Each entry of images becomes one job, ordered with a count of 1.
 */
export interface RecipeOrder {
  recipe: CanvasRecipe
  images: readonly RecipeImage[]
  userPrompt?: string
  /** Added to the recipe's own prompt. */
  recipePromptExtra?: string
  input?: StepInput
}

/** An image as it is ordered. */
interface RecipeJob {
  refs: readonly string[]
  /**
   * Only recorded as the origin of the result. What the model receives are the refs.
   */
  picture: string | null
  modelId: string
  /**
   * The shape that is ordered. The output node shows the one that ratioFromModel finds for the
   * model.
   */
  aspectRatio: string
  prompt: string
}

/** Makes these images, and answers what came of each. */
export function runFunctionRecipe(
  canvas: LivingCanvas,
  nodeId: string,
  order: RecipeOrder,
): Promise<RunResult[]> {
  return canvas.whileWorking(async () => {
    const node = canvas.node(nodeId)
    if (node?.type !== 'function') return []
    const { images } = order
    if (images.length === 0) return []
    // The pictures of all images are read together, so one lookup serves every job.
    const readable = await readInputs(
      canvas,
      node,
      images.flatMap(({ pictures }) => pictures),
    )
    if (!readable) return []
    // Comes after the inputs are read: a rise clears the node's error, and the reason for
    // unreadable inputs has to stay.
    countRuns(canvas, node, images.length)
    try {
      // Promise.all keeps the order, so jobs and results line up with the images that were
      // ordered.
      const jobs = await Promise.all(images.map((image) => readyJob(order, image, readable)))
      // Nobody pays for images whose node or place was deleted while this was prepared.
      const again = order.input?.again
      if (!canvas.node(nodeId) || (again && !canvas.node(again.id))) return []
      const results = await Promise.all(jobs.map((job) => startRecipeGeneration(canvas, node, order, job)))
      // Not awaited: the results needn't wait for the recipe's own picture, and a failure there is
      // swallowed.
      if (order.recipe.kind === 'custom') void keepFirstResult(order.recipe, results)
      return results
    } finally {
      // Also reached by the early return above and by a throw, else the node would go on counting
      // runs that are over.
      countRuns(canvas, node, -images.length)
    }
  })
}

/** Names each input file as image models can read it; null, with the reason on the node, where one can't be had. */
export async function readInputs(
  canvas: LivingCanvas,
  node: NodeOf<'function'>,
  refs: readonly string[],
): Promise<((name: string) => string) | null> {
  try {
    const flattened = await flattenSvgInputs(canvas, node.id, refs)
    // A file without an entry in the map keeps its own name, so callers can pass any name through.
    return (name) => flattened.get(name) ?? name
  } catch (cause) {
    canvas.updateNodeData(node, { error: failureWords(cause) })
    return null
  }
}

/** A node may run again before its last images are there. */
export function countRuns(canvas: LivingCanvas, node: NodeOf<'function'>, change: number): void {
  // With 2 active, a change of 3 gives 5 and a later -3 gives 2 again. A missing count is taken as
  // 0, and the result never drops below that.
  const activeRuns = Math.max(0, (node.data.activeRuns ?? 0) + change)
  // Only a start wipes the old error. A finish leaves standing what was written meanwhile.
  canvas.updateNodeData(node, { activeRuns, ...(change > 0 && { error: null }) })
}

/**
 * An image's own prompt replaces the recipe's, so the extra text and the user's words are left out
 * then. The first reference is measured only when the image names no shape.
 */
async function readyJob(
  { recipe, recipePromptExtra = '', userPrompt = '' }: RecipeOrder,
  { pictures, picture, model, aspectRatio, prompt }: RecipeImage,
  readable: (name: string) => string,
): Promise<RecipeJob> {
  const refs = pictures.map(readable)
  return {
    refs,
    picture: picture && readable(picture),
    modelId: model?.id ?? '',
    aspectRatio: aspectRatio || aspectRatioForSize(await pictureSize(refs[0] ?? '')),
    prompt: prompt ?? recipePrompt(recipe, recipePromptExtra, userPrompt),
  }
}

/** The choice nearest to the picture's own shape. Of two equally near ones the earlier counts. */
export function aspectRatioForSize({ width, height }: { width: number; height: number }): string {
  // Zeros come from pictureSize for an unreadable picture. They would make the division below
  // useless, so the shape is square.
  if (!width || !height) return '1:1'
  let nearest = '1:1'
  let smallest = Infinity
  for (const { id } of ASPECT_RATIO_CHOICES) {
    // Both are width over height: a picture of 1600 by 900 gives about 1.78, so 1:1 lies 0.78 away
    // from it. A choice without a value counts as 1.
    const distance = Math.abs((ratioValue(id) ?? 1) - width / height)
    if (distance < smallest) [nearest, smallest] = [id, distance]
  }
  return nearest
}

/** Nothing for a picture that can't be read. */
async function pictureSize(name: string): Promise<{ width: number; height: number }> {
  // A rejected call and an answer that isn't ok end alike, as 0 by 0.
  const answer = await bridge.mediaImageInfo(name).catch(() => null)
  return { width: (answer?.ok && answer.width) || 0, height: (answer?.ok && answer.height) || 0 }
}

async function startRecipeGeneration(
  canvas: LivingCanvas,
  node: NodeOf<'function'>,
  { recipe, userPrompt = '', input = NO_INPUT }: RecipeOrder,
  { refs, picture, modelId, aspectRatio, prompt }: RecipeJob,
): Promise<RunResult> {
  // Called when it is known how the order went, so that the node starts with its job's id or with
  // null. resumeOutputs goes on only with nodes that have an id.
  const place = (imageId: string | null) =>
    createOutputNode(
      canvas,
      node,
      {
        prompt,
        model: modelId,
        aspectRatio: ratioFromModel(canvas, modelId, aspectRatio),
        outputFormat: 'jpg',
        imageId,
        origin: recipeOrigin(picture, input),
      },
      input,
      'function-out',
    )
  // Nothing is ordered during a pause, yet the image still gets a node that says why it failed.
  if (useGenerationKillSwitch().isPaused.value) {
    return failOutput(canvas, place(null), failureSentence('errors.generationsPaused'))
  }
  const task = recipeTaskFor(recipe.tasks, modelId)
  const taskLabel = task && localizedRecipeText(task.label)
  try {
    // Optional keys are left out rather than sent empty. All refs count as the user's own, as a
    // recipe adds no others here.
    const answer = await orderImage({
      prompt,
      enriched: node.data.enriched === true,
      ownReferenceCount: refs.length,
      modelId,
      aspectRatio,
      outputFormat: 'jpg',
      count: 1,
      referenceFileNames: [...refs],
      recipeId: recipe.id,
      ...(recipe.title && { recipeTitle: recipe.title }),
      ...(userPrompt.trim() && { userPrompt: userPrompt.trim() }),
      ...(task && { taskKey: task.key }),
      ...(taskLabel && { taskLabel }),
      orchestrationId: canvas.id,
    })
    if (!answer.ok) return failOutput(canvas, place(null), answer.error)
    const [jobId] = answer.jobIds
    // An accepted order without a job id leaves nothing to follow, so it counts as failed.
    if (!jobId) return failOutput(canvas, place(null), failureSentence('errors.noJobId'))
    return await followOutput(canvas, place(jobId), jobId, {
      prompt,
      modelId,
      aspectRatio,
      outputFormat: 'jpg',
      createdAt: Date.now(),
      referenceFileNames: [...refs],
    })
  } catch (cause) {
    return failOutput(canvas, place(null), failureWords(cause))
  }
}

/**
 * A picture from the chain is not noted as the node's own. With chained "a.png", result "b.png"
 * and picture "a.png", the origin is chained "b.png" and picture null. The picture has been
 * through readInputs, so the name from pictureOfDrawing is compared too.
 */
export function recipeOrigin(picture: string | null, { chained, result }: StepInput): ResultOrigin {
  const isChained = picture === chained || picture === pictureOfDrawing(chained ?? '')
  return { chained: result, picture: isChained ? null : picture, place: 0 }
}

/** A model makes the nearest shape that it knows, and its picture needs room for that. */
function ratioFromModel({ models }: LivingCanvas, modelId: string, wanted: string): string {
  // The wanted shape stands when the model is gone or has no list of shapes.
  const known = modelAspectRatios(models.find(({ id }) => id === modelId))
  return (known && nearestAspectRatio(wanted, known)) ?? wanted
}

/** Which of the recipe's steps this model does. */
function recipeTaskFor(tasks: readonly RecipeTask[] | null, modelId: string): RecipeTask | undefined {
  const images = (tasks ?? []).filter(({ kind }) => kind === 'image')
  // First the image task that names this model, then the first image task, then the last task of
  // whatever kind. Undefined only when there are no tasks.
  return images.find((task) => task.modelId === modelId) ?? images[0] ?? tasks?.at(-1)
}

/** A recipe of the user's own is shown by its first result, and by the next one when that was deleted. */
async function keepFirstResult(recipe: CanvasRecipe, results: readonly RunResult[]): Promise<void> {
  // First in the order of the images, not the first to be finished.
  const first = results.find(({ status, fileName }) => status === 'completed' && fileName)
  if (!first) return
  try {
    // The stored recipe is asked, since the one in the order may have been read before another run
    // gave it a picture.
    const stored = await bridge.getCustomRecipe(recipe.id)
    if (!stored.ok || (await savedFileExists(stored.recipe.previewFileName ?? ''))) return
    const answer = await bridge.updateCustomRecipe(recipe.id, { previewFileName: first.fileName })
    if (answer.ok) heardRecipe(answer.recipe)
  } catch {
    // The recipe works without a picture of its own.
  }
}
