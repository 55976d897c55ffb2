import { until } from '@vueuse/core'
import {
  isPictureComing,
  nodeFileNames,
  type PictureNode,
  wiredPictures,
} from '#shared/canvas/canvas-graph.ts'
import { failureSentence } from '#shared/failures.ts'
import type { LivingCanvas } from '../living-canvas.ts'

/**
 * Waits for the pictures wired into a node that are still being made or uploaded. False when one of them doesn't come:
 * nobody pays for an image without it, and the node says so. One that is taken off its line holds nothing up.
 */
export async function picturesArrive(canvas: LivingCanvas, nodeId: string): Promise<boolean> {
  const awaited = new Set<PictureNode>()
  await until(() => {
    const coming = wiredPictures(canvas, nodeId).filter(isPictureComing)
    for (const picture of coming) awaited.add(picture)
    return coming.length
  }).toBe(0)
  const isMissing = wiredPictures(canvas, nodeId).some(
    (picture) => awaited.has(picture) && hasFailed(picture),
  )
  const node = canvas.node(nodeId)
  if (isMissing && (node?.type === 'prompt' || node?.type === 'function')) {
    canvas.updateNodeData(node, { error: failureSentence('errors.wiredPictureFailed') })
  }
  return !isMissing
}

function hasFailed(picture: PictureNode): boolean {
  return Boolean(picture.data.uploadError) || nodeFileNames(picture).length === 0
}
