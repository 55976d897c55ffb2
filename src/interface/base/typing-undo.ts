import { isTypedInto } from './text-field.ts'

/**
 * Outside a text field the browser would take back what was typed last, in whatever field of the page that was. Who has
 * an undo of its own answers the key before.
 */
export function keepUndoInTextFields(): void {
  window.addEventListener(
    'keydown',
    (event) => {
      const isUndo = (event.ctrlKey || event.metaKey) && ['z', 'y'].includes(event.key.toLowerCase())
      if (!isUndo || canTypeInto(event.target)) return
      // Added only now, it is the last one to hear the key: a screen takes none that somebody has answered.
      window.addEventListener('keydown', (late) => late.preventDefault(), { once: true })
    },
    { capture: true },
  )
}

function canTypeInto(target: EventTarget | null): boolean {
  return isTypedInto(target) && !(target instanceof HTMLElement && target.matches('[readonly]'))
}
