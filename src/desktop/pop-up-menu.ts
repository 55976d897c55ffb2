import { askPage } from './ask-page.ts'
import type { DesktopWindow } from './windows.ts'

export interface PopUpMenu {
  items: readonly { label: string; enabled: boolean }[]
  /** The place in the page where the user clicked. */
  x: number
  y: number
}

/** Shows a menu over the page. Answers the chosen item's place in the list, or null when the menu was left. */
export async function showPopUpMenu(window: DesktopWindow, menu: PopUpMenu): Promise<number | null> {
  const choice = await askPage(window, 'window:menu', menu)
  return typeof choice === 'number' ? choice : null
}
