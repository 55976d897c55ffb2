/**
 * The window's end keeps what was typed last, and does nothing else. Only a number is passed on no sooner than its field
 * is left: that is done here, before any page saves what it has. Every other field tells what is typed at once, and may
 * store a whole brand when somebody leaves it.
 */
export function onlyKeepAtTheEnd(): void {
  // Of a window that closes, the page may hear one or the other.
  for (const end of ['beforeunload', 'pagehide']) window.addEventListener(end, leaveNumber, { capture: true })
  window.addEventListener('pagehide', ignoreLeaving)
}

function leaveNumber(): void {
  const field = document.activeElement
  if (field instanceof HTMLElement && field.role === 'spinbutton') field.blur()
}

/** The browser itself leaves the field once the page is gone, and what is sent then still arrives. */
function ignoreLeaving(): void {
  for (const leaving of ['change', 'blur', 'focusout']) {
    window.addEventListener(leaving, (event) => event.stopImmediatePropagation(), { capture: true })
  }
}
