/*
 * Fills a picture node from the library. The dialog comes first, then a result is turned into an
 * image node, and only then is the data written, so a dismissed dialog leaves the node and its
 * lines as they were.
 */
import { useOverlay } from '@nuxt/ui/composables'
import { shownFileNames } from '#shared/canvas/canvas-graph.ts'
import { newNodeData, type NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { maxPictures } from '#shared/canvas/function-nodes.ts'
import type { LivingCanvas } from '../living-canvas.ts'
import NodeGalleryModal from './NodeGalleryModal.vue'

type PictureNode = NodeOf<'image'> | NodeOf<'output'>

/** Lets the user choose its pictures in the library. */
export async function chooseNodeImages(canvas: LivingCanvas, node: PictureNode): Promise<void> {
  const dialog = useOverlay().create(NodeGalleryModal, { destroyOnClose: true })
  const chosen = await dialog.open({ fileNames: shownFileNames(node), max: maxPictures(canvas, node.id) })
  if (!chosen) return
  canvas.updateNodeData(asImageNode(canvas, node), {
    ...newNodeData.image(chosen),
    previewUrl: null,
    isUploading: false,
    uploadError: null,
  })
}

/** A result without a picture, which the user fills, leaves the run that made it. */
export function asImageNode(canvas: LivingCanvas, node: PictureNode): NodeOf<'image'> {
  // An image node passes through with its incoming lines untouched.
  if (node.type === 'image') return node
  canvas.convertNode(node, 'image', newNodeData.image())
  canvas.removeEdges(canvas.edgesInto(node.id, 'output-in').map(({ id }) => id))
  // Conversion changes the living node in place and keeps its id, so this finds the same object,
  // now under its new type.
  return canvas.node(node.id) as NodeOf<'image'>
}
