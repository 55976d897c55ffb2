import { afterEach } from 'node:test'
import type { Page } from 'playwright-core'

const shown = new Map<Page, () => string>()

/** What fails only on a busy machine can hardly be repeated: its test tells what the window showed by then. */
export function showWhenTestFails(page: Page, { output }: { output: () => string }): void {
  shown.set(page, output)
}

// Benches open windows too, without a test around them.
if (process.env['NODE_TEST_CONTEXT']) {
  afterEach(async (context) => {
    if (!('diagnostic' in context) || context.passed) return
    for (const [page, output] of shown) {
      const screen = await page.locator('body').ariaSnapshot({ timeout: 5_000 }).catch(String)
      context.diagnostic(`${page.url()} showed:\n${screen}\nThe studio wrote:\n${output()}`)
    }
  })
}
