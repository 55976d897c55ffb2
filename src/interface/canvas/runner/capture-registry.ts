import type { PoseCapture } from '#shared/poser/pose-prompt.ts'

const captures = new Map<string, () => Promise<PoseCapture | null>>()

/** Where the cards of posed figures say how their picture is taken, by the id of their node: only nodes in view have one. */
export const captureRegistry = {
  register: (nodeId: string, capture: () => Promise<PoseCapture | null>) =>
    void captures.set(nodeId, capture),
  unregister: (nodeId: string) => void captures.delete(nodeId),
  /** Null when there is no card, or it fails. */
  async capture(nodeId: string): Promise<PoseCapture | null> {
    try {
      return (await captures.get(nodeId)?.()) ?? null
    } catch {
      return null
    }
  },
}
