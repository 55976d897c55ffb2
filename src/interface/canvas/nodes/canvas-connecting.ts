import { inject, type InjectionKey, provide, type Ref } from 'vue'
import type { CanvasEdge } from '#shared/canvas/canvas-document.ts'
import type { PortId } from '#shared/canvas/node-ports.ts'

/** What the user has in hand. */
export type Connecting =
  /** A new line that begins at this port. */
  | { mode: 'connection'; sourceId: string; sourceHandle: PortId }
  /** A picture, which becomes one with the target if it is let go now. */
  | { mode: 'node-drag'; sourceId: string; targetId: string | null }

export interface ConnectingContext {
  connecting: Readonly<Ref<Connecting | null>>
  isValidConnection: (connection: Omit<CanvasEdge, 'id'>) => boolean
}

const CONNECTING_KEY: InjectionKey<ConnectingContext> = Symbol('connecting')

/** The page tells its nodes what the user has in hand, so that they show where it can go. */
export function provideConnecting(context: ConnectingContext): void {
  provide(CONNECTING_KEY, context)
}

/** Null for a node outside a page. */
export function useConnecting(): ConnectingContext | null {
  return inject(CONNECTING_KEY, null)
}
