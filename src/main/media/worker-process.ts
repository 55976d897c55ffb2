import type { ChildProcess } from 'node:child_process'
import { startChildProcess } from '#desktop/child-process.ts'
import { failureSentence } from '#shared/failures.ts'
import type {
  WorkerAnswer,
  WorkerFailure,
  WorkerRequest,
  WorkerResult,
  WorkerRunRequest,
  WorkerUpscaleRequest,
} from './worker-messages.ts'

const MINUTE_MS = 60_000

/** After the last answer the process stays a while, so that a burst of jobs loads its model once. */
const WORKER_IDLE_MS = 2 * MINUTE_MS
const WORKER_TIMEOUT_MS = { run: 30 * MINUTE_MS, upscale: 120 * MINUTE_MS }
export const WORKER_LIMITS = { idleMs: WORKER_IDLE_MS, timeoutMs: WORKER_TIMEOUT_MS }

const TOOK_TOO_LONG = {
  run: failureSentence('errors.local.cutoutTooLong'),
  upscale: failureSentence('errors.local.upscaleTooLong'),
}
export const STOPPED = failureSentence('errors.local.stopped')

const PROGRAM = new URL(
  import.meta.url.endsWith('.ts') ? '../../worker/worker.ts' : './worker.js',
  import.meta.url,
)

/**
 * A network asks for the same large blocks again with each layer. On Linux, memory that was freed would go back to the
 * system every time, which makes the work up to three times as long.
 */
export const KEEP_MEMORY = { MALLOC_MMAP_THRESHOLD_: '33554432', MALLOC_TRIM_THRESHOLD_: '1073741824' }

export function startWorkerProgram(): ChildProcess {
  return startChildProcess(PROGRAM, KEEP_MEMORY)
}

/** A request before it has its number. */
export type WorkerJob = Omit<WorkerRunRequest, 'id'> | Omit<WorkerUpscaleRequest, 'id'>

export interface WorkerProcess {
  /** The running process, or a new one. */
  getWorker: () => ChildProcess
  request: (job: WorkerJob) => Promise<WorkerAnswer>
  /** A job that a crash interrupted is sent once more. */
  requestWithRetry: (job: WorkerJob) => Promise<WorkerAnswer>
  /** For the end of the application: the process goes, with whatever it was doing, and none comes after it. */
  stop: () => void
}

export function createWorkerProcess(limits = WORKER_LIMITS, start = startWorkerProgram): WorkerProcess {
  const pending = new Map<number, (answer: WorkerAnswer) => void>()
  let current: ChildProcess | null = null
  let idleTimer: NodeJS.Timeout | undefined
  let lastId = 0
  let stopped = false

  function getWorker(): ChildProcess {
    if (current) return current
    const started = start()
    // An open request keeps the application awake by its deadline; an idle worker must not.
    started.unref()
    started.channel?.unref()
    const onEnd = () => {
      if (started === current) end({ ok: false, error: STOPPED, crashed: true })
    }
    started.on('exit', onEnd)
    started.on('error', onEnd)
    started.on('message', (result: WorkerResult) => {
      const complete = result.type === 'result' && started === current && pending.get(result.id)
      if (!complete) return
      complete(result)
      restWhenDone()
    })
    clearTimeout(idleTimer)
    current = started
    return started
  }

  async function request(job: WorkerJob): Promise<WorkerAnswer> {
    if (stopped) return { ok: false, error: STOPPED }
    lastId += 1
    const id = lastId
    const child = getWorker()
    return new Promise((resolve, reject) => {
      const deadline = setTimeout(() => {
        if (child === current) end({ ok: false, error: TOOK_TOO_LONG[job.type] })
      }, limits.timeoutMs[job.type])
      const forget = () => {
        clearTimeout(deadline)
        pending.delete(id)
      }
      pending.set(id, (answer) => {
        forget()
        resolve(answer)
      })
      try {
        // A channel that has just closed is followed by the end of the process, which answers the request.
        child.send({ ...job, id } satisfies WorkerRequest, () => {})
      } catch (error) {
        forget()
        restWhenDone()
        reject(error)
      }
    })
  }

  function restWhenDone(): void {
    if (pending.size > 0) return
    clearTimeout(idleTimer)
    idleTimer = setTimeout(() => {
      if (pending.size === 0) end({ ok: false, error: STOPPED })
    }, limits.idleMs).unref()
  }

  function end(answer: WorkerFailure): void {
    const ended = current
    current = null
    // In the middle of a calculation the process hears nothing gentler.
    ended?.kill('SIGKILL')
    for (const complete of pending.values()) complete(answer)
  }

  return {
    getWorker,
    request,
    async requestWithRetry(job) {
      const answer = await request(job)
      return !answer.ok && answer.crashed ? request(job) : answer
    },
    stop() {
      stopped = true
      clearTimeout(idleTimer)
      end({ ok: false, error: STOPPED })
    },
  }
}
