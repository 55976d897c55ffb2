/*
 * Checks a table of focused controls: the keys in a row's first list belong to the control, those
 * in its second are left to the screen.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { type FocusedControl, usesKey } from '#interface/base/control-keys.ts'

test('a key belongs to the focused control that does something with it, else to the screen', () => {
  const button = { tag: 'button' }
  const slider = { tag: 'span', role: 'slider' }
  const select = { tag: 'button', role: 'combobox' }
  // A text field keeps even Delete and undo, while colour and range inputs leave undo to the
  // screen although they are inputs too. The role outweighs the tag: a button that is a combobox
  // also takes arrows and letters. A button that was clicked gives up Space and Enter, but a
  // clicked slider keeps its arrows.
  const cases: [control: FocusedControl, keys: string[], others: string[]][] = [
    [{ tag: 'body' }, [], ['Delete', 'ArrowLeft', ' ', 'z', 'Control+z']],
    [{ tag: 'textarea' }, ['Delete', 'ArrowLeft', 'z', 'Control+z'], []],
    [{ tag: 'input', type: 'text' }, ['Backspace', 'Control+z'], []],
    [{ tag: 'div', isEditable: true }, ['Backspace', 'Control+z'], []],
    [{ tag: 'input', type: 'color' }, ['Enter'], ['Control+z', 'Delete']],
    [{ tag: 'input', type: 'range' }, ['ArrowLeft'], ['Control+z', ' ']],
    [slider, ['ArrowLeft', 'Home'], ['Delete', 'm', ' ']],
    [{ ...button, role: 'tab' }, ['ArrowRight', 'Enter'], ['Delete']],
    [select, ['ArrowDown', 'm', 'Enter'], ['Control+z', 'Delete']],
    [button, [' ', 'Enter'], ['ArrowRight', 'Delete', 'm']],
    [{ ...button, wasClicked: true }, [], [' ', 'Enter']],
    [{ ...slider, wasClicked: true }, ['ArrowLeft'], []],
  ]
  for (const [control, keys, others] of cases) {
    const name = JSON.stringify(control)
    for (const key of keys) assert.equal(usesKey(control, pressed(key)), true, `${key} on ${name}`)
    for (const key of others) assert.equal(usesKey(control, pressed(key)), false, `${key} on ${name}`)
  }
})

function pressed(combination: string) {
  // 'Control+z' becomes the key z with ctrlKey set. A plain 'z' isn't changed by the replacement,
  // so the comparison leaves ctrlKey false.
  const key = combination.replace('Control+', '')
  return { key, ctrlKey: key !== combination, metaKey: false, altKey: false }
}
