import { type Component, type FunctionalComponent, h, markRaw } from 'vue'
import type { CanvasNodeType } from '#shared/canvas/canvas-nodes.ts'
import OrchestrateFunctionNode from '../recipes/OrchestrateFunctionNode.vue'
import { useCanvas } from '../use-canvas.ts'
import OrchestrateImageNode from './OrchestrateImageNode.vue'
import OrchestratePromptNode from './OrchestratePromptNode.vue'
import OrchestratePromptSettingsNode from './OrchestratePromptSettingsNode.vue'
import OrchestrateSplitterNode from './OrchestrateSplitterNode.vue'

// A result that becomes an ordinary image keeps its component.
const picture = drawnFromDocument(OrchestrateImageNode)

/** What draws each type of node: the graph's `node-types`. */
export const NODE_COMPONENTS: Record<CanvasNodeType, Component> = {
  image: picture,
  output: picture,
  prompt: drawnFromDocument(OrchestratePromptNode),
  promptSettings: drawnFromDocument(OrchestratePromptSettingsNode),
  splitter: drawnFromDocument(OrchestrateSplitterNode),
  function: drawnFromDocument(OrchestrateFunctionNode),
}

/** Of all that the graph tells a node, such as its place at every step of a drag, only its id gets through. */
function drawnFromDocument(component: Component): Component {
  const DrawnNode: FunctionalComponent<{ id: string }> = ({ id }) => {
    const node = useCanvas().node(id)
    return node && h(component, { node })
  }
  DrawnNode.props = ['id']
  DrawnNode.inheritAttrs = false
  return markRaw(DrawnNode)
}
