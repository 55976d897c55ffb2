import type { CanvasNode, NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { isShaderRecipeNode, recipeInputFiles } from '#shared/canvas/function-nodes.ts'
import { isKeptElsewhere } from '#shared/generation/generation-records.ts'
import { picturePriceCents } from '#shared/generation/picture-price.ts'
import { COMING, planRecipe, type RecipeImage } from './recipe-plan.ts'
import { computePnCostCents, computePnRuns, planAgain, type PlannedCanvas } from './run-plan.ts'

/** How many images a launch makes, and what they cost in cents. */
export interface Launch {
  runs: number
  cents: number
}

export const NOTHING: Launch = { runs: 0, cents: 0 }

/** Everything that a launch from this node makes. Buttons, the question before it and the run itself go by this. */
export function computeChainMetrics(canvas: PlannedCanvas, id: string, own?: Launch): Launch {
  const node = canvas.node(id)
  if (!node) return NOTHING
  return withSteps(own ?? stepRuns(canvas, node), stepsBehind(canvas, id))
}

/**
 * What the button of a node names: all that its launch makes. Where only a chain runs the node, it is what the node itself
 * makes in all of it.
 */
export function computeShownLaunch(canvas: PlannedCanvas, id: string): Launch {
  const node = canvas.node(id)
  if (!node || !chainSource(canvas, id)) return computeChainMetrics(canvas, id)
  const { runs, cents } = stepRuns(canvas, node)
  const times = computeChainMultiplier(canvas, id)
  return { runs: runs * times, cents: cents * times }
}

/**
 * What it costs to go on from a result whose chain has ended there: a failed one is made again, then all steps behind it
 * run. Null where there is nothing to go on with: it lies elsewhere, or its node makes no such image any more.
 */
export function computeOnwardMetrics(canvas: PlannedCanvas, output: NodeOf<'output'>): Launch | null {
  const { promptNodeId, origin, status, fileName, error, awaitsChain } = output.data
  const node = canvas.node(promptNodeId)
  if (status === 'completed' && fileName) {
    const behind = stepsBehind(canvas, promptNodeId, fileName)
    return awaitsChain && behind.runs > 0 && makesResults(canvas, promptNodeId) ? behind : null
  }
  if (status !== 'failed' || !origin || !node || isKeptElsewhere(error)) return null
  if (origin.chained && !chainSource(canvas, node.id)) return null
  const again = launchAgain(canvas, node, output)
  return again.runs > 0 ? computeChainMetrics(canvas, node.id, again) : null
}

/** An effect at the end of a chain only shows its picture. */
function makesResults(canvas: PlannedCanvas, id: string): boolean {
  const [, ...behind] = chainSteps(canvas, id).flatMap((step) => canvas.node(step) ?? [])
  return behind.some((node) => !isShaderRecipeNode(node) && stepRuns(canvas, node).runs > 0)
}

function launchAgain(canvas: PlannedCanvas, node: CanvasNode, output: NodeOf<'output'>): Launch {
  if (node.type === 'prompt') {
    const runs = node.data.prompt.trim() ? planAgain(canvas, output) : []
    return { runs: runs.length, cents: computePnCostCents(canvas, node.id, runs) }
  }
  if (node.type !== 'function') return NOTHING
  const chained = output.data.origin?.chained ? COMING : null
  return launchOf(planRecipe(canvas, node, { chained, again: output }))
}

/** What each finished image of a node sets off in the steps behind it, or this one alone. */
function stepsBehind(
  canvas: PlannedCanvas,
  id: string,
  picture = COMING,
  path: ReadonlySet<string> = new Set(),
): Launch {
  const onward = new Set([...path, id])
  const launches = chainTargets(canvas, id)
    .filter((target) => !onward.has(target.id))
    .map((target) =>
      withSteps(stepRuns(canvas, target, picture), stepsBehind(canvas, target.id, COMING, onward)),
    )
  return {
    runs: launches.reduce((sum, { runs }) => sum + runs, 0),
    cents: launches.reduce((sum, { cents }) => sum + cents, 0),
  }
}

/** Of the longest way from here. */
export function computeChainDepth(
  canvas: PlannedCanvas,
  id: string,
  path: ReadonlySet<string> = new Set(),
): number {
  if (path.has(id) || !canvas.node(id)) return 0
  const onward = new Set([...path, id])
  return (
    1 + Math.max(0, ...chainTargets(canvas, id).map((target) => computeChainDepth(canvas, target.id, onward)))
  )
}

/** The node itself, and everything that its launch runs. */
export function chainSteps(canvas: PlannedCanvas, id: string): string[] {
  const steps = new Set([id])
  // Those that are added are gone through as well.
  for (const step of steps) for (const target of chainTargets(canvas, step)) steps.add(target.id)
  return [...steps]
}

/** How often a node runs when its chain is launched. */
function computeChainMultiplier(canvas: PlannedCanvas, id: string): number {
  const seen = new Set([id])
  let multiplier = 1
  for (let step = id; ;) {
    const source = chainSource(canvas, step)
    const handsOn = source && chainTargets(canvas, source.id).some((target) => target.id === step)
    if (!handsOn || seen.has(source.id)) return multiplier
    seen.add(source.id)
    multiplier *= stepRuns(canvas, source).runs
    step = source.id
  }
}

/** The next steps: each finished image goes to all of them. */
export function chainTargets(canvas: PlannedCanvas, id: string): CanvasNode[] {
  const node = canvas.node(id)
  if (!node || (node.type === 'function' && node.data.chainable === false)) return []
  const targets = canvas.edgesFrom(id, 'chain-out').flatMap(({ target }) => canvas.node(target) ?? [])
  return [...new Set(targets)].filter(({ type }) => type === 'prompt' || type === 'function')
}

/** The step that hands its images to this one. */
export function chainSource(canvas: PlannedCanvas, id: string): CanvasNode | null {
  const edge = canvas.edgesInto(id).find(({ sourceHandle }) => sourceHandle === 'chain-out')
  return (edge && canvas.node(edge.source)) ?? null
}

function withSteps(own: Launch, behind: Launch): Launch {
  return { runs: own.runs * (1 + behind.runs), cents: own.cents + own.runs * behind.cents }
}

/** What a step makes each time it runs: a chained one with one picture more than are wired in. */
function stepRuns(canvas: PlannedCanvas, node: CanvasNode, picture = COMING): Launch {
  const isHead = chainSource(canvas, node.id) === null
  if (node.type === 'prompt') {
    // The head keeps its price while it is written anew.
    if (!isHead && !node.data.prompt.trim()) return NOTHING
    return { runs: computePnRuns(canvas, node.id), cents: computePnCostCents(canvas, node.id) }
  }
  if (node.type !== 'function') return NOTHING
  // A head that lacks its picture or its text counts as if it had them: its card shows what one image costs.
  const isComing = !isHead || recipeInputFiles(canvas, node.id).length === 0
  const text = isHead ? COMING : undefined
  return launchOf(planRecipe(canvas, node, { chained: isComing ? picture : null, text }))
}

export function launchOf(images: readonly RecipeImage[]): Launch {
  const cents = images.reduce((sum, { model }) => sum + (picturePriceCents(model) ?? 0), 0)
  return { runs: images.length, cents }
}
