import type { PoseCapture } from '#shared/poser/pose-prompt.ts'
import type { ReposerData } from '#shared/poser/reposer-data.ts'
import { savedFileExists, savePoseUpload } from '#interface/media/saved-files.ts'
import { type SeenData, withCamera } from '../pose-camera.ts'
import { drawPicture, holdPoseRenderer } from './pose-renderer.ts'
import { createPosedScene, type PosedScene } from './posed-scene.ts'

const POSE_CAPTURE_SIZE = 896
const POSE_THUMB_SIZE = 128
const POSE_THUMB_QUALITY = 0.6

type PictureAnswer = Pick<PoseCapture, 'fileName' | 'failure'>

interface StoredPicture {
  /** The pose, view and light that it shows. */
  shows: string
  answer: Promise<PictureAnswer>
}

/** The latest picture of each slot: nothing is drawn and written twice. */
const stored = new Map<string, StoredPicture>()

/**
 * The picture and the words that tell a model of a pose. They are made from the data alone, whether anybody looks at
 * the figure or not. A slot keeps one picture in the media folder. Where none can be made, the words still count.
 */
export async function capturePose(slot: string, data: ReposerData): Promise<PoseCapture> {
  const seen = withCamera(data)
  const posed = createPosedScene(seen)
  try {
    const description = posed.figure.describe(posed.camera)
    return { mode: data.mode, description, ...(await storedPicture(slot, seen, posed)) }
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

async function storedPicture(slot: string, data: SeenData, posed: PosedScene): Promise<PictureAnswer> {
  const shows = JSON.stringify({ ...data, collapsed: null, thumb: null })
  const latest = stored.get(slot)
  if (latest?.shows === shows) {
    const before = await latest.answer
    if (before.fileName && (await savedFileExists(before.fileName))) return before
  }
  const answer = savePicture(slot, posed, stored.get(slot)?.answer)
  stored.set(slot, { shows, answer })
  return answer
}

async function savePicture(
  slot: string,
  posed: PosedScene,
  before?: Promise<PictureAnswer>,
): Promise<PictureAnswer> {
  // Of two pictures for one file, the later one must stay.
  await before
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
