import { useCredits } from '#interface/account/credits.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import { isLocalRecipe } from '../recipes/canvas-recipes.ts'
import { computeChainDepth, computeChainMetrics, type Launch } from './chain-plan.ts'
import { runChain } from './chain-run.ts'
import { confirmLaunch } from './launch-confirmation.ts'
import type { RecipeRunRequest } from './recipe-request.ts'

/** More images than this are asked about. A chain may make some more, unless it goes through many steps. */
const MAX_UNASKED_RUNS = 10
const MAX_UNASKED_CHAIN_RUNS = 12
const MAX_UNASKED_CHAIN_DEPTH = 5

/** What a run button does: the node runs, and every step behind it. It goes on by itself. */
export async function launchNode(
  canvas: LivingCanvas,
  nodeId: string,
  startCooldown: () => void,
  /** What the card of a recipe asks for. */
  request?: RecipeRunRequest,
): Promise<void> {
  const own = request && { runs: request.plannedCount, cents: request.activeRunCost }
  if (!(await confirmChainLaunch(canvas, nodeId, own))) return
  startCooldown()
  await runChain(canvas, nodeId, request)
  void useCredits().refresh({ silent: true })
}

async function confirmChainLaunch(canvas: LivingCanvas, nodeId: string, own?: Launch): Promise<boolean> {
  const { runs, cents } = computeChainMetrics(canvas, nodeId, own)
  const depth = computeChainDepth(canvas, nodeId)
  const isChain = depth > 1
  const isLarge = isChain
    ? runs > MAX_UNASKED_CHAIN_RUNS || depth > MAX_UNASKED_CHAIN_DEPTH
    : runs > MAX_UNASKED_RUNS && !isFree(canvas, nodeId)
  return !isLarge || confirmLaunch({ count: runs, cents, chain: isChain })
}

/** It runs on this computer. */
function isFree(canvas: LivingCanvas, nodeId: string): boolean {
  const node = canvas.node(nodeId)
  return node?.type === 'function' && isLocalRecipe(node.data.recipeId)
}
