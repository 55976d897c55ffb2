/*
 * Builds canvas content in memory for tests, as plain nodes and edges with nothing stored. One
 * builder repeats a linked group of six nodes over a grid, the other lays out loose effect nodes
 * without edges. Positions, file names, prompt lengths and recipes follow from the index, so the
 * same arguments give the same canvas. Node ids end in the group's index and edges are built from
 * the same names, so an edge stays within its own group.
 */
import type { CanvasEdge } from '#shared/canvas/canvas-document.ts'
import type { CanvasNodeType } from '#shared/canvas/canvas-nodes.ts'
import type { PortId } from '#shared/canvas/node-ports.ts'
import { SHADER_RECIPE_IDS } from '#shared/photo-edit/shader-effects.ts'

const COLUMNS = 6
const GROUP = { width: 1900, height: 1400 }
const RECIPES = ['bw-line-art', 'bundled-cutout', 'bundled-glass', 'group-photo']
const TEXT = 'A small green teapot on a linen cloth, morning light from the left, steam rising. '

/** Prompts with settings, a reference, a result and two recipes for it each: six nodes for every one of them. */
export function largeCanvas(prompts: number, fileNames: readonly string[]) {
  // Wraps around when there are fewer files than groups. An empty list makes the index NaN, and
  // the lookup then falls back to null.
  const fileName = (index: number) => fileNames[index % fileNames.length] ?? null
  // Groups fill rows of six: index 7 lands in column 1 of row 1, so its left is 1900 and its top
  // 1400.
  const groups = Array.from({ length: prompts }, (_, index) => {
    const left = (index % COLUMNS) * GROUP.width
    const top = Math.floor(index / COLUMNS) * GROUP.height
    const node = (name: string, type: CanvasNodeType, x: number, y: number, data: object) => {
      return { id: `${name}-${index}`, type, position: { x: left + x, y: top + y }, data }
    }
    // The result takes the file after the reference, so the two differ as soon as there are two
    // distinct names. With three names, group 2 refers to number 2 and shows number 0.
    const result = { promptNodeId: `prompt-${index}`, status: 'completed', fileName: fileName(index + 1) }
    const line = (source: string, from: PortId, target: string, to: PortId): CanvasEdge => ({
      id: `${source}-${target}-${index}`,
      source: `${source}-${index}`,
      sourceHandle: from,
      target: `${target}-${index}`,
      targetHandle: to,
    })
    return {
      nodes: [
        node('settings', 'promptSettings', 0, 0, { model: 'google/gemini-3.1-flash-image', numberOfRuns: 2 }),
        node('image', 'image', 0, 420, { fileNames: [fileName(index)] }),
        node('prompt', 'prompt', 330, 120, { prompt: TEXT.repeat(1 + (index % 3)) }),
        node('first', 'output', 800, 0, result),
        node('recipe', 'function', 330, 600, { recipeId: RECIPES[index % RECIPES.length] }),
        node('up', 'function', 1120, 0, { recipeId: 'bundled-upscale' }),
      ],
      edges: [
        line('settings', 'settings-out', 'prompt', 'settings-in'),
        line('image', 'image-out', 'prompt', 'image-in'),
        line('prompt', 'prompt-out', 'first', 'output-in'),
        line('first', 'image-out', 'recipe', 'image-in'),
        line('first', 'image-out', 'up', 'image-in'),
      ],
    }
  })
  return { nodes: groups.flatMap(({ nodes }) => nodes), edges: groups.flatMap(({ edges }) => edges) }
}

/** Few enough to be seen whole. */
export function effectCards(count: number) {
  return Array.from({ length: count }, (_, index) => ({
    id: `effect-${index}`,
    type: 'function',
    position: { x: (index % 5) * 850, y: Math.floor(index / 5) * 700 },
    data: { recipeId: SHADER_RECIPE_IDS[index % SHADER_RECIPE_IDS.length] },
  }))
}
