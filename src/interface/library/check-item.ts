import type { DropdownMenuItem } from '@nuxt/ui'

/** An item that can be ticked; the menu stays open for more. */
export function checkItem(label: string, checked: boolean, toggle: () => void): DropdownMenuItem {
  return {
    type: 'checkbox',
    label,
    checked,
    onUpdateChecked: toggle,
    onSelect: (event) => event.preventDefault(),
  }
}
