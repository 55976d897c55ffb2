import type { CanvasNodeType } from './canvas-nodes.ts'

/** Where lines begin (`source`) and end (`target`). */
const PORT_KINDS = {
  'settings-out': 'source',
  'settings-in': 'target',
  'image-out': 'source',
  'image-in': 'target',
  /** The whole of a picture: dropping another one there makes them one set. */
  'image-merge-in': 'target',
  'prompt-out': 'source',
  'function-out': 'source',
  'output-in': 'target',
  /** Hands each finished image on to the next step. */
  'chain-out': 'source',
  'split-in': 'target',
  'split-out': 'source',
} as const
export type PortId = keyof typeof PORT_KINDS

export function isPortId(id: unknown): id is PortId {
  return typeof id === 'string' && Object.hasOwn(PORT_KINDS, id)
}

export function portKind(id: PortId): 'source' | 'target' {
  return PORT_KINDS[id]
}

/** The dot of a port, and the pill that explains it. */
export const HANDLE_COLORS = {
  sky: { fill: '#0369a1', border: '#38bdf8', pillFill: '#0ea5e9', pillBorder: '#38bdf8' },
  teal: { fill: '#0f766e', border: '#14b8a6', pillFill: '#14b8a6', pillBorder: '#2dd4bf' },
  violet: { fill: '#4c1d95', border: '#a78bfa', pillFill: '#8b5cf6', pillBorder: '#a78bfa' },
  amber: { fill: '#92400e', border: '#f59e0b', pillFill: '#f59e0b', pillBorder: '#fbbf24' },
  emerald: { fill: '#065f46', border: '#10b981', pillFill: '#10b981', pillBorder: '#34d399' },
  indigo: { fill: '#3730a3', border: '#818cf8', pillFill: '#6366f1', pillBorder: '#818cf8' },
  pink: { fill: '#9d174d', border: '#f472b6', pillFill: '#ec4899', pillBorder: '#f472b6' },
} as const
export type HandleColor = keyof typeof HANDLE_COLORS

export interface NodePort {
  id: PortId
  side: 'left' | 'right' | 'top' | 'bottom'
  /** Along that side, from the left or the top, in percent. */
  offset: number
  color: HandleColor
  /** Of the pill; a port without one has no pill. */
  icon?: string
  /** What explains it under `orchestrate.ports`, where that isn't the port's id. */
  infoKey?: string
}

const OUTPUT_IN: NodePort = {
  id: 'output-in',
  side: 'left',
  offset: 50,
  color: 'emerald',
  icon: 'i-ph-sparkle',
}
/** Finished images go on from here to the next step. */
const CHAIN_OUT: NodePort = { id: 'chain-out', side: 'bottom', offset: 50, color: 'pink', icon: 'i-ph-link' }
const IMAGE_OUT: NodePort = { id: 'image-out', side: 'right', offset: 50, color: 'sky' }

/** `image-merge-in` isn't among them: it is a zone, not a dot. A splitter of settings draws its own in violet. */
export const NODE_PORTS: Record<CanvasNodeType, readonly NodePort[]> = {
  image: [OUTPUT_IN, IMAGE_OUT],
  output: [OUTPUT_IN, IMAGE_OUT],
  prompt: [
    { id: 'settings-in', side: 'left', offset: 35, color: 'violet', icon: 'i-ph-sliders-horizontal' },
    { id: 'image-in', side: 'left', offset: 75, color: 'sky', icon: 'i-ph-image' },
    { id: 'prompt-out', side: 'right', offset: 50, color: 'emerald' },
    CHAIN_OUT,
  ],
  promptSettings: [{ id: 'settings-out', side: 'right', offset: 50, color: 'violet' }],
  splitter: [
    { id: 'split-in', side: 'left', offset: 50, color: 'sky', icon: 'i-ph-image' },
    { id: 'split-out', side: 'right', offset: 50, color: 'sky' },
  ],
  function: [
    {
      id: 'image-in',
      side: 'left',
      offset: 50,
      color: 'sky',
      icon: 'i-ph-image',
      infoKey: 'recipeImageIn',
    },
    { id: 'function-out', side: 'right', offset: 50, color: 'emerald' },
    CHAIN_OUT,
  ],
}
