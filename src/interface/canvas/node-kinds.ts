/*
 * Maps each node type to a message key, an icon and a colour. As a `Record` over the node types,
 * it doesn't compile if a type lacks its entry.
 */
import type { CanvasNodeType } from '#shared/canvas/canvas-nodes.ts'
import type { HandleColor } from '#shared/canvas/node-ports.ts'
import type { MessageKey } from '../messages.ts'

interface NodeKind {
  /**
   * A key rather than a text, so whoever shows it has to look up the words.
   */
  label: MessageKey
  icon: string
  color: HandleColor
}

/** What each type of node is called, and its sign. */
export const NODE_KINDS: Record<CanvasNodeType, NodeKind> = {
  image: { label: 'common.image', icon: 'i-ph-image', color: 'sky' },
  output: { label: 'common.image', icon: 'i-ph-image', color: 'sky' },
  prompt: { label: 'common.prompt', icon: 'i-ph-sparkle', color: 'indigo' },
  promptSettings: { label: 'common.promptSettings', icon: 'i-ph-sliders-horizontal', color: 'violet' },
  splitter: { label: 'orchestrate.nodes.splitter', icon: 'i-ph-arrows-split', color: 'amber' },
  function: { label: 'orchestrate.nodes.function', icon: 'i-ph-function', color: 'pink' },
}
