/*
 * Makes pictures with the cutout and upscale models of this computer. Both entry points reduce
 * their recipe to a job, and one shared runner reads the input files, counts the runs on the node
 * and starts the files one after another. Before a job starts, it waits in the queue of its node
 * and then in the queue common to all nodes. What the bridge answers becomes an output node, which
 * is followed by its job id or marked as failed. Stopping only raises a number on the node, so the
 * image in progress is still finished.
 */
import type { IpcResult } from '#bridge/ipc-result.ts'
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { CUTOUT_MODEL_ID, CUTOUT_RECIPE_ID } from '#shared/media/cutout-recipe.ts'
import { UPSCALE_MODEL_ID, UPSCALE_RECIPE_ID, type UpscaleScale } from '#shared/media/upscale-recipe.ts'
import { failureWords } from '#interface/base/failure-text.ts'
import { bridge } from '../../bridge.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import type { CanvasRecipe } from '../recipes/canvas-recipes.ts'
import { countRuns, readInputs, recipeOrigin } from './recipe-run.ts'
import {
  createOutputNode,
  failOutput,
  followOutput,
  NO_INPUT,
  type RunResult,
  type StepInput,
} from './run-outputs.ts'

export interface LocalOrder {
  recipe: CanvasRecipe
  refs: readonly string[]
  input?: StepInput
}

/** One image for the models on this computer. */
interface LocalJob {
  title: string
  modelId: string
  input: StepInput | undefined
  /**
   * Answers once the job is accepted, with its id. The picture itself is waited for in
   * `followOutput`.
   */
  start: (fileName: string) => Promise<IpcResult<{ jobId: string }>>
}

export function runCutoutRecipe(
  canvas: LivingCanvas,
  nodeId: string,
  { recipe, refs, input, autoCrop }: LocalOrder & { autoCrop: boolean },
): Promise<RunResult[]> {
  const { title } = recipe
  return runLocally(canvas, nodeId, refs, {
    title,
    modelId: CUTOUT_MODEL_ID,
    input,
    // An empty title leaves `label` out altogether and sends null as `recipeTitle`.
    start: (fileName) =>
      bridge.startCutout({
        fileName,
        ...(title && { label: title }),
        recipeId: CUTOUT_RECIPE_ID,
        recipeTitle: title || null,
        orchestrationId: canvas.id,
        autoCrop,
        keyed: false,
      }),
  })
}

export function runUpscaleRecipe(
  canvas: LivingCanvas,
  nodeId: string,
  { recipe, refs, input, scale }: LocalOrder & { scale: UpscaleScale },
): Promise<RunResult[]> {
  // The scale becomes part of the title, so "Upscale" at 2 reads "Upscale ×2" in the label and in
  // the prompt of the output.
  const title = `${recipe.title} ×${scale}`
  return runLocally(canvas, nodeId, refs, {
    title,
    modelId: UPSCALE_MODEL_ID,
    input,
    start: (fileName) =>
      bridge.startUpscale({
        fileName,
        scale,
        label: title,
        recipeId: UPSCALE_RECIPE_ID,
        recipeTitle: title,
        orchestrationId: canvas.id,
      }),
  })
}

/** How often a node was stopped: each time all of its runs end with the image that is being made. */
const stops = new WeakMap<NodeOf<'function'>, number>()

/**
 * Aborts nothing by itself: runs compare this number with the one they began with, just before
 * each image.
 */
export function cancelLocalRun(canvas: LivingCanvas, nodeId: string): void {
  const node = canvas.node(nodeId)
  if (node?.type === 'function') stops.set(node, stopsOf(node) + 1)
}

function stopsOf(node: NodeOf<'function'>): number {
  return stops.get(node) ?? 0
}

function runLocally(
  canvas: LivingCanvas,
  nodeId: string,
  files: readonly string[],
  job: LocalJob,
): Promise<RunResult[]> {
  return canvas.whileWorking(async () => {
    const node = canvas.node(nodeId)
    if (node?.type !== 'function' || files.length === 0) return []
    // Taken before the inputs are read, so a stop during the reading counts too. A run that begins
    // at 2 skips its remaining images once the number is 3, while a run started after that stop
    // begins at 3 and goes on.
    const earlierStops = stopsOf(node)
    const readable = await readInputs(canvas, node, files)
    if (!readable) return []
    // All files are counted at once, and the same number is taken off at the end, even when the
    // run breaks off halfway.
    countRuns(canvas, node, files.length)
    try {
      const results: RunResult[] = []
      for (const fileName of files.map(readable)) {
        // A job begins only when its turn has come: until then it can be called off.
        const result = await inTurn(node, async () =>
          stopsOf(node) > earlierStops || !canvas.node(nodeId) ? null : runJob(canvas, node, fileName, job),
        )
        // Null means that the node was stopped or deleted before this image had its turn. The
        // results made so far are still returned.
        if (!result) break
        results.push(result)
      }
      return results
    } finally {
      countRuns(canvas, node, -files.length)
    }
  })
}

/**
 * Both queues hold promises that never reject, otherwise one failed job would block those behind
 * it.
 */
let localJobQueue: Promise<unknown> = Promise.resolve()
const ownQueues = new WeakMap<NodeOf<'function'>, Promise<unknown>>()

/**
 * The models take one image at a time, so nodes and documents take turns, image by image. A chain runs a node many times
 * at once: its images wait for each other first, and only one stands among those of the others.
 */
function inTurn<Result>(node: NodeOf<'function'>, work: () => Promise<Result>): Promise<Result> {
  // The common queue is joined only when the node's own turn has come. If node A has three images
  // waiting and B asks for one while A's first is being made, the order is A, B, A, A.
  const turn = (ownQueues.get(node) ?? Promise.resolve()).then(() => {
    const common = localJobQueue.then(work)
    // The queue swallows the error, but the caller still gets it through `common`.
    localJobQueue = common.catch(() => {})
    return common
  })
  ownQueues.set(
    node,
    turn.catch(() => {}),
  )
  return turn
}

async function runJob(
  canvas: LivingCanvas,
  node: NodeOf<'function'>,
  fileName: string,
  { title, modelId, input = NO_INPUT, start }: LocalJob,
): Promise<RunResult> {
  // The output node is placed only after the bridge has answered, because it carries the job id. A
  // job that was refused gets null instead.
  const place = (imageId: string | null) =>
    createOutputNode(
      canvas,
      node,
      {
        prompt: title,
        model: modelId,
        aspectRatio: '',
        outputFormat: 'png',
        imageId,
        origin: recipeOrigin(fileName, input),
      },
      input,
      'function-out',
    )
  try {
    const answer = await start(fileName)
    if (!answer.ok) return failOutput(canvas, place(null), answer.error)
    return await followOutput(canvas, place(answer.jobId), answer.jobId, {
      prompt: title,
      modelId,
      aspectRatio: '',
      outputFormat: 'png',
      createdAt: Date.now(),
      referenceFileNames: [fileName],
    })
  } catch (cause) {
    return failOutput(canvas, place(null), failureWords(cause))
  }
}
