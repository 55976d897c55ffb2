import type { ChildProcess } from 'node:child_process'
import { once } from 'node:events'
import { setTimeout as wait } from 'node:timers/promises'
import sharp, { type Sharp } from 'sharp'
import { startChildProcess } from '#desktop/child-process.ts'
import { createSlots } from '#main/core/call-slots.ts'
import { failureSentence } from '#shared/failures.ts'
import type { DrawingOrder } from './draw-svg.ts'
import type { Pixels } from './pixels.ts'

export type DrawingTask = { draw: DrawingOrder } | { flatten: string }
export type DrawingAnswer = { result: Pixels | string } | { error: string }

/** Much more than an honest drawing takes, also on a busy computer. */
const DRAWING_LIMIT_MS = 30_000
/** Most are done by then. Whatever takes longer no longer holds up the next one. */
const TURN_MS = 2_000
const MOST_PROGRAMS = 8
/** Brands bring several logos one after the other. */
const IDLE_MS = 120_000
const TOO_LONG = failureSentence('errors.drawing.tooLong')

const PROGRAM = new URL(
  import.meta.url.endsWith('.ts') ? './drawing-program.ts' : './drawing-program.js',
  import.meta.url,
)

const turns = createSlots(1)
const programs = createSlots(MOST_PROGRAMS)
/** Waits for the next drawing. */
let idle: { program: ChildProcess; timer: NodeJS.Timeout } | null = null

/**
 * A few characters can be enough to keep a computer drawing for minutes, and nothing stops the image library. So
 * drawings from outside are drawn in processes that can be ended.
 */
export async function openDrawing(order: DrawingOrder): Promise<Sharp> {
  const { data, width, height } = (await inTurn({ draw: order })) as Pixels
  return sharp(data, { raw: { width, height, channels: 4 } })
}

/** One black shape where possible. A logo that takes too long stays as it is. */
export async function flattenLogoInTime(svg: string): Promise<string> {
  return inTurn({ flatten: svg }).catch(() => svg) as Promise<string>
}

function inTurn(task: DrawingTask): Promise<Pixels | string> {
  return programs.run(async () => {
    let drawing: Promise<Pixels | string> | undefined
    await turns.run(async () => {
      drawing = perform(task)
      await Promise.race([drawing.catch(() => {}), wait(TURN_MS, null, { ref: false })])
    })
    return drawing!
  })
}

/** A process may end for reasons that aren't the drawing's. Then it is drawn once more. */
async function perform(task: DrawingTask): Promise<Pixels | string> {
  const answer = (await ask(task)) ?? (await ask(task)) ?? { error: failureSentence('errors.drawing.failed') }
  if ('error' in answer) throw new Error(answer.error)
  return answer.result
}

/** Null when the process has ended without an answer, though it had time left. */
async function ask(task: DrawingTask): Promise<DrawingAnswer | null> {
  const program = takeProgram()
  let isOverdue = false
  const limit = setTimeout(() => {
    isOverdue = true
    program.kill('SIGKILL')
  }, DRAWING_LIMIT_MS)
  const settled = new AbortController()
  try {
    // A process that has just ended is told by its exit.
    program.send(task, () => {})
    const [answer] = (await Promise.race([
      once(program, 'message', settled),
      once(program, 'exit', settled).then(() => [isOverdue ? { error: TOO_LONG } : null]),
    ])) as [DrawingAnswer | null]
    return answer
  } finally {
    settled.abort()
    clearTimeout(limit)
    giveBack(program)
  }
}

function takeProgram(): ChildProcess {
  const program = idle?.program ?? startProgram()
  clearTimeout(idle?.timer)
  idle = null
  // Only while it works must it keep the application awake.
  program.ref()
  return program
}

function giveBack(program: ChildProcess): void {
  program.unref()
  if (idle || !program.connected) program.kill('SIGKILL')
  else idle = { program, timer: setTimeout(() => program.kill('SIGKILL'), IDLE_MS).unref() }
}

function startProgram(): ChildProcess {
  const program = startChildProcess(PROGRAM)
  program.channel?.unref()
  // In the middle of a calculation it would hear nothing of the end.
  const endWithApplication = () => program.kill('SIGKILL')
  process.on('exit', endWithApplication)
  program.on('exit', () => {
    process.off('exit', endWithApplication)
    if (idle?.program === program) {
      clearTimeout(idle.timer)
      idle = null
    }
  })
  return program
}
