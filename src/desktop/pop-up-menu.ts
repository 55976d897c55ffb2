import { onNote } from './messages.ts'
import type { DesktopWindow } from './windows.ts'

export interface PopUpMenu {
  items: readonly { label: string; enabled: boolean }[]
  /** The place in the page where the user clicked. */
  x: number
  y: number
}

/** Shows a menu over the page. Answers the chosen item's place in the list, or null when the menu was left. */
export function showPopUpMenu(window: DesktopWindow, menu: PopUpMenu): Promise<number | null> {
  return new Promise((resolve) => {
    const finish = (choice: unknown): void => {
      stopListening()
      window.off('closed', leave)
      resolve(typeof choice === 'number' ? choice : null)
    }
    const leave = (): void => finish(null)
    const stopListening = onNote('window:pop-up-choice', (sender, choice) => {
      if (sender.window === window) finish(choice)
    })
    window.once('closed', leave)
    window.send('window:pop-up', menu)
  })
}
