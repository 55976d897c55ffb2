/*
 * Stores four small drawings through the bridge, then works on them with the interface's own
 * canvas code. Each drawing is plain data: nodes with fixed ids, and lines that refer to those
 * ids. A node with the id "prompt" is run at once, and its picture may lead into one more step
 * that stays unrun. The drawings are taken one after the other, and the first failure ends the
 * work.
 */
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
  nodes: ReturnType<typeof node>[]
  edges: CanvasEdge[]
  /** What the picture of the node "prompt" goes into, and where that stands. */
  next?: { recipeId: string; place: Place }
}

/**
 * Canvases with what their prompts have made, and with steps that are still to be run. A canvas opens as a whole, so
 * each is small enough to be read then.
 */
export async function makeCanvases(bridge: AppBridge, material: CanvasMaterial): Promise<void> {
  // Imported here and not at the top, where they would load together with this module, before
  // makeDemoWork has set up the page.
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
  const drawings = [aDance(), aLighthouse(), inTheMorning(material), anAfternoon(material)]
  for (const { title, nodes, edges, next } of drawings) {
    const stored = await bridge.createOrchestration({ title, nodes, edges })
    if (!stored.ok) throw new Error(stored.error)
    const canvas = createLivingCanvas(stored.orchestration, models.ok ? models.models : [])
    // The id decides what is run: the dance calls its node "dance", so that canvas stays as it was
    // stored.
    if (!canvas.node('prompt')) continue
    // Only the first result counts: without a file name there is no picture for the next step to
    // take in.
    const [first] = await runPrompt(canvas, 'prompt')
    if (!first?.fileName) throw new Error(`${title}: ${first?.error ?? 'no picture came'}`)
    if (next) {
      const [x, y] = next.place
      // The step gets its id from newNode, and the edge starts at the node that holds the finished
      // picture, not at the prompt.
      const step = newNode('function', { x, y }, newNodeData.function(next.recipeId))
      canvas.add({ nodes: [step], edges: [newEdge(first.outputNodeId, 'image-out', step.id, 'image-in')] })
    }
    // Waits for the save, so the new nodes are stored before the next canvas is begun.
    await canvas.flushSave()
  }
}

/**
 * Both looks enter by the same port of the prompt: one port takes several lines.
 */
function anAfternoon({ styleId, characterId }: CanvasMaterial): Drawing {
  return {
    title: 'An afternoon with Mara',
    nodes: [
      node('style', 'function', [0, 0], { recipeId: CONTEXT_RECIPES.style, styleId }),
      node('mara', 'function', [0, 250], { recipeId: CONTEXT_RECIPES.character, characterId }),
      prompt('prompt', [480, 120], 'Mara reads a book on a green armchair by the window'),
    ],
    edges: [
      line('style', 'function-out', 'prompt', 'image-in'),
      line('mara', 'function-out', 'prompt', 'image-in'),
    ],
  }
}

function inTheMorning({ brandId }: CanvasMaterial): Drawing {
  return {
    title: 'Bread at six in the morning',
    nodes: [
      node('brand', 'function', [0, 0], { recipeId: CONTEXT_RECIPES.brand, brandId }),
      prompt('prompt', [480, 0], 'A loaf of bread on the counter at six in the morning'),
    ],
    edges: [line('brand', 'function-out', 'prompt', 'image-in')],
  }
}

function aLighthouse(): Drawing {
  return {
    title: 'A lighthouse in ink',
    nodes: [prompt('prompt', [0, 0], 'A lighthouse on a rock, and a small boat')],
    edges: [],
    next: { recipeId: 'bw-line-art', place: [864, 0] },
  }
}

/** Still to be run: only a window can draw the figure. */
function aDance(): Drawing {
  return {
    title: 'A dance on the beach',
    nodes: [
      node('pose', 'function', [0, 0], { recipeId: CONTEXT_RECIPES.pose }),
      prompt('dance', [480, 120], 'A dancer on the beach at sunset'),
    ],
    edges: [line('pose', 'function-out', 'dance', 'image-in')],
  }
}

/**
 * The text comes after the spread, so it replaces the prompt of the new node's data and leaves the
 * other defaults.
 */
function prompt(id: string, place: Place, text: string) {
  return node(id, 'prompt', place, { ...newNodeData.prompt(), prompt: text })
}

type Place = [x: number, y: number]

function node(id: string, type: CanvasNodeType, [x, y]: Place, data: object) {
  return { id, type, position: { x, y }, data }
}

function line(source: string, sourceHandle: PortId, target: string, targetHandle: PortId): CanvasEdge {
  // Made from both ends, as in `style-prompt`, so it is unique only while no two lines join the
  // same pair of nodes.
  return { id: `${source}-${target}`, source, sourceHandle, target, targetHandle }
}
