/*
 * Checks which paste events pastedImageFiles takes for a screen, using fake elements that know the
 * names around them. Each case gives a target, the text on the clipboard and the expected answer,
 * and the same event is then offered a second time.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'

/** An element by the names of those around it, itself included. */
class FakeElement {
  isContentEditable = false
  readonly around: string[]
  constructor(...around: string[]) {
    this.around = around
  }
  closest(selector: string): FakeElement | null {
    // Gives back the element itself in place of the ancestor found. It carries the same names, so
    // contains works on it as on the dialog: inPromptBox contains the taker, inDialog does not.
    return selector.split(', ').some((one) => this.around.includes(one)) ? this : null
  }
  contains(other: FakeElement): boolean {
    return other.around.every((one) => this.around.includes(one))
  }
}
Object.defineProperty(globalThis, 'HTMLElement', { value: FakeElement })
const { pastedImageFiles } = await import('#interface/media/pasted-images.ts')

test('a screen takes a pasted image only where no dialog and no text field wants the paste', () => {
  const page = new FakeElement('main')
  const field = new FakeElement('textarea')
  const inDialog = new FakeElement('textarea', '[role="dialog"]')
  const taker = new FakeElement('prompt box') as unknown as Element
  const inPromptBox = new FakeElement('textarea', 'prompt box', '[role="dialog"]')
  const cases: [target: FakeElement, text: string, taken: { inField: boolean } | null][] = [
    [page, '', { inField: false }],
    [page, 'caption', { inField: false }],
    [field, '', { inField: true }],
    [field, 'caption', null],
    [inDialog, '', null],
    [inPromptBox, '', { inField: true }],
  ]
  const image = new File(['x'], 'a.png', { type: 'image/png' })
  const note = new File(['x'], 'a.txt', { type: 'text/plain' })
  for (const [target, text, taken] of cases) {
    const paste = { target, defaultPrevented: false, preventDefault: () => (paste.defaultPrevented = true) }
    const clipboardData = { files: [note, image], getData: () => text }
    // Object.assign returns the paste object itself, so preventDefault changes the flag that the
    // second call reads.
    const event = Object.assign(paste, { clipboardData }) as unknown as ClipboardEvent
    assert.deepEqual(pastedImageFiles(event, taker), taken && { files: [image], ...taken })
    assert.equal(paste.defaultPrevented, taken !== null)
    assert.equal(pastedImageFiles(event, taker), null, 'once taken, it belongs to nobody else')
  }
})
