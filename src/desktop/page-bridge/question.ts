/*
 * Turns each question from the transport into a modal dialog and sends back the label of the
 * pressed button. Every question gets its own host element with a closed shadow root, which keeps
 * the page's style rules off the dialog. When the dialog closes, the host is removed and then the
 * answer goes out.
 */
import type { BridgeTransport } from '#bridge/bridge.ts'
import type { MessageBox } from '../dialog-provider.ts'

/** In the page's own typeface and theme, which the user may have chosen against the system's. */
const STYLE = `
  dialog {
    max-width: 440px; padding: 24px; border: 0; border-radius: 12px; 
    font: 14px/1.5 var(--font-sans, system-ui, sans-serif);
    color: #0f172a; background: #ffffff; box-shadow: 0 16px 48px rgb(15 23 42 / 0.32);
  }
  dialog::backdrop { background: rgb(15 23 42 / 0.4) }
  h1 { margin: 0 0 8px; font-size: 16px }
  p { margin: 0; white-space: pre-wrap; overflow-wrap: anywhere }
  form { display: flex; justify-content: flex-end; gap: 8px; margin-top: 20px }
  button { padding: 7px 14px; border: 1px solid rgb(15 23 42 / 0.2); border-radius: 7px; font: inherit; color: inherit; background: none }
  button:focus-visible { outline: 2px solid #4f39f6; outline-offset: 1px }
  :host-context(.dark) dialog { color: #f1f5f9; background: #172136 }
  :host-context(.dark) button { border-color: rgb(255 255 255 / 0.25) }
`

/** Draws a message box in the page, for a system that has none. */
export function showQuestions(transport: BridgeTransport): void {
  transport.subscribe('window:question', (box) => {
    ask(box as MessageBox, (label) => transport.send('window:question-answer', [label]))
  })
}

function ask({ message, detail, buttons, defaultButton }: MessageBox, answer: (label: string) => void): void {
  const host = document.createElement('window-question')
  const root = host.attachShadow({ mode: 'closed' })
  const dialog = document.createElement('dialog')
  const form = document.createElement('form')
  // A pressed button closes the dialog instead of loading a page, and its value becomes
  // `returnValue`: "Save" answers "Save".
  form.method = 'dialog'
  form.append(
    ...buttons.map((label) =>
      Object.assign(element('button', label), { value: label, autofocus: label === defaultButton }),
    ),
  )
  dialog.append(element('h1', message), element('p', detail ?? ''), form)
  // Escape leads here too, without a button: `returnValue` is then still the empty string it began
  // with.
  dialog.addEventListener('close', () => {
    host.remove()
    answer(dialog.returnValue)
  })
  root.append(element('style', STYLE), dialog)
  document.documentElement.append(host)
  // Throws while the dialog is outside the document, so the host is appended first. The focus goes
  // to the `autofocus` button.
  dialog.showModal()
}

function element<Tag extends keyof HTMLElementTagNameMap>(
  tag: Tag,
  text: string,
): HTMLElementTagNameMap[Tag] {
  // Set as text, so markup in a message or label is shown and not parsed.
  return Object.assign(document.createElement(tag), { textContent: text })
}
