import { lstatSync } from 'node:fs'
import { sep } from 'node:path'
import { type MessagePort, parentPort } from 'node:worker_threads'

export interface FileStatusRequest {
  folder: string
  names: string[]
  /** Takes the answer: size and time of change for each name, `NaN` for what is no regular file; or the failure. */
  port: MessagePort
}

parentPort?.on('message', ({ folder, names, port }: FileStatusRequest) => {
  try {
    const statuses = new Float64Array(names.length * 2).fill(NaN)
    for (const [index, name] of names.entries()) {
      const status = lstatSync(folder + sep + name, { throwIfNoEntry: false })
      if (status?.isFile()) statuses.set([status.size, status.mtimeMs], index * 2)
    }
    port.postMessage(statuses, [statuses.buffer])
  } catch (error) {
    port.postMessage(error)
  }
})
