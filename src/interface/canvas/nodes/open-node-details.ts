/*
 * Opens the detail drawer for one picture, either from its file name alone or from the generation
 * fetched over the bridge.
 */
import type { NodeOf } from '#shared/canvas/canvas-nodes.ts'
import { feedBlockOf } from '#interface/generation/feed-blocks.ts'
import { useImageDetailDrawer } from '#interface/generation/use-image-detail-drawer.ts'
import { bridge } from '../../bridge.ts'
import { translate } from '../../messages.ts'
import type { LivingCanvas } from '../living-canvas.ts'

/** A result with all that is known of its generation, else the file alone. */
export async function openNodeDetails(
  canvas: LivingCanvas,
  node: NodeOf<'image'> | NodeOf<'output'>,
  fileName: string,
): Promise<void> {
  const { open } = useImageDetailDrawer()
  if (node.type === 'image' || !node.data.imageId) {
    open({ id: fileName, label: fileName, fileInfo: { fileName } })
    return
  }
  const answer = await bridge.getGeneration(node.data.imageId).catch(() => null)
  // A rejected call has become null above, so it ends here like a refused answer: the drawer stays
  // closed.
  if (!answer?.ok) return
  const names = new Map(canvas.models.map(({ id, name }) => [id, name]))
  const { prompt } = answer.image
  // The label stands after the spread to win over one from the block, and `||` lets an empty
  // prompt fall back too.
  open({ ...feedBlockOf(answer.image, names), label: prompt || translate('imageTile.alt') })
}
