import type { BridgeTransport } from '#bridge/bridge.ts'

/** With Ctrl (on a Mac the command key): editing, zooming, moving in a text. The rest would steer the browser. */
const EDITING_KEYS = new Set(
  'a c v x y z + = - 0 arrowleft arrowright arrowup arrowdown home end backspace delete enter control meta shift alt'.split(
    ' ',
  ),
)

/** Together with Shift, these clear the browser's data and open its developer tools. */
const NOT_WITH_SHIFT = new Set(['delete', 'c'])

/**
 * Ctrl+T, F5 and their like belong to a browser, not to the studio. The page still gets every key; it can't rely on
 * `defaultPrevented` for its own shortcuts.
 */
export function keepBrowserShortcutsOut(transport: BridgeTransport, development: boolean): void {
  const mac = navigator.platform.startsWith('Mac')
  window.addEventListener(
    'keydown',
    (event) => {
      const key = shortcutKey(event)
      const command = mac ? event.metaKey : event.ctrlKey
      if (command && key === 'q') transport.send('window:quit', [])
      if (development && isDevelopmentKey(event, key, command)) return
      if (steersBrowser(event, key, command)) event.preventDefault()
    },
    { capture: true },
  )
}

/** On a Cyrillic or Greek keyboard, Ctrl+C is still the key where C lies. */
function shortcutKey({ key, code, altKey }: KeyboardEvent): string {
  const isForeignLetter = !altKey && /^[^\0-\x7F]$/.test(key) && code.startsWith('Key')
  return (isForeignLetter ? code.slice('Key'.length) : key).toLowerCase()
}

/** Loading anew and the developer tools. */
function isDevelopmentKey({ shiftKey }: KeyboardEvent, key: string, command: boolean): boolean {
  return ['f5', 'f12'].includes(key) || (command && (key === 'r' || (shiftKey && ['i', 'c'].includes(key))))
}

function steersBrowser({ shiftKey, altKey }: KeyboardEvent, key: string, command: boolean): boolean {
  if (command) return !EDITING_KEYS.has(key) || (shiftKey && NOT_WITH_SHIFT.has(key))
  if (altKey) return ['arrowleft', 'arrowright', 'home'].includes(key)
  return /^f\d+$/.test(key) || (shiftKey && key === 'escape')
}
