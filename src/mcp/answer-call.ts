import { type Block, fits, text } from './blocks.ts'
import { outdatedNotice } from './own-version.ts'
import { tellStudio } from './studio.ts'
import type { StudioTool } from './tool.ts'

interface CallResult {
  [member: string]: unknown
  content: Block[]
  isError?: true
}

/** Assistants give up after 60 seconds, and might then order the same again. */
const PATIENCE_MS = 45_000
/** A result that came late waits this long to be fetched. */
const LATE_RESULT_HOLDS_MS = 15 * 60_000

/** What is being done, or was done without anybody hearing of it: the same order gets its result, and isn't sent again. */
const orders = new Map<string, Promise<CallResult>>()

export async function answerCall(tool: StudioTool, input: object, signal: AbortSignal): Promise<CallResult> {
  const order = `${tool.name} ${JSON.stringify(input)}`
  const work = orders.get(order) ?? begin(tool, input)
  if (tool.effect !== 'reads') orders.set(order, work)
  const result = await Promise.race([work, after(PATIENCE_MS)])
  if (result && !signal.aborted) forget(order, work)
  else void work.then(() => after(LATE_RESULT_HOLDS_MS)).then(() => forget(order, work))
  return result ?? { content: [text(stillAtIt(tool))] }
}

async function begin(tool: StudioTool, input: object): Promise<CallResult> {
  // Counted only when the user allows it. Nobody waits for it.
  tellStudio('/telemetry/tool', { name: tool.name }).catch(() => {})
  try {
    const blocks = [...(await tool.run(input as never)), ...(await outdatedNotice())]
    return { content: fits(blocks) ? blocks : [text(TOO_LARGE)] }
  } catch (error) {
    return { content: [text(error instanceof Error ? error.message : String(error))], isError: true }
  }
}

const TOO_LARGE = 'It is done, but the answer is too large to be handed over. Ask for less at once.'

function stillAtIt({ effect, resultIn }: StudioTool): string {
  if (effect === 'reads') return 'Lunet is busy and has not answered yet. Try again in a minute.'
  const elsewhere = resultIn ? ` ${resultIn} shows the result.` : ''
  return `Lunet is still at it, and finishes without you.${elsewhere} To wait for it, call this tool again with exactly the same input: that neither starts nor costs anything new.`
}

/** The same words may be a new order by now. */
function forget(order: string, work: Promise<CallResult>): void {
  if (orders.get(order) === work) orders.delete(order)
}

/** Keeps no process alive: whoever waited is gone then. */
function after(ms: number): Promise<null> {
  return new Promise((resolve) => {
    setTimeout(resolve, ms, null).unref()
  })
}
