/*
 * Reports a right click on an image to the main process and draws the menu that comes back inside
 * the page. Both directions are one-way messages: the menu arrives on a channel of its own, and
 * the answer is the index of the chosen item, or null when the menu was dismissed.
 */
import type { BridgeTransport } from '#bridge/bridge.ts'
import type { PopUpMenu } from '../pop-up-menu.ts'

/** Asks the main process what a right click on an image offers. Nothing else has a menu, least of all the browser's. */
export function offerImageMenu(transport: BridgeTransport): void {
  window.addEventListener('contextmenu', (event) => {
    // Read first, because the next line sets `defaultPrevented` itself.
    const handledByPage = event.defaultPrevented
    event.preventDefault()
    // The first entry is the innermost element, even inside an open shadow tree, where
    // `event.target` would name only the host.
    const [image] = event.composedPath()
    if (handledByPage || !(image instanceof HTMLImageElement)) return
    transport.send('window:image-menu', [
      { source: image.currentSrc, drawn: image.naturalWidth > 0, x: event.clientX, y: event.clientY },
    ])
  })
  transport.subscribe('window:menu', (menu) => {
    showMenu(menu as PopUpMenu, (choice) => transport.send('window:menu-answer', [choice]))
  })
}

/** In the page's own typeface and theme, which the user may have chosen against the system's. */
const STYLE = `
  :host { all: initial }
  div {
    position: fixed; z-index: 2147483647; min-width: 160px; padding: 4px; border-radius: 8px;
    font: 13px var(--font-sans, system-ui, sans-serif); color: #0f172a; background: #ffffff;
    border: 1px solid rgb(15 23 42 / 0.12); box-shadow: 0 8px 24px rgb(15 23 42 / 0.24);
  }
  button {
    display: block; width: 100%; padding: 6px 10px; border: 0; border-radius: 5px;
    font: inherit; color: inherit; text-align: left; background: none;
  }
  button:hover, button:focus { outline: none; color: #ffffff; background: #4f39f6 }
  button:disabled { opacity: 0.45; color: inherit; background: none }
  :host-context(.dark) div { color: #f1f5f9; background: #172136; border-color: rgb(255 255 255 / 0.12) }
`

function showMenu({ items, x, y }: PopUpMenu, choose: (choice: number | null) => void): void {
  const host = document.createElement('window-menu')
  // The shadow root keeps the page's style rules away from the menu. Listeners on the window see
  // `host` as the target of events inside it, which is how a press on the menu is told from one
  // outside.
  const root = host.attachShadow({ mode: 'closed' })
  const style = document.createElement('style')
  style.textContent = STYLE
  const menu = document.createElement('div')
  menu.role = 'menu'
  menu.append(
    ...items.map(({ label, enabled }, index) => {
      const button = document.createElement('button')
      button.role = 'menuitem'
      button.textContent = label
      button.disabled = !enabled
      button.addEventListener('click', () => close(index))
      return button
    }),
  )
  root.append(style, menu)
  document.documentElement.append(host)
  // The menu has a size only once it is in the document. With a window 1000 wide and a menu 180
  // wide, a click at 950 puts the left edge at 816, so 4 pixels stay free.
  menu.style.left = `${Math.min(x, innerWidth - menu.offsetWidth - 4)}px`
  menu.style.top = `${Math.min(y, innerHeight - menu.offsetHeight - 4)}px`
  menu.querySelector('button')?.focus()

  const dismissal = new AbortController()
  // Capturing on the window hears an event before handlers further down can stop it, and the one
  // signal removes all four listeners together.
  const listening = { capture: true, signal: dismissal.signal }
  const dismiss = (): void => close(null)
  window.addEventListener('pointerdown', (event) => event.target !== host && dismiss(), listening)
  window.addEventListener('keydown', (event) => event.key === 'Escape' && dismiss(), listening)
  // Capturing also brings the blur of single elements here; only the window's own closes the menu.
  window.addEventListener('blur', (event) => event.target === window && dismiss(), listening)
  window.addEventListener('scroll', dismiss, listening)

  function close(choice: number | null): void {
    // The aborted signal marks a closed menu, so `choose` is called at most once.
    if (dismissal.signal.aborted) return
    dismissal.abort()
    host.remove()
    choose(choice)
  }
}
