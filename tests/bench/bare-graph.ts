import { type Edge, type Node, VueFlow } from '@vue-flow/core'
import { type App, createApp, h } from 'vue'

let app: App | undefined

/** What the graph library needs by itself: the same boxes and lines, in place of the screen. */
export function showBareGraph(nodes: Node[], edges: Edge[]): void {
  const root = document.createElement('div')
  root.id = 'bare-graph'
  root.style.cssText = 'position: fixed; inset: 160px 0 0 256px; z-index: 999; background: white'
  document.body.append(root)
  app = createApp(() =>
    h(VueFlow, {
      nodes,
      edges,
      minZoom: 0.2,
      maxZoom: 4,
      panOnScroll: true,
      panOnScrollSpeed: 1,
      zoomOnScroll: false,
      zoomActivationKeyCode: 'Control',
      onlyRenderVisibleElements: true,
    }),
  )
  app.mount(root)
}

export function hideBareGraph(): void {
  app?.unmount()
  document.querySelector('#bare-graph')?.remove()
}
