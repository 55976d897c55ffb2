import { fork, type ChildProcess } from 'node:child_process'
import { fileURLToPath } from 'node:url'

/**
 * Runs a program of the application's own in a second process that writes to this one's console. Messages keep
 * their byte arrays. The program must end itself on `disconnect`: this process may be killed before it can do so.
 */
export function startChildProcess(program: URL, variables: Record<string, string> = {}): ChildProcess {
  return fork(fileURLToPath(program), {
    env: { ...process.env, ...variables },
    serialization: 'advanced',
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  })
}
