/**
 * Ends the browser's current piece of work, so that people's clicks and keys get their turn before the next. For work
 * that takes a moment and comes in several pieces.
 */
export function nextTurn(): Promise<void> {
  return new Promise((resolve) => setTimeout(resolve))
}
