import type { ChildProcess } from 'node:child_process'
import { afterEach } from 'node:test'
import type { Page } from 'playwright-core'

interface ShownStudio {
  process: ChildProcess
  output: () => string
}

const shown = new Map<Page, ShownStudio>()

/** What fails only on a busy machine can hardly be repeated: its test tells what the window showed by then. */
export function showWhenTestFails(page: Page, studio: ShownStudio): void {
  shown.set(page, studio)
}

async function describe(page: Page, { process, output }: ShownStudio): Promise<string> {
  const screen = await page.locator('body').ariaSnapshot({ timeout: 5_000 }).catch(String)
  const { exitCode, signalCode } = process
  const state = exitCode === null && signalCode === null ? 'runs' : `has ended with ${signalCode ?? exitCode}`
  return `${page.url()} showed:\n${screen}\nThe studio ${state} and wrote:\n${output()}`
}

// Benches open windows too, without a test around them.
if (process.env['NODE_TEST_CONTEXT']) {
  afterEach(async (context) => {
    if (!('diagnostic' in context) || context.passed) return
    for (const [page, studio] of shown) context.diagnostic(await describe(page, studio))
  })
}
