import type { IpcFailure } from '#bridge/ipc-result.ts'
import { MAX_NODE_IMAGES, nodeFiles, type NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { failureWords } from '#interface/base/failure-text.ts'
import type { LivingCanvas } from '../living-canvas.ts'

/** As `saveReferenceUpload` of `useMediaFiles` does it. */
type SaveImage = (file: File) => Promise<{ ok: true; fileName: string } | IpcFailure>

/**
 * Stores images and puts them into a node, which may scroll away meanwhile. `max` 1 replaces the one that is there.
 * What is refused changes nothing.
 */
export function uploadToNode(
  canvas: LivingCanvas,
  node: NodeOf<'image'>,
  files: readonly File[],
  save: SaveImage,
  max = MAX_NODE_IMAGES,
): Promise<void> {
  const room = max === 1 ? 1 : max - node.data.fileNames.length
  const taken = files.slice(0, Math.max(0, room))
  if (taken.length === 0) return Promise.resolve()
  return canvas.whileWorking(async () => {
    canvas.updateNodeData(node, { isUploading: true, uploadError: null })
    const stored: string[] = []
    let uploadError: string | null = null
    for (const file of taken) {
      const answer = await save(file).catch((cause: unknown) => ({
        ok: false as const,
        error: failureWords(cause),
      }))
      if (answer.ok) stored.push(answer.fileName)
      else uploadError = answer.error
    }
    // Others may have been dropped onto it meanwhile.
    const kept = max === 1 ? [] : node.data.fileNames
    canvas.updateNodeData(node, {
      ...(stored.length > 0 && {
        ...nodeFiles([...kept, ...stored]),
        sourceType: 'upload',
        previewUrl: null,
      }),
      isUploading: false,
      uploadError,
    })
  })
}
