/*
 * Shows one control at a time, built either from the light components or from those of Nuxt UI, so
 * that both can go through the same actions and be compared. The control is mounted between two
 * buttons, its open state and its trigger can be changed from outside through two refs, and what
 * can be perceived of it is reduced to one string. The control has to be hidden before the next is
 * shown, since only the latest app is remembered.
 */
import UApp from '@nuxt/ui/components/App.vue'
import UDropdownMenu from '@nuxt/ui/components/DropdownMenu.vue'
import UPopover from '@nuxt/ui/components/Popover.vue'
import UTooltip from '@nuxt/ui/components/Tooltip.vue'
import { type App, type Component, createApp, h, ref, type VNode } from 'vue'
import BaseLightMenu from '#interface/base/BaseLightMenu.vue'
import BaseLightPopover from '#interface/base/BaseLightPopover.vue'
import BaseLightTooltip from '#interface/base/BaseLightTooltip.vue'

const KITS = {
  light: { Tooltip: BaseLightTooltip, Menu: BaseLightMenu, Popover: BaseLightPopover },
  kit: { Tooltip: UTooltip, Menu: UDropdownMenu, Popover: UPopover },
} satisfies Record<string, Record<string, Component>>

const ITEMS = [{ label: 'Copy' }, { label: 'Delete' }]

/**
 * Drives the menu and the popover; the tooltip and the hover card aren't given it and open by
 * themselves.
 */
const isOpen = ref(false)
/** Another one makes the trigger anew. */
const triggerKey = ref(0)
const button = (name: string, key?: number) => h('button', { type: 'button', key }, name)
/**
 * Vue replaces an element whose key has changed, so raising the number gives the control a
 * different trigger element while it stays mounted.
 */
const trigger = () => button('Trigger', triggerKey.value)
/**
 * It is called while rendering, so a change of the ref renders the control again. When the control
 * opens or closes itself, the update handler writes that back, and both sides stay in step.
 */
const opening = () => ({ open: isOpen.value, 'onUpdate:open': (value: boolean) => (isOpen.value = value) })

type Kit = Record<'Tooltip' | 'Menu' | 'Popover', Component>

/**
 * Delays of 0 let hints and hover cards react without a wait. The functions take the kit as a
 * parameter, so both kits get the same structure and texts.
 */
const CONTROLS = {
  tooltip: ({ Tooltip }: Kit) =>
    h(Tooltip, { text: 'Hint', delayDuration: 0 }, { default: () => [trigger()] }),
  'menu with a tooltip': ({ Menu, Tooltip }: Kit) =>
    h(
      Menu,
      { items: ITEMS, ...opening() },
      { default: () => [h(Tooltip, { text: 'Hint', delayDuration: 0 }, { default: () => [trigger()] })] },
    ),
  popover: ({ Popover }: Kit) =>
    h(Popover, opening(), { default: () => [trigger()], content: () => button('Inside') }),
  'hover card': ({ Popover }: Kit) =>
    h(
      Popover,
      { mode: 'hover', openDelay: 0, closeDelay: 0 },
      { default: () => [trigger()], content: () => button('Inside') },
    ),
} satisfies Record<string, (kit: Kit) => VNode>

export const controls = Object.keys(CONTROLS)

let app: App | undefined

/** The control between two buttons, in place of the screen. */
export function show(control: keyof typeof CONTROLS, kit: keyof typeof KITS): void {
  // The ref outlives the control that was shown before; left true, it would open the next one at
  // once.
  isOpen.value = false
  // Focus left from earlier would show up in the comparison, which reports the focused element.
  if (document.activeElement instanceof HTMLElement) document.activeElement.blur()
  const root = document.createElement('div')
  root.id = 'light-controls'
  root.style.cssText =
    'position: fixed; inset: 0; z-index: 50; display: flex; gap: 4rem; padding: 12rem; background: white'
  document.body.append(root)
  app = createApp(() =>
    h(UApp, null, { default: () => [button('Before'), CONTROLS[control](KITS[kit]), button('After')] }),
  )
  app.mount(root)
}

export function hide(): void {
  app?.unmount()
  document.querySelector('#light-controls')?.remove()
}

export function openFromOutside(): void {
  isOpen.value = true
}

export function replaceTrigger(): void {
  triggerKey.value += 1
}

/** What people see and hear of it. */
export function perceived(): string {
  const element = [...document.querySelectorAll('#light-controls button')].find(
    ({ textContent }) => textContent === 'Trigger',
  )
  // Whether a tooltip was quick depends on when the last one closed.
  const attributes = ['type', 'aria-haspopup', 'aria-expanded', 'data-state'].map((name) =>
    element?.getAttribute(name)?.replace(/^(delayed|instant)-/, ''),
  )
  // Only whether a description is attached counts, not the id it refers to.
  const isDescribed = element?.hasAttribute('aria-describedby')
  // Reka UI puts floating content into this wrapper. The whole document is searched because the
  // content needn't be inside the root.
  const opened = [...document.querySelectorAll<HTMLElement>('[data-reka-popper-content-wrapper]')]
  const shown = opened.map(({ innerText }) => innerText.replaceAll(/\s+/g, ' ').trim())
  // Without a focused control the active element is the body, whose text is that of the whole
  // page. The limit of 30 characters below turns such a text into null, while the short names of
  // the buttons remain.
  const focused = document.activeElement?.textContent
  return JSON.stringify({
    shown,
    focused: focused && focused.length < 30 ? focused : null,
    attributes,
    isDescribed,
  })
}
