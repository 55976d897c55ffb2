import { nodeFileNames, type PictureNode, wiredPictures } from '#shared/canvas/canvas-graph.ts'
import { type CanvasNode, nodeFiles } from '#shared/canvas/canvas-nodes.ts'
import { failure } from '#shared/failures.ts'
import { failureWords } from '#interface/base/failure-text.ts'
import { mediaPreviewUrl } from '#interface/media/media-urls.ts'
import { bridge } from '../../bridge.ts'
import type { LivingCanvas } from '../living-canvas.ts'

/** From the name of a drawing to that of the picture made of it. */
export type FlattenedFiles = ReadonlyMap<string, string>

const flattenedDrawings = new Map<string, string>()

/** The picture that was made of a drawing since the window opened. */
export function pictureOfDrawing(name: string): string | undefined {
  return flattenedDrawings.get(name)
}

/** A node is flattened once, however many runs need it just then. */
const underway = new WeakMap<CanvasNode, Promise<FlattenedFiles>>()

/**
 * Image models read no SVG: the pictures wired into a node become JPEGs, and stay it. `used` may also name drawings that
 * no line brings, such as one that comes along a chain.
 */
export async function flattenSvgInputs(
  canvas: LivingCanvas,
  id: string,
  used: readonly string[] = [],
): Promise<FlattenedFiles> {
  const wired = await Promise.all(wiredPictures(canvas, id).map((picture) => flattenPicture(canvas, picture)))
  const flattened = new Map(wired.flatMap((files) => [...files]))
  for (const name of used) {
    if (isSvg(name) && !flattened.has(name)) flattened.set(name, await flatten(name))
  }
  return flattened
}

function flattenPicture(canvas: LivingCanvas, picture: PictureNode): Promise<FlattenedFiles> {
  const running = underway.get(picture)
  if (running) return running
  if (!nodeFileNames(picture).some(isSvg)) return Promise.resolve(new Map())
  const flattening = replaceVectors(canvas, picture).finally(() => underway.delete(picture))
  underway.set(picture, flattening)
  return flattening
}

async function replaceVectors(canvas: LivingCanvas, picture: PictureNode): Promise<FlattenedFiles> {
  const files = nodeFileNames(picture)
  const flattened = new Map<string, string>()
  canvas.updateNodeData(picture, { isUploading: true, isFlattening: true, uploadError: null })
  try {
    for (const name of files.filter(isSvg)) flattened.set(name, await flatten(name))
    const { fileName, fileNames } = nodeFiles(files.map((name) => flattened.get(name) ?? name))
    canvas.updateNodeData(picture, picture.type === 'image' ? { fileName, fileNames } : { fileName })
    return flattened
  } catch (error) {
    canvas.updateNodeData(picture, { uploadError: failureWords(error) })
    throw error
  } finally {
    canvas.updateNodeData(picture, { isUploading: false, isFlattening: false })
  }
}

async function flatten(name: string): Promise<string> {
  const response = await fetch(mediaPreviewUrl(name)).catch(() => null)
  if (!response?.ok) throw failure('errors.fileNotLoaded', { name })
  const answer = await bridge.flattenSvg(await response.text())
  if (!answer.ok) throw new Error(answer.error)
  flattenedDrawings.set(name, answer.fileName)
  return answer.fileName
}

function isSvg(name: string): boolean {
  return /\.svg$/i.test(name)
}
