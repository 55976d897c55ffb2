import { parentPort } from 'node:worker_threads'
import { startGoogle } from '#stand-ins/google.ts'

// Google in a thread of its own, so that its work doesn't count as the studio's. Any message empties its drive.
const google = await startGoogle()
parentPort?.on('message', () => {
  google.drive.files.clear()
  google.requests.length = 0
  parentPort?.postMessage('empty')
})
parentPort?.postMessage(google.environment)
