/** What has the focus, as far as it decides whose a key is. */
export interface FocusedControl {
  /** In lower case. */
  tag: string
  role?: string | null
  /** Of an `input`. */
  type?: string
  isEditable?: boolean
  /** With the mouse: whoever presses a key then doesn't mean this control once more. */
  wasClicked?: boolean
}

export function controlOf(element: HTMLElement): FocusedControl {
  // The browser's own `isContentEditable` computes styles first, with every key that is typed.
  const editable = element.closest('[contenteditable]')
  return {
    tag: element.localName,
    role: element.getAttribute('role'),
    type: element instanceof HTMLInputElement ? element.type : undefined,
    isEditable: editable !== null && editable.getAttribute('contenteditable') !== 'false',
  }
}

type PressedKey = Pick<KeyboardEvent, 'key' | 'ctrlKey' | 'metaKey' | 'altKey'>

const PRESSES = ['Enter', ' ']
const MOVES = ['ArrowLeft', 'ArrowRight', 'ArrowUp', 'ArrowDown', 'Home', 'End', 'PageUp', 'PageDown']
const CHOICE = [...PRESSES, ...MOVES]

const KEYS_OF_ROLE: Partial<Record<string, readonly string[]>> = {
  button: PRESSES,
  link: PRESSES,
  checkbox: PRESSES,
  switch: PRESSES,
  slider: MOVES,
  spinbutton: MOVES,
  separator: MOVES,
  tab: CHOICE,
  radio: CHOICE,
  combobox: CHOICE,
  listbox: CHOICE,
  option: CHOICE,
}
/** They go to the entry that begins with what is typed. */
const ROLES_WITH_ENTRIES = ['combobox', 'listbox', 'option']

const ROLE_OF_TAG: Partial<Record<string, string>> = {
  a: 'link',
  button: 'button',
  summary: 'button',
  select: 'combobox',
}
/** Into all others one types. */
const ROLE_OF_INPUT: Partial<Record<string, string>> = {
  range: 'slider',
  checkbox: 'checkbox',
  radio: 'radio',
  button: 'button',
  submit: 'button',
  reset: 'button',
  file: 'button',
  color: 'button',
}

/** Whether the focused control does something with this key itself: then it means nothing to the screen. */
export function usesKey(control: FocusedControl, { key, ctrlKey, metaKey, altKey }: PressedKey): boolean {
  if (takesText(control)) return true
  if (control.wasClicked && PRESSES.includes(key)) return false
  const role = roleOf(control)
  const isLetter = key.length === 1 && !ctrlKey && !metaKey && !altKey
  if (isLetter && ROLES_WITH_ENTRIES.includes(role)) return true
  return KEYS_OF_ROLE[role]?.includes(key) ?? false
}

export function takesText({ tag, type = 'text', isEditable }: FocusedControl): boolean {
  return isEditable === true || tag === 'textarea' || (tag === 'input' && !ROLE_OF_INPUT[type])
}

function roleOf({ tag, role, type = '' }: FocusedControl): string {
  return role || (tag === 'input' ? ROLE_OF_INPUT[type] : ROLE_OF_TAG[tag]) || ''
}
