import { askPage } from './ask-page.ts'
import type { MessageBox } from './dialog-provider.ts'
import { QUESTION_PATH } from './web-app.ts'
import { DesktopWindow } from './windows.ts'

/** Asks before there is a window, or after the last one: in one of its own, which goes with the answer. */
export async function askInOwnWindow(
  box: MessageBox,
  openWindow: (window: DesktopWindow, url: string) => Promise<void>,
): Promise<unknown> {
  const window = new DesktopWindow({ width: 560, height: 400, asksOnly: true })
  const gone = new Promise<null>((resolve) => {
    window.once('closed', () => resolve(null))
  })
  const listening = new Promise<DesktopWindow>((resolve) => {
    window.once('connected', () => resolve(window))
  })
  window.guardNavigation((url) => new URL(url).pathname === QUESTION_PATH)
  try {
    await openWindow(window, `app://.${QUESTION_PATH}`)
    await shrink(window)
    return (await Promise.race([listening, gone])) && (await askPage(window, 'window:question', box))
  } finally {
    window.close()
  }
}

/** The browser opens every window in the size of the studio's. */
async function shrink(window: DesktopWindow): Promise<void> {
  const { width, height } = window.options
  const { windowId } = await window.session().send('Browser.getWindowForTarget')
  await window.session().send('Browser.setWindowBounds', { windowId, bounds: { width, height } })
}
