/*
 * Turns pasted and dropped pictures into image nodes. A paste inside a prompt's text field puts
 * the picture left of that prompt and joins the two with a line; any other paste goes to the
 * centre of the view. A drop lands under the pointer: a library image is named in the node's data
 * at once, while files go through the upload, which adds the node before it sends them.
 */
import { useEventListener } from '@vueuse/core'
import { newNodeData, type Position } from '#shared/canvas/canvas-nodes.ts'
import { DRAWN_SIZES } from '#shared/canvas/node-sizes.ts'
import { isTypedInto } from '#interface/base/text-field.ts'
import { acceptsImageDrop, imageFilesFrom, readImageDragName } from '#interface/media/image-drag.ts'
import { pastedImageFiles } from '#interface/media/pasted-images.ts'
import { useMediaFiles } from '#interface/media/use-media-files.ts'
import { newEdge, newNode } from '../new-elements.ts'
import { underInputs } from '../nodes/added-inputs.ts'
import { uploadToNode } from '../nodes/node-uploads.ts'
import { useCanvas } from '../use-canvas.ts'
import { useAddedNodes } from './use-added-nodes.ts'
import { useSheetPlaces } from './use-sheet-places.ts'

const GAP = 40
const STAIR = 30

/** Pictures that are dropped on the sheet, or pasted anywhere on the page, become nodes. */
export function usePictureIntake() {
  const canvas = useCanvas()
  const { centreFor, placeAt } = useSheetPlaces()
  const { addSelected } = useAddedNodes()
  const { saveReferenceUpload } = useMediaFiles()

  useEventListener(window, 'paste', (event) => {
    const pasted = pastedImageFiles(event)
    if (!pasted) return
    const promptId = pasted.inField ? promptAround(event.target) : null
    void upload(pasted.files, promptId ? besidePrompt(promptId) : centreFor('image'), promptId)
  })

  function welcomeDrop(event: DragEvent): void {
    // Cancelling a drag-over event is what makes the browser permit a drop at that spot.
    if (!isForSheet(event)) return
    event.preventDefault()
    if (event.dataTransfer) event.dataTransfer.dropEffect = 'copy'
  }

  function takeDrop(event: DragEvent): void {
    if (!isForSheet(event)) return
    event.preventDefault()
    const place = placeAt('image', { x: event.clientX, y: event.clientY })
    // The event is already cancelled here, so the browser doesn't open a file that was let go
    // beside the sheet.
    if (!place) return
    const libraryImage = readImageDragName(event.dataTransfer)
    if (libraryImage) addSelected({ nodes: [newNode('image', place, newNodeData.image([libraryImage]))] })
    else void upload(imageFilesFrom(event.dataTransfer), place)
  }

  async function upload(
    files: readonly File[],
    place: Position,
    promptId: string | null = null,
  ): Promise<void> {
    // A drop without files can get this far, as isForSheet also accepts drags that hold no
    // picture. It must not leave an empty node.
    if (files.length === 0) return
    const image = newNode('image', place, newNodeData.image())
    const edges = promptId ? [newEdge(image.id, 'image-out', promptId, 'image-in')] : []
    const [node] = addSelected({ nodes: [image], edges })
    if (node?.type === 'image') await uploadToNode(canvas, node, files, saveReferenceUpload)
  }

  function promptAround(target: EventTarget | null): string | null {
    const id = target instanceof Element ? target.closest('.vue-flow__node')?.getAttribute('data-id') : null
    return id && canvas.node(id)?.type === 'prompt' ? id : null
  }

  /** To its left, each a step further down than the one before. */
  function besidePrompt(id: string): Position {
    const prompt = canvas.node(id)!
    const { x, y } = prompt.position
    // With two lines already at image-in the shift is 60: for a prompt at x 1000, y 200, the
    // picture's right edge is proposed at 900 and its top at 260.
    const shift = STAIR * canvas.edgesInto(id, 'image-in').length
    const place = { x: x - DRAWN_SIZES.image.width - GAP - shift, y: y + shift }
    return underInputs(canvas, prompt, { ...place, ...DRAWN_SIZES.image })
  }

  return { welcomeDrop, takeDrop }
}

/** Text can be dragged from one field to another. */
function isForSheet({ dataTransfer, target }: DragEvent): boolean {
  // False only for a drag without a picture over a text field, which the browser then handles
  // itself.
  return acceptsImageDrop(dataTransfer) || !isTypedInto(target)
}
