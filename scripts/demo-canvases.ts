import type { AppBridge } from '#bridge/bridge.ts'
import type { CanvasEdge } from '#shared/canvas/canvas-document.ts'
import { CONTEXT_RECIPES } from '#shared/canvas/canvas-graph.ts'
import { type CanvasNodeType, newNodeData } from '#shared/canvas/canvas-nodes.ts'
import type { PortId } from '#shared/canvas/node-ports.ts'

export interface CanvasMaterial {
  styleId: string
  characterId: string
  brandId: string
}

interface Drawing {
  title: string
  runs: number
  nodes: ReturnType<typeof node>[]
  edges: CanvasEdge[]
  /** What the first picture goes into, and where that stands. */
  next: { recipeId: string; place: Place }
}

/** Two canvases with what their prompts have made, each with a next step that is still to be run. */
export async function makeCanvases(bridge: AppBridge, material: CanvasMaterial): Promise<void> {
  const { createLivingCanvas } = await import('#interface/canvas/living-canvas.ts')
  const { newEdge, newNode } = await import('#interface/canvas/new-elements.ts')
  const { runPrompt } = await import('#interface/canvas/runner/prompt-run.ts')
  const models = await bridge.listAdminModels()
  await bridge.createCustomRecipe({
    name: 'Ink drawing',
    description: 'Redraws a picture in black ink with one colour.',
    prompt: 'Redraw the reference in black ink on white paper, and leave one colour in it.',
    modelId: (models.ok && models.models[0]?.id) || '',
  })
  for (const { title, runs, nodes, edges, next } of [inTheMorning(material), anAfternoon(material)]) {
    const stored = await bridge.createOrchestration({ title, nodes, edges, globals: { numberOfRuns: runs } })
    if (!stored.ok) throw new Error(stored.error)
    const canvas = createLivingCanvas(stored.orchestration, models.ok ? models.models : [])
    const [first] = await runPrompt(canvas, 'prompt')
    if (!first?.fileName) throw new Error(`${title}: ${first?.error ?? 'no picture came'}`)
    const [x, y] = next.place
    const step = newNode('function', { x, y }, newNodeData.function(next.recipeId))
    canvas.add({ nodes: [step], edges: [newEdge(first.outputNodeId, 'image-out', step.id, 'image-in')] })
    await canvas.flushSave()
  }
}

function anAfternoon({ styleId, characterId }: CanvasMaterial): Drawing {
  return {
    title: 'An afternoon with Mara',
    runs: 2,
    nodes: [
      node('style', 'function', [0, 0], { recipeId: CONTEXT_RECIPES.style, styleId }),
      node('mara', 'function', [0, 250], { recipeId: CONTEXT_RECIPES.character, characterId }),
      node('pose', 'function', [0, 565], { recipeId: CONTEXT_RECIPES.pose }),
      prompt('prompt', [480, 120], 'Mara reads a book on a green armchair by the window'),
      prompt('dance', [480, 690], 'A dancer on the beach at sunset'),
    ],
    edges: [
      line('style', 'function-out', 'prompt', 'image-in'),
      line('mara', 'function-out', 'prompt', 'image-in'),
      line('pose', 'function-out', 'dance', 'image-in'),
    ],
    next: { recipeId: 'bw-line-art', place: [1664, 120] },
  }
}

function inTheMorning({ brandId }: CanvasMaterial): Drawing {
  return {
    title: 'Bread at six in the morning',
    runs: 1,
    nodes: [
      node('brand', 'function', [0, 120], { recipeId: CONTEXT_RECIPES.brand, brandId }),
      prompt('prompt', [480, 120], 'A loaf of bread on the counter at six in the morning'),
    ],
    edges: [line('brand', 'function-out', 'prompt', 'image-in')],
    next: { recipeId: 'bundled-dither', place: [1344, 0] },
  }
}

function prompt(id: string, place: Place, text: string) {
  return node(id, 'prompt', place, { ...newNodeData.prompt(), prompt: text })
}

type Place = [x: number, y: number]

function node(id: string, type: CanvasNodeType, [x, y]: Place, data: object) {
  return { id, type, position: { x, y }, data }
}

function line(source: string, sourceHandle: PortId, target: string, targetHandle: PortId): CanvasEdge {
  return { id: `${source}-${target}`, source, sourceHandle, target, targetHandle }
}
