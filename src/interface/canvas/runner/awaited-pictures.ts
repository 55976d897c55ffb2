import { until } from '@vueuse/core'
import {
  isPictureComing,
  nodeFileNames,
  type PictureNode,
  sourcesInto,
  wiredPictures,
} from '#shared/canvas/canvas-graph.ts'
import { failure } from '#shared/failures.ts'
import { failureWords } from '#interface/base/failure-text.ts'
import type { LivingCanvas } from '../living-canvas.ts'

/**
 * Waits for connected pictures that are still being made or uploaded. Fails when one of them doesn't come, or was taken
 * away: nobody pays for an image without it.
 */
export async function picturesArrive(connected: () => readonly PictureNode[]): Promise<void> {
  const awaited = new Set<PictureNode>()
  await until(() => {
    const coming = connected().filter(isPictureComing)
    for (const picture of coming) awaited.add(picture)
    return coming.length
  }).toBe(0)
  const there = connected()
  if ([...awaited].some((picture) => !there.includes(picture) || hasFailed(picture))) {
    throw failure('errors.wiredPictureFailed')
  }
}

/** The same for those that decide how many images a node makes. False, with the reason on the node, when one is missing. */
export async function canBePlanned(canvas: LivingCanvas, nodeId: string): Promise<boolean> {
  try {
    await picturesArrive(() => countedPictures(canvas, nodeId))
    return true
  } catch (cause) {
    const node = canvas.node(nodeId)
    if (node?.type === 'prompt' || node?.type === 'function') {
      canvas.updateNodeData(node, { error: failureWords(cause) })
    }
    return false
  }
}

/** A prompt makes one image for each that a splitter hands it, whatever else is connected. */
function countedPictures(canvas: LivingCanvas, nodeId: string): PictureNode[] {
  const pictures = wiredPictures(canvas, nodeId)
  if (canvas.node(nodeId)?.type !== 'prompt') return pictures
  const direct = new Set(sourcesInto(canvas, nodeId, 'image-in'))
  return pictures.filter((picture) => !direct.has(picture))
}

function hasFailed(picture: PictureNode): boolean {
  return Boolean(picture.data.uploadError) || nodeFileNames(picture).length === 0
}
