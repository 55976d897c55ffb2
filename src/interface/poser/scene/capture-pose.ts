import { PICTURE_KINDS } from '#shared/media/picture-kinds.ts'
import type { PoseCapture } from '#shared/poser/pose-prompt.ts'
import { normalizeReposerData, type ReposerData } from '#shared/poser/reposer-data.ts'
import { textHash } from '#interface/base/text-hash.ts'
import { savedFileExists, savePoseUpload } from '#interface/media/saved-files.ts'
import { type SeenData, withCamera } from '../pose-camera.ts'
import { drawPicture, holdPoseRenderer } from './pose-renderer.ts'
import { createPosedScene, type PosedScene } from './posed-scene.ts'

const POSE_CAPTURE_SIZE = 896
const POSE_THUMB_SIZE = 128
const POSE_THUMB_QUALITY = 0.6

type PictureAnswer = Pick<PoseCapture, 'fileName' | 'failure'>

/** Nothing is drawn and written twice. */
const underway = new Map<string, Promise<PictureAnswer>>()

/**
 * The picture and the words that tell a model of a pose. They are made from the data alone, whether anybody looks at
 * the figure or not. Where no picture can be made, the words still count.
 */
export async function capturePose(nodeId: string, data: ReposerData): Promise<PoseCapture> {
  const seen = withCamera(data)
  const posed = createPosedScene(seen)
  try {
    const description = posed.figure.describe(posed.camera)
    return { mode: data.mode, description, ...(await storedPicture(nodeId, seen, posed)) }
  } finally {
    posed.dispose()
  }
}

/** A small picture as a data URL; null where none can be drawn. */
export function drawPoseThumb(data: ReposerData): string | null {
  const posed = createPosedScene(withCamera(data))
  try {
    const url = drawSquare(posed, POSE_THUMB_SIZE).toDataURL('image/webp', POSE_THUMB_QUALITY)
    return url.startsWith('data:image/webp') ? url : null
  } catch {
    // The card shows the recipe's own picture.
    return null
  } finally {
    posed.dispose()
  }
}

/** Images that were made with a pose keep its picture: another pose gets another file, the same one its own. */
async function storedPicture(nodeId: string, data: SeenData, posed: PosedScene): Promise<PictureAnswer> {
  const slot = await textHash(JSON.stringify([nodeId, shownIn(data)]))
  const fileName = `${PICTURE_KINDS.pose.prefix}${slot}.png`
  if (await savedFileExists(fileName)) return { fileName }
  const answer = underway.get(slot) ?? savePicture(slot, posed).finally(() => underway.delete(slot))
  underway.set(slot, answer)
  return answer
}

/** All that a picture depends on, in one order, however the data came about. */
function shownIn(data: SeenData) {
  const { mode, light, fov, camera, ...poses } = normalizeReposerData(data)
  return { mode, pose: poses[mode], light, fov, camera }
}

async function savePicture(slot: string, posed: PosedScene): Promise<PictureAnswer> {
  try {
    const file = new File([await encodePng(drawSquare(posed, POSE_CAPTURE_SIZE))], 'reposer.png', {
      type: 'image/png',
    })
    const answer = await savePoseUpload(file, slot)
    return answer.ok ? { fileName: answer.fileName } : { fileName: null, failure: answer.error }
  } catch (cause) {
    // The stage says by itself that nothing can be drawn here.
    console.error('[poser]', cause)
    return { fileName: null }
  }
}

function drawSquare(posed: PosedScene, size: number): HTMLCanvasElement {
  const canvas = document.createElement('canvas')
  canvas.width = size
  canvas.height = size
  const release = holdPoseRenderer()
  try {
    drawPicture(posed, canvas)
  } finally {
    release()
  }
  return canvas
}

function encodePng(canvas: HTMLCanvasElement): Promise<Blob> {
  return new Promise((resolve, reject) => {
    canvas.toBlob((blob) => (blob ? resolve(blob) : reject(new Error('Could not encode the pose.'))))
  })
}
