import { shallowReactive } from 'vue'
import type { CanvasNode, NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { recipeInputFiles } from '#shared/canvas/function-nodes.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { isLocalRecipe } from '../recipes/canvas-recipes.ts'
import { canBePlanned } from './awaited-pictures.ts'
import {
  chainSteps,
  computeOnwardMetrics,
  computeChainDepth,
  computeChainMetrics,
  type Launch,
  launchOf,
  NOTHING,
} from './chain-plan.ts'
import { runOnward, runChain, writtenIn } from './chain-run.ts'
import { confirmLaunch } from './launch-confirmation.ts'
import type { RecipeImage } from './recipe-plan.ts'

/** More images than this are asked about. A chain may make some more, unless it goes through many steps. */
const MAX_UNASKED_RUNS = 10
const MAX_UNASKED_CHAIN_RUNS = 12
const MAX_UNASKED_CHAIN_DEPTH = 5

/** Nodes whose button was pressed and that haven't begun yet: they ask, or wait for pictures. */
const launching = shallowReactive(new Set<CanvasNode>())

export function isLaunching(node: CanvasNode): boolean {
  return launching.has(node)
}

/** What a run button does: the node runs, and every step behind it. It goes on by itself. */
export async function launchNode(
  canvas: LivingCanvas,
  nodeId: string,
  startCooldown: () => void,
  /** What the card of a recipe has planned, where the document alone doesn't tell. */
  images?: readonly RecipeImage[],
): Promise<void> {
  const node = canvas.node(nodeId)
  if (!node || isLaunching(node)) return
  // What is typed while it waits belongs to the next run.
  const written = writtenIn(node)
  const own = images && launchOf(images)
  const price = () => computeChainMetrics(canvas, nodeId, own)
  launching.add(node)
  const isAgreed = await canvas
    .whileWorking(() => agreeOnLaunch(canvas, nodeId, price, images))
    .finally(() => launching.delete(node))
  if (!isAgreed) return
  startCooldown()
  await runChain(canvas, nodeId, { written, images })
}

/** Goes on from a result whose chain has ended there: "Try again" on a failed one, "Run chain" on a finished one. */
export async function launchOnward(canvas: LivingCanvas, output: NodeOf<'output'>): Promise<void> {
  const price = () => computeOnwardMetrics(canvas, output) ?? NOTHING
  if (isLaunching(output) || price().runs === 0) return
  launching.add(output)
  try {
    await canvas.whileWorking(async () => {
      const isAgreed = await agreeOnLaunch(canvas, output.data.promptNodeId, price)
      // What it would be made of may have been taken away while it waited.
      if (isAgreed && price().runs > 0) await runOnward(canvas, output)
    })
  } finally {
    launching.delete(output)
  }
}

/**
 * Whether the launch may begin: it makes as many images, for as much, as its button or the question has said. Where that
 * has changed by the time the pictures are there that it depends on, the new figures are asked about.
 */
async function agreeOnLaunch(
  canvas: LivingCanvas,
  nodeId: string,
  price: () => Launch,
  images?: readonly RecipeImage[],
): Promise<boolean> {
  let agreed = price()
  if (isLarge(canvas, nodeId, agreed) && !(await ask(canvas, nodeId, agreed))) return false
  for (;;) {
    for (const step of chainSteps(canvas, nodeId)) if (!(await canBePlanned(canvas, step))) return false
    if (images && areForOtherPicture(canvas, nodeId, images)) return false
    const plan = price()
    // Without anything to make, the run itself says what is missing.
    if (plan.runs === 0 || isSame(plan, agreed)) return true
    if (!(await ask(canvas, nodeId, plan))) return false
    agreed = plan
  }
}

function isLarge(canvas: LivingCanvas, nodeId: string, { runs }: Launch): boolean {
  const depth = computeChainDepth(canvas, nodeId)
  if (depth === 1) return runs > MAX_UNASKED_RUNS && !isFree(canvas, nodeId)
  return runs > MAX_UNASKED_CHAIN_RUNS || depth > MAX_UNASKED_CHAIN_DEPTH
}

/** It runs on this computer. */
function isFree(canvas: LivingCanvas, nodeId: string): boolean {
  const node = canvas.node(nodeId)
  return node?.type === 'function' && isLocalRecipe(node.data.recipeId)
}

function ask(canvas: LivingCanvas, nodeId: string, { runs, cents }: Launch): Promise<boolean> {
  return confirmLaunch(canvas, nodeId, {
    count: runs,
    cents,
    chain: computeChainDepth(canvas, nodeId) > 1,
  })
}

/** More images that cost nothing are no news. */
function isSame(plan: Launch, agreed: Launch): boolean {
  return plan.cents === agreed.cents && (plan.runs === agreed.runs || plan.cents === 0)
}

/** Scenes belong to one picture, and another one has come in its place. */
function areForOtherPicture(canvas: LivingCanvas, nodeId: string, [image]: readonly RecipeImage[]): boolean {
  const node = canvas.node(nodeId)
  const arrived = node?.type === 'function' ? node.data.chainedRef : null
  const [first] = recipeInputFiles(canvas, nodeId, arrived)
  return first !== undefined && first !== image?.picture
}
