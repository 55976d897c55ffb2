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

interface Order {
  words: string
  tool: StudioTool
  input: object
  work: Promise<CallResult>
  isMade: boolean
  /** Whoever gave it waits for it: the same words mean a second order then, not a look at the first. */
  isHeard: boolean
}

/** What is being done, or was done without anybody hearing of it: the same words get its result once, and nothing new. */
const orders = new Map<string, Order>()

export async function answerCall(tool: StudioTool, input: object, signal: AbortSignal): Promise<CallResult> {
  const words = `${tool.name} ${JSON.stringify(input)}`
  const known = orders.get(words)
  const order = known ?? begin(words, tool, input)
  const isReading = tool.effect === 'reads'
  if (!isReading) orders.set(words, order)
  const shown = isReading ? ordersShownBy(tool, input) : []
  const isDoubled = known?.isHeard
  const result = await Promise.race([order.work, after(PATIENCE_MS)])
  if (!result || signal.aborted) {
    order.isHeard = false
    void order.work.then(() => after(LATE_RESULT_HOLDS_MS)).then(() => forget(order))
  } else {
    forget(order)
    if (!result.isError) shown.forEach(forget)
  }
  if (!result) return { content: [text(stillAtIt(tool))] }
  return isDoubled ? { ...result, content: [...result.content, text(DOUBLED)] } : result
}

function begin(words: string, tool: StudioTool, input: object): Order {
  const order = { words, tool, input, work: perform(tool, input), isMade: false, isHeard: true }
  void order.work.then(({ isError }) => (order.isMade = !isError))
  return order
}

/** What the assistant is about to see of them is their result. A failure shows nowhere else: it is kept. */
function ordersShownBy({ name }: StudioTool, reading: object): Order[] {
  return [...orders.values()].filter(({ tool, input, isMade }) => {
    const ordered = new Map<string, unknown>(Object.entries(input))
    const isSameSubject = Object.entries(reading).every(
      ([member, value]) => !ordered.has(member) || ordered.get(member) === value,
    )
    return isMade && tool.resultIn === name && isSameSubject
  })
}

async function perform(tool: StudioTool, input: object): Promise<CallResult> {
  // Counted only when the user allows it. Nobody waits for it.
  tellStudio('/telemetry/tool', { name: tool.name }).catch(() => {})
  try {
    const blocks = [...(await tool.run(input as never)), ...(await outdatedNotice())]
    return { content: fits(blocks) ? blocks : [text(TOO_LARGE)] }
  } catch (error) {
    return { content: [text(error instanceof Error ? error.message : String(error))], isError: true }
  }
}

const DOUBLED =
  'You made this same call twice at once. It was done once, and this is the answer to both. If the user wants it twice, call again in 10 seconds.'
const TOO_LARGE = 'It is done, but the answer is too large to be handed over. Ask for less at once.'

function stillAtIt({ effect, resultIn }: StudioTool): string {
  if (effect === 'reads') return 'Lunet is busy and has not answered yet. Try again in a minute.'
  const elsewhere = resultIn ? ` ${resultIn} shows the result.` : ''
  return `Lunet is still at it, and finishes without you.${elsewhere} To wait for it, call this tool again with exactly the same input: until you have seen the result, that neither starts nor costs anything new.`
}

/** From now on the same words are a new order. */
function forget(order: Order): void {
  if (orders.get(order.words) === order) orders.delete(order.words)
}

/** Keeps no process alive: whoever waited is gone then. */
function after(ms: number): Promise<null> {
  return new Promise((resolve) => {
    setTimeout(resolve, ms, null).unref()
  })
}
