/**
 * Some fields pass on what was typed only when they are left, such as a number or a colour's name. The window's end
 * leaves them too, before any page saves what it has.
 */
export function leaveFieldAtTheEnd(): void {
  // Of a window that closes, the page may hear one or the other.
  for (const end of ['beforeunload', 'pagehide']) window.addEventListener(end, leaveField, { capture: true })
}

function leaveField(): void {
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
}
