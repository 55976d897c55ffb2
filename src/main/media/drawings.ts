import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import sharp, { type Sharp } from 'sharp'
import { startChildProcess } from '#desktop/child-process.ts'
import { createSlots } from '#main/core/call-slots.ts'
import type { DrawingOrder } from './draw-svg.ts'
import type { Pixels } from './pixels.ts'

export type DrawingTask = { draw: DrawingOrder } | { flatten: string }
export type DrawingAnswer = { result: Pixels | string } | { error: string }

/** Much more than an honest drawing takes, also on a busy computer. */
const DRAWING_LIMIT_MS = 30_000
/** Brands bring several logos one after the other. */
const IDLE_MS = 120_000
const TOO_LONG = 'This drawing takes too long to draw.'

const PROGRAM = new URL(
  import.meta.url.endsWith('.ts') ? './drawing-program.ts' : './drawing-program.js',
  import.meta.url,
)

const turns = createSlots(1)
let program: ChildProcess | null = null
let idleTimer: NodeJS.Timeout | undefined

/**
 * A few characters can be enough to keep a computer drawing for minutes, and nothing stops the image library. So
 * drawings from outside are drawn in a process that can be ended.
 */
export async function openDrawing(order: DrawingOrder): Promise<Sharp> {
  const { data, width, height } = (await turns.run(() => perform({ draw: order }))) as Pixels
  return sharp(data, { raw: { width, height, channels: 4 } })
}

/** One black shape where possible. A logo that takes too long stays as it is. */
export async function flattenLogoInTime(svg: string): Promise<string> {
  return turns.run(() => perform({ flatten: svg })).catch(() => svg) as Promise<string>
}

async function perform(task: DrawingTask): Promise<Pixels | string> {
  clearTimeout(idleTimer)
  const child = (program ??= startProgram())
  // Only while it works must it keep the application awake.
  child.ref()
  const limit = setTimeout(() => child.kill('SIGKILL'), DRAWING_LIMIT_MS)
  const settled = new AbortController()
  try {
    // A process that has just ended is told by its exit.
    child.send(task, () => {})
    const [answer] = (await Promise.race([
      once(child, 'message', settled),
      once(child, 'exit', settled).then(() => [{ error: TOO_LONG }]),
    ])) as [DrawingAnswer]
    if ('error' in answer) throw new Error(answer.error)
    return answer.result
  } finally {
    settled.abort()
    clearTimeout(limit)
    child.unref()
    idleTimer = setTimeout(() => child.kill('SIGKILL'), IDLE_MS).unref()
  }
}

function startProgram(): ChildProcess {
  const child = startChildProcess(PROGRAM)
  child.channel?.unref()
  // In the middle of a calculation it would hear nothing of the end.
  const endWithApplication = () => child.kill('SIGKILL')
  process.on('exit', endWithApplication)
  child.on('exit', () => {
    process.off('exit', endWithApplication)
    if (program === child) program = null
  })
  return child
}
