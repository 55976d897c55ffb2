import { setTimeout as wait } from 'node:timers/promises'

/** Waits for what happens in the background. The test's own deadline ends a wait in vain. */
export async function until(happened: () => boolean | Promise<boolean>, pauseMs = 2): Promise<void> {
  // Without a pause it would hold up what it waits for.
  while (!(await happened())) await wait(pauseMs)
}
