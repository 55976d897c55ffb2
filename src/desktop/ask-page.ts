import { onNote } from './messages.ts'
import type { DesktopWindow } from './windows.ts'

/** What the layer's own script in a page can ask the user. */
export type PageQuestion = 'window:menu' | 'window:question'

/** Answers what the script tells back, or null when the window was closed meanwhile. */
export function askPage(window: DesktopWindow, question: PageQuestion, details: object): Promise<unknown> {
  return new Promise((resolve) => {
    const finish = (answer: unknown): void => {
      stopListening()
      window.off('closed', leave)
      resolve(answer)
    }
    const leave = (): void => finish(null)
    const stopListening = onNote(`${question}-answer`, (sender, answer) => {
      if (sender.window === window) finish(answer)
    })
    window.once('closed', leave)
    window.send(question, details)
  })
}
