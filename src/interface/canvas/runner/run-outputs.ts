import type { GenerationBatchRequest, GenerationBatchResult } from '#bridge/generation.ts'
import { type CanvasNode, type CanvasNodeData, nodeFiles, type NodeOf } from '#shared/canvas/canvas-nodes.ts'
import type { PortId } from '#shared/canvas/node-ports.ts'
import { failureSentence } from '#shared/failures.ts'
import type { GenerationRecord, GenerationStatus } from '#shared/generation/generation-records.ts'
import { LOCAL_JOB_POLL_ATTEMPTS } from '#shared/generation/generation-rules.ts'
import { nextOrderNumber } from '#interface/generation/order-number.ts'
import type { GenerationSeed } from '#interface/generation/started-generation.ts'
import { QUEUED_POLL_ATTEMPTS, useGenerationPoll } from '#interface/generation/use-generation-poll.ts'
import { bridge } from '../../bridge.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { newEdge } from '../new-elements.ts'
import { everyNode } from '../removals.ts'
import { resultPlace } from '../rules/result-places.ts'
import { chainTargets } from './chain-plan.ts'

/** What came of one planned image. */
export interface RunResult {
  outputNodeId: string
  status: GenerationStatus
  fileName: string | null
  error: string | null
}

type Output = NodeOf<'output'>
type OutputData = CanvasNodeData['output']

/** What a step runs for, beside what its node says. */
export interface StepInput {
  /** The picture that has come along the chain. */
  chained: string | null
  /** The same as it was before effects were put on it. */
  result: string | null
  /** The failed result that alone is made again. It keeps its place and its lines. */
  again?: Output | undefined
}

export const NO_INPUT: StepInput = { chained: null, result: null }

/** A node for one image, beside the node that makes it and joined to it. */
export function createOutputNode(
  canvas: LivingCanvas,
  source: CanvasNode,
  given: Pick<OutputData, 'prompt' | 'model' | 'aspectRatio' | 'outputFormat'> & Partial<OutputData>,
  { again }: StepInput,
  sourcePort: PortId = 'prompt-out',
): Output {
  const id = `output-${source.id}-${crypto.randomUUID()}`
  const data: OutputData = {
    promptNodeId: source.id,
    status: 'processing',
    imageId: null,
    fileName: null,
    error: null,
    awaitsChain: chainTargets(canvas, source.id).length > 0,
    ...given,
  }
  const chained = given.origin?.chained
  for (const node of chained ? everyNode(canvas) : []) {
    if (node.type !== 'output' || node.data.fileName !== chained) continue
    canvas.updateNodeData(node, { awaitsChain: false })
  }
  const failed = again && canvas.node(again.id)
  if (failed?.type === 'output') {
    canvas.updateNodeData(failed, data)
    return failed
  }
  const [output] = canvas.add({
    nodes: [{ id, type: 'output', position: resultPlace(canvas, source.id, given.aspectRatio), data }],
    edges: [newEdge(source.id, sourcePort, id, 'output-in')],
  })
  return output as Output
}

/** Every launch means images of its own. A double click is caught by the rest after it. */
export function orderImage(request: GenerationBatchRequest): Promise<GenerationBatchResult> {
  return bridge.startGenerationBatch({ ...request, repetition: nextOrderNumber() })
}

export function failOutput(canvas: LivingCanvas, output: Output, error: string): RunResult {
  return settleOutput(canvas, output, { status: 'failed', fileName: null, error })
}

/** Waits for the image of an output, and puts it there. */
export async function followOutput(
  canvas: LivingCanvas,
  output: Output,
  jobId: string,
  seed: GenerationSeed,
): Promise<RunResult> {
  const isLocal = seed.modelId.startsWith('local/')
  const { poll } = useGenerationPoll({
    maxAttempts: isLocal ? LOCAL_JOB_POLL_ATTEMPTS : QUEUED_POLL_ATTEMPTS,
  })
  // It is being paid for: its place must be known whatever happens to the studio.
  void canvas.flushSave()
  return new Promise((resolve, reject) => {
    poll(jobId, seed, (record) => resolve(settleOutput(canvas, output, outcomeOf(record)))).catch(reject)
  })
}

/** Goes on with the images that were being made when the studio was closed. */
export function resumeOutputs(canvas: LivingCanvas): void {
  for (const node of canvas.nodes) {
    if (node.type !== 'output') continue
    const { status, imageId, prompt, model, aspectRatio, outputFormat } = node.data
    if (!imageId || (status !== 'processing' && status !== 'unsettled')) continue
    const seed = {
      prompt,
      modelId: model,
      aspectRatio: aspectRatio || '1:1',
      outputFormat,
      createdAt: Date.now(),
      referenceFileNames: [],
    }
    void canvas.whileWorking(() => followOutput(canvas, node, imageId, seed))
  }
}

function outcomeOf({ status, fileName, error, outputFormat, aspectRatio }: GenerationRecord) {
  const hasFailed = status === 'failed' || status === 'unsettled'
  return {
    status,
    fileName,
    outputFormat,
    aspectRatio,
    error: hasFailed ? error || failureSentence('errors.generationFailed') : null,
  }
}

function settleOutput(
  canvas: LivingCanvas,
  output: Output,
  outcome: Pick<OutputData, 'status' | 'fileName' | 'error'> & Partial<OutputData>,
): RunResult {
  const { status, fileName, error } = outcome
  // It may have been removed, and can come back.
  const node = output as CanvasNode
  // Other pictures were dropped onto it meanwhile, so it is an ordinary image now.
  if (node.type === 'image') {
    if (fileName) canvas.updateNodeData(node, nodeFiles([...node.data.fileNames, fileName]))
  } else canvas.updateNodeData(output, outcome)
  return { outputNodeId: output.id, status, fileName, error }
}
