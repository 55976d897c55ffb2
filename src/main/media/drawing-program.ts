/*
 * Runs as a process of its own: each task arrives as a message, is drawn or flattened here, and
 * goes back as one answer.
 */
import { outliveTerminal } from '#desktop/outlive-terminal.ts'
import type { DrawingAnswer, DrawingTask } from './drawings.ts'
import { drawSvg } from './draw-svg.ts'
import { flattenLogoSvg } from './logo-flattening.ts'

outliveTerminal()
// Without the main process nobody is left to take an answer.
process.on('disconnect', () => process.exit())
process.on('message', async (task: DrawingTask) => {
  try {
    // Awaited inside the `try`, so a rejection also becomes an error answer.
    const result = 'flatten' in task ? await flattenLogoSvg(task.flatten) : await drawSvg(task.draw)
    answer({ result })
  } catch (error) {
    answer({ error: error instanceof Error ? error.message : String(error) })
  }
})

/**
 * Without a channel `process.send` is undefined, and the answer is dropped.
 */
function answer(given: DrawingAnswer): void {
  process.send?.(given)
}
