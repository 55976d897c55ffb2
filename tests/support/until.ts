import { setImmediate } from 'node:timers/promises'

/** Waits for what happens in the background. The test's own deadline ends a wait in vain. */
export async function until(happened: () => boolean | Promise<boolean>): Promise<void> {
  while (!(await happened())) await setImmediate()
}
