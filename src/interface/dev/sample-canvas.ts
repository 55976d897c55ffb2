/*
 * Builds one canvas that lays out sample nodes by type and state, with some of them connected.
 * `row` places the nodes of one type side by side and makes their ids from a row name and a state;
 * the main function then moves the rows below one another and draws edges by those ids. Models and
 * pictures come from the caller, so what some nodes show depends on what is passed in.
 */
import type { CanvasEdge, Orchestration } from '#shared/canvas/canvas-document.ts'
import { emptyGlobals } from '#shared/canvas/canvas-document.ts'
import {
  type CanvasNodeData,
  type CanvasNodeType,
  newNodeData,
  type NodeOf,
} from '#shared/canvas/canvas-nodes.ts'
import type { PortId } from '#shared/canvas/node-ports.ts'
import type { AdminModel } from '#shared/maker/admin-models.ts'

/**
 * A node of whichever type, so that rows of different types fit in one list.
 */
type Sample = NodeOf<CanvasNodeType>

/** Every node in every state, with pictures of the user's own library. */
export function sampleCanvas(files: readonly string[], models: readonly AdminModel[]): Orchestration {
  // The first enabled model, or an empty id when there is none; the settings, the output and the
  // canvas globals share it.
  const model = models.find(({ isEnabled }) => isEnabled)?.id ?? ''
  // When no model is switched off, a made-up id is used instead.
  const switchedOff = models.find(({ isEnabled }) => !isEnabled)?.id ?? 'nobody/knows-it'
  const settings = newNodeData.promptSettings({ model, aspectRatio: '4:5', numberOfRuns: 2 }, models)
  // The finished state, from which the other output nodes are copied with a few fields changed.
  // `promptNodeId` has to match the id that `row` makes from `prompt` and `full`. Without files
  // the name is null even here.
  const output: CanvasNodeData['output'] = {
    promptNodeId: 'prompt-full',
    prompt: 'A teapot',
    model,
    aspectRatio: '1:1',
    outputFormat: 'jpg',
    status: 'completed',
    imageId: 'sample',
    fileName: files[0] ?? null,
    error: null,
  }
  const text = 'A small green teapot on a linen cloth, morning light from the left, steam rising. '
  // Not taken from `files`, so that some nodes point at a picture that is not in the list passed
  // in.
  const gone = 'gone.png'
  // Without an SVG among the files, the two vector nodes hold no picture and look like the empty
  // one.
  const vectors = files.filter((name) => name.endsWith('.svg'))

  // The first string and the state together make the node's id, and the edges below spell those
  // ids out: renaming the state `full` of the prompt row would leave four edges pointing at
  // nothing. The number is the horizontal distance from one node to the next. With few files the
  // slices simply come out shorter.
  const rows: Sample[][] = [
    row('settings', 'promptSettings', 330, [
      ['full', settings],
      ['open', { ...settings, advancedOpen: true }],
      ['without-model', { ...settings, model: '' }],
      ['switched-off', { ...settings, model: switchedOff }],
      ['unknown-model', { ...settings, model: 'gone/model' }],
    ]),
    row('prompt', 'prompt', 460, [
      ['empty', newNodeData.prompt()],
      ['full', { ...newNodeData.prompt(), prompt: text }],
      ['long', { ...newNodeData.prompt(), prompt: text.repeat(8) }],
      ['expanded', { ...newNodeData.prompt(), prompt: text.repeat(8), promptExpanded: true }],
      [
        'versions',
        { ...newNodeData.prompt(), prompt: text, originalPrompt: 'A teapot', enrichedPrompt: text },
      ],
      ['enriching', { ...newNodeData.prompt(), prompt: text, isEnriching: true }],
      ['generating', { ...newNodeData.prompt(), prompt: text, isGenerating: true }],
      ['failed', { ...newNodeData.prompt(), prompt: text, error: 'The service gave no answer.' }],
    ]),
    row('splitter', 'splitter', 300, [
      ['empty', {}],
      ['settings', {}],
      ['images', {}],
    ]),
    row('image', 'image', 360, [
      ['empty', newNodeData.image()],
      ['one', newNodeData.image(files.slice(0, 1))],
      ['two', newNodeData.image(files.slice(0, 2))],
      ['many', newNodeData.image(files)],
      ['gone', newNodeData.image([gone])],
      ['one-gone', newNodeData.image([...files.slice(0, 1), gone])],
      ['vector', newNodeData.image(vectors.slice(0, 1))],
      ['vectors', newNodeData.image(vectors)],
      ['uploading', { ...newNodeData.image(), isUploading: true }],
      ['uploading-more', { ...newNodeData.image(files.slice(0, 1)), isUploading: true }],
      ['uploading-grid', { ...newNodeData.image(files.slice(0, 3)), isUploading: true }],
      ['refused', { ...newNodeData.image(), uploadError: 'Upload failed' }],
    ]),
    row('output', 'output', 360, [
      ['done', output],
      ['busy', { ...output, status: 'processing', fileName: null }],
      ['failed', { ...output, status: 'failed', fileName: null, error: 'The service gave no answer.' }],
      ['unsettled', { ...output, status: 'unsettled', fileName: null, error: 'Nobody knows.' }],
      ['deleted', { ...output, status: 'deleted', fileName: null }],
      ['gone', { ...output, fileName: gone }],
    ]),
  ]
  let y = 0
  // One height for each row, in the same order. The rows start at 0, 620, 1140, 1400 and 1860. A
  // new row needs an entry here as well: adding undefined would make `y` NaN for the rows after
  // it.
  const heights = [620, 520, 260, 460, 460]
  const nodes = rows.flatMap((samples, index) => {
    // `x` stays as `row` set it; only the vertical place is filled in, on a copy.
    const placed = samples.map((node) => ({ ...node, position: { x: node.position.x, y } }))
    y += heights[index]!
    return placed
  })
  return {
    id: 0,
    title: 'Samples',
    globals: { ...emptyGlobals(), model },
    nodes,
    edges: [
      line('settings-full', 'settings-out', 'splitter-settings', 'split-in'),
      line('settings-open', 'settings-out', 'splitter-settings', 'split-in'),
      line('splitter-settings', 'split-out', 'prompt-full', 'settings-in'),
      line('settings-switched-off', 'settings-out', 'prompt-long', 'settings-in'),
      line('image-one', 'image-out', 'splitter-images', 'split-in'),
      line('image-one', 'image-out', 'prompt-full', 'image-in'),
      line('prompt-full', 'prompt-out', 'output-done', 'output-in'),
      line('prompt-full', 'prompt-out', 'output-busy', 'output-in'),
    ],
    createdAt: 0,
    updatedAt: 0,
  }
}

/**
 * The type parameter ties the data to the node type, so a row of prompts can't be given image
 * data.
 */
function row<Type extends CanvasNodeType>(
  name: string,
  type: Type,
  step: number,
  samples: [state: string, data: CanvasNodeData[Type]][],
): NodeOf<Type>[] {
  // Vertical places are left at 0 for the caller. With a step of 460, the third prompt stands at x
  // 920.
  return samples.map(([state, data], index) => ({
    id: `${name}-${state}`,
    type,
    position: { x: index * step, y: 0 },
    data,
  }))
}

/**
 * The id holds the two nodes but not their ports, so a second edge between the same pair would
 * repeat an id.
 */
function line(source: string, sourceHandle: PortId, target: string, targetHandle: PortId): CanvasEdge {
  return { id: `${source}-${target}`, source, sourceHandle, target, targetHandle }
}
