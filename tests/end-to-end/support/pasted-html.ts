import { setTimeout } from 'node:timers/promises'
import type { Page } from 'playwright-core'

/** What the clipboard holds, as another program gets it by its paste key. */
export async function pastedHtml(page: Page): Promise<string> {
  const pasted = page.evaluate(
    () =>
      new Promise<string>((resolve) => {
        const take = (event: ClipboardEvent) => resolve(event.clipboardData?.getData('text/html') ?? '')
        window.addEventListener('paste', take, { capture: true, once: true })
      }),
  )
  // A window that the display has just brought to the front can miss its first key.
  let html: string | null = null
  while (html === null) {
    await page.keyboard.press('Control+v')
    html = await Promise.race([pasted, setTimeout(5_000, null)])
  }
  return html
}
