/*
 * Turns one prompt node into generation jobs, one for each planned run. The output nodes are
 * placed first, so that they stand on the canvas while the inputs are prepared. Then wired
 * pictures are awaited, drawings become JPEGs and the context is gathered, once for all outputs.
 * After that the images are ordered side by side, and each output follows its own job. A failure
 * in the preparation marks all outputs, a later one only its own.
 */
import { watch } from 'vue'
import type { GenerationBatchRequest } from '#bridge/generation.ts'
import { hasStrayedSplitter, imageInputFiles, wiredPictures } from '#shared/canvas/canvas-graph.ts'
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { useGenerationKillSwitch } from '#interface/account/generation-pause.ts'
import { failureWords } from '#interface/base/failure-text.ts'
import { ensureTitle } from '../canvas-title.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { picturesArrive } from './awaited-pictures.ts'
import { type FlattenedFiles, flattenSvgInputs } from './flatten-vectors.ts'
import { gatherRunContext } from './run-context.ts'
import {
  createOutputNode,
  failOutput,
  followOutput,
  NO_INPUT,
  orderImage,
  type RunResult,
  type StepInput,
} from './run-outputs.ts'
import { planAgain, type PlannedRun, planRuns } from './run-plan.ts'
import { type RunContext, runRequest } from './run-request.ts'

type PromptNode = NodeOf<'prompt'>

/**
 * The part of a prompt node that a run holds on to, while its user may go on typing.
 */
export type WrittenPrompt = Pick<PromptNode['data'], 'prompt' | 'enriched'>

interface PlannedOutput extends PlannedRun {
  output: NodeOf<'output'>
}

/**
 * Makes every image that a prompt node plans, and ends when all of them have. It goes on without its page.
 */
export function runPrompt(
  canvas: LivingCanvas,
  promptId: string,
  input: StepInput = NO_INPUT,
  given?: WrittenPrompt,
): Promise<RunResult[]> {
  return canvas.whileWorking(async () => {
    const node = canvas.node(promptId)
    if (node?.type !== 'prompt') return []
    // What is typed from now on belongs to the next run.
    const { prompt, enriched } = given ?? node.data
    if (!prompt.trim()) return []
    // With `again` set, the plan is made from that one output instead of from all that is wired
    // in.
    const planned = input.again ? planAgain(canvas, input.again) : planRuns(canvas, promptId)
    if (planned.length === 0) {
      const isStrayed = hasStrayedSplitter(canvas, promptId)
      canvas.updateNodeData(node, {
        error: failureSentence(isStrayed ? 'errors.strayedSplitter' : 'errors.noSettingsConnected'),
      })
      return []
    }
    // Nothing has been awaited up to here, so the plan and its places match the canvas at the
    // moment of the launch.
    const outputs = planned.map((run) => ({ ...run, output: createOutput(canvas, node, prompt, run, input) }))
    countRun(canvas, node, 1)
    void ensureTitle(canvas, prompt)
    try {
      return await makeImages(canvas, node, { prompt, enriched }, outputs, input)
    } finally {
      countRun(canvas, node, -1)
    }
  })
}

function createOutput(
  canvas: LivingCanvas,
  node: PromptNode,
  prompt: string,
  { settings, fanImage, place }: PlannedRun,
  input: StepInput,
): NodeOf<'output'> {
  // Transparency forces PNG, whatever the settings say, since a JPEG can't hold it.
  const { model, aspectRatio, transparentBg } = settings
  return createOutputNode(
    canvas,
    node,
    {
      prompt,
      model,
      aspectRatio,
      outputFormat: transparentBg ? 'png' : settings.outputFormat,
      origin: { chained: input.result, picture: fanImage, place },
    },
    input,
  )
}

/** A node may run again before its last images are there. */
function countRun(canvas: LivingCanvas, node: PromptNode, change: 1 | -1): void {
  // Two overlapping runs raise this to 2. When the first ends it falls to 1 and the node still
  // shows as generating, until the second brings it to 0. Only a start clears the old error, so an
  // error set during the run outlives its end.
  const runRefCount = Math.max(0, (node.data.runRefCount ?? 0) + change)
  canvas.updateNodeData(node, {
    runRefCount,
    isGenerating: runRefCount > 0,
    ...(change === 1 && { error: null }),
  })
}

