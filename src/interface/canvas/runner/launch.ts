import type { LivingCanvas } from '../living-canvas.ts'
import { confirmLaunch } from './launch-confirmation.ts'
import { runPrompt } from './prompt-run.ts'
import { computePnCostCents, computePnRuns } from './run-plan.ts'

/** More images than this are asked about. */
export const MAX_UNASKED_RUNS = 10

/** Whether a launch costs more than there is. An unknown balance holds nothing back. */
export function exceedsBalance(cents: number, balanceUsd: number | null): boolean {
  return balanceUsd !== null && cents > 0 && cents / 100 > balanceUsd
}

/** What the run button of a prompt does. The run goes on by itself. */
export async function launchPrompt(
  canvas: LivingCanvas,
  promptId: string,
  startCooldown: () => void,
): Promise<void> {
  const count = computePnRuns(canvas, promptId)
  const cents = computePnCostCents(canvas, promptId)
  if (count > MAX_UNASKED_RUNS && !(await confirmLaunch({ count, cents }))) return
  startCooldown()
  void runPrompt(canvas, promptId)
}
