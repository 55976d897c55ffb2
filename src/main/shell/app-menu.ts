import { quit } from '#desktop/life-cycle.ts'
import { onNote } from '#desktop/messages.ts'

/**
 * The windows have no menu bar, but a menu's shortcuts work. Editing and zooming are the browser's own; quitting is
 * the application's.
 */
export function installAppMenu(): void {
  onNote('window:quit', () => quit())
}