async function makeImages(
  canvas: LivingCanvas,
  node: PromptNode,
  { prompt, enriched }: WrittenPrompt,
  outputs: readonly PlannedOutput[],
  { chained }: StepInput,
): Promise<RunResult[]> {
  let flattened: FlattenedFiles
  let context: RunContext
  let wasRemoved = false
  // The watcher runs synchronously: a node that is deleted and put back within one tick would look
  // unchanged to a deferred one.
  const stopWatching = watch(
    () => canvas.node(node.id),
    () => (wasRemoved = true),
    { flush: 'sync' },
  )
  try {
    // The order matters. A picture must have arrived before it can be flattened, and flattening
    // puts new file names into the wired nodes. The chained picture is named separately because no
    // line brings it.
    await picturesArrive(() => wiredPictures(canvas, node.id))
    flattened = await flattenSvgInputs(canvas, node.id, chained ? [chained] : [])
    context = await gatherRunContext(canvas, node.id, prompt)
    // Though it may be back: what is wired in was out of reach.
    if (wasRemoved) throw failure('errors.removedMeanwhile')
  } catch (cause) {
    // Nothing has been ordered yet, so all outputs fail with the same words and the run returns no
    // results.
    const error = failureWords(cause)
    canvas.updateNodeData(node, { error })
    for (const { output } of outputs) failOutput(canvas, output, error)
    return []
  } finally {
    stopWatching()
  }
  // Read only after the flattening, so these names are already those of the JPEGs.
  const wired = imageInputFiles(canvas, node.id)
  // The chained and fanned names were fixed before the flattening and may still name a drawing. If
  // the map leads from "a.svg" to "b.jpg", "b.jpg" is sent. A name without an entry stays as it
  // is, and so does null.
  const asPicture = (name: string | null) => (name && flattened.get(name)) || name
  return Promise.all(
    outputs.map(({ settings, fanImage, output }) => {
      const request = runRequest({
        prompt: { prompt, enriched },
        settings,
        model: canvas.models.find(({ id }) => id === settings.model),
        own: { wired, chained: asPicture(chained), fanned: asPicture(fanImage) },
        context,
        orchestrationId: canvas.id,
      })
      return startPlannedGeneration(canvas, output, request)
    }),
  )
}

async function startPlannedGeneration(
  canvas: LivingCanvas,
  output: NodeOf<'output'>,
  request: GenerationBatchRequest,
): Promise<RunResult> {
  // Nobody pays for an image whose place was deleted while this was prepared. It may come back, and says so then.
  if (!canvas.node(output.id)) return failOutput(canvas, output, failureSentence('errors.removedMeanwhile'))
  // Asked right before the order, because generation may have been paused while the inputs were
  // prepared.
  if (useGenerationKillSwitch().isPaused.value) {
    return failOutput(canvas, output, failureSentence('errors.generationsPaused'))
  }
  try {
    const answer = await orderImage(request)
    if (!answer.ok) return failOutput(canvas, output, answer.error)
    const [jobId] = answer.jobIds
    // An answer can be ok and still bring no id, and then there is no job to follow.
    if (!jobId) return failOutput(canvas, output, failureSentence('errors.noJobId'))
    // Ties the place to its job before the wait begins. Until now the output had no image id from
    // this run.
    canvas.updateNodeData(output, { imageId: jobId })
    return await followOutput(canvas, output, jobId, {
      prompt: request.prompt,
      modelId: request.modelId,
      aspectRatio: request.aspectRatio,
      outputFormat: request.outputFormat === 'png' ? 'png' : 'jpg',
      createdAt: Date.now(),
      referenceFileNames: request.referenceFileNames ?? [],
    })
  } catch (cause) {
    // Errors thrown while ordering or following end here as a failed output, so the other images
    // of the run go on.
    return failOutput(canvas, output, failureWords(cause))
  }
}
