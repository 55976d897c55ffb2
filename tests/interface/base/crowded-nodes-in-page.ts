/*
 * Covers the window with a hundred sections of ten buttons, either wrapped in the light controls
 * or plain, so that the two can be compared under load. One function mounts them and resolves
 * after a frame, the other takes them down. Only the latest app is remembered, so the nodes have
 * to be hidden before they are shown again.
 */
import UApp from '@nuxt/ui/components/App.vue'
import { type App, createApp, h, type VNode } from 'vue'
import BaseLightMenu from '#interface/base/BaseLightMenu.vue'
import BaseLightPopover from '#interface/base/BaseLightPopover.vue'
import BaseLightTooltip from '#interface/base/BaseLightTooltip.vue'

const NODES = 100
const BUTTONS = 10
const MENU = [{ label: 'Copy' }, { label: 'Delete' }]

const button = (index: number) =>
  h('button', { type: 'button', class: 'rounded-md px-2 py-1 text-sm' }, `Button ${index}`)

const CONTROLS: readonly ((index: number) => VNode)[] = [
  (index) => h(BaseLightTooltip, { text: 'What it does' }, () => [button(index)]),
  (index) => h(BaseLightMenu, { items: MENU }, () => [button(index)]),
  (index) =>
    h(BaseLightPopover, { mode: 'hover' }, { default: () => [button(index)], content: () => 'More of it' }),
]

let app: App | undefined

/** A hundred nodes with ten buttons each: with a tooltip, a menu or a hover card in turns, or plain ones. */
export async function showNodes(kind: 'light' | 'plain'): Promise<void> {
  const root = document.createElement('div')
  root.id = 'crowded-nodes'
  root.style.cssText = 'position: fixed; inset: 0; z-index: 999; overflow: hidden; background: white'
  document.body.append(root)
  // The remainder picks tooltip, menu and popover in turns: button 4 gets 4 % 3 = 1, the menu. The
  // index starts anew in each section, so every section has the same mix.
  const draw = (index: number) =>
    (kind === 'light' && CONTROLS[index % CONTROLS.length]?.(index)) || button(index)
  const drawNode = (key: number) =>
    h(
      'section',
      { key },
      Array.from({ length: BUTTONS }, (_button, index) => draw(index)),
    )
  const nodes = () => Array.from({ length: NODES }, (_node, index) => drawNode(index))
  app = createApp(() => h(UApp, null, { default: nodes }))
  app.mount(root)
  // The frame callback runs just before the browser paints; the timeout set in it moves the end to
  // a later task.
  await new Promise((resolve) => void requestAnimationFrame(() => setTimeout(resolve)))
}

export function hideNodes(): void {
  // Before anything was shown there is neither an app nor a root, and both calls do nothing.
  app?.unmount()
  document.querySelector('#crowded-nodes')?.remove()
}
