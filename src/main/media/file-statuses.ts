import { lstat } from 'node:fs'
import { sep } from 'node:path'
import { MessageChannel, Worker } from 'node:worker_threads'
import { failure } from '#shared/failures.ts'
import type { FileStatusRequest } from './file-status-thread.ts'

export interface FileStatus {
  size: number
  modifiedAt: number
}

export const MEDIA_STAT_CONCURRENCY = 32
/** With fewer files, starting the threads would take longer than the reading. */
const FILES_WORTH_THREADS = 2_000
const THREADS = 4
const THREAD_PROGRAM = new URL(
  import.meta.url.endsWith('.ts') ? './file-status-thread.ts' : './file-status-thread.js',
  import.meta.url,
)

let threads: Worker[] = []

/** Files that are gone meanwhile, and what is no regular file, have no status. */
export function statMediaFiles(folder: string, names: string[]): Promise<Map<string, FileStatus>> {
  return names.length < FILES_WORTH_THREADS ? readHere(folder, names) : readInThreads(folder, names)
}

async function readHere(folder: string, names: string[]): Promise<Map<string, FileStatus>> {
  const statuses = new Map<string, FileStatus>()
  const queue = names.values()
  const reader = () =>
    new Promise<void>((resolve, reject) => {
      readNext()
      function readNext(): void {
        const { value: name, done } = queue.next()
        if (done) return resolve()
        lstat(folder + sep + name, (error, status) => {
          if (error && error.code !== 'ENOENT') return reject(error)
          if (!error && status.isFile()) statuses.set(name, { size: status.size, modifiedAt: status.mtimeMs })
          readNext()
        })
      }
    })
  await Promise.all(Array.from({ length: MEDIA_STAT_CONCURRENCY }, reader))
  return statuses
}

/** A thread that waits for each file reads tens of thousands several times as fast as the event loop. */
async function readInThreads(folder: string, names: string[]): Promise<Map<string, FileStatus>> {
  if (threads.length === 0) threads = Array.from({ length: THREADS }, startThread)
  const share = Math.ceil(names.length / threads.length)
  const answers = await Promise.all(
    threads.map((thread, index) =>
      askThread(thread, folder, names.slice(index * share, (index + 1) * share)),
    ),
  )
  const statuses = new Map<string, FileStatus>()
  for (const [thread, answer] of answers.entries()) {
    for (let index = 0; index < answer.length; index += 2) {
      const [size = NaN, modifiedAt = NaN] = [answer[index], answer[index + 1]]
      const name = names[thread * share + index / 2]
      if (name !== undefined && !Number.isNaN(size)) statuses.set(name, { size, modifiedAt })
    }
  }
  return statuses
}

function startThread(): Worker {
  const thread = new Worker(THREAD_PROGRAM)
  // The application ends without waiting for it.
  thread.unref()
  thread.on('error', (error) => console.error('[media] A thread that reads file statuses failed.', error))
  // Each takes its share of every folder, so the next request starts with a complete set.
  thread.on('exit', () => {
    for (const other of threads.splice(0)) void other.terminate()
  })
  return thread
}

function askThread(thread: Worker, folder: string, names: string[]): Promise<Float64Array> {
  const { port1: answers, port2: port } = new MessageChannel()
  return new Promise((resolve, reject) => {
    answers.once('message', (answer: Float64Array | Error) => {
      if (answer instanceof Float64Array) resolve(answer)
      else reject(answer)
      answers.close()
    })
    // Also when the thread has ended without an answer.
    answers.once('close', () => reject(failure('errors.folder.unreadable')))
    const request: FileStatusRequest = { folder, names, port }
    thread.postMessage(request, [port])
  })
}
