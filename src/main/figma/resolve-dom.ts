import { faceOf, type ResolvedDom } from '#shared/figma/dom-nodes.ts'
import {
  type FigmaDomImage,
  type FigmaDomText,
  type FigmaDomTree,
  type FigmaDomVector,
  figmaDomWalk,
} from '#shared/figma/dom-tree.ts'
import { figmaPathCommands, figmaStrokeOutline, figmaVectorNetwork } from '#shared/figma/vector-geometry.ts'
import { STYLE_SAMPLE } from './file-styles.ts'
import { loadFace } from './font-faces.ts'
import { figmaDerivedText } from './glyph-text.ts'
import { figmaReady, libraryPicture, pictureHash, type ReadyPicture } from './ready-picture.ts'

/** Figma takes no larger picture. */
const LARGEST_EDGE = 4096
const SMALLEST_EDGE = 512
/** Pixels of a picture for each of the page's, so that it can be enlarged a little. */
const SHARPNESS = 2

export interface DomResolution {
  resolved: ResolvedDom
  blobs: Uint8Array[]
  /** The pictures, by the SHA-1 of their bytes in hexadecimal digits. */
  files: Map<string, Uint8Array>
  /** Their letters couldn't be had: Figma sets these texts itself. */
  textsWithoutGlyphs: number
}

type AddBlob = (bytes: Uint8Array) => number

/** All of a page that has to be read, fetched or computed before it can be described to Figma. */
export async function resolveDom({ root }: FigmaDomTree): Promise<DomResolution> {
  const images: [path: string, node: FigmaDomImage][] = []
  const vectors: [path: string, node: FigmaDomVector][] = []
  const texts: [path: string, node: FigmaDomText][] = []
  figmaDomWalk(root, (node, path) => {
    if (node.kind === 'image') images.push([path, node])
    if (node.kind === 'vector') vectors.push([path, node])
    if (node.kind === 'text') texts.push([path, node])
  })
  const blobs: Uint8Array[] = []
  const numbers = new Map<Uint8Array, number>()
  // The texts share the outlines of their letters.
  const addBlob = (bytes: Uint8Array) => {
    const number = numbers.get(bytes) ?? blobs.push(bytes) - 1
    numbers.set(bytes, number)
    return number
  }
  const drawings = new Map(vectors.map(([path, node]) => [path, outlineVector(node, addBlob)]))
  const [pictures, derived] = await Promise.all([preparePictures(images), outlineTexts(texts, addBlob)])
  return {
    resolved: { images: pictures, vectors: drawings, derived },
    blobs,
    files: new Map(pictures.values().map(({ hash, data }) => [hash.toString('hex'), data])),
    textsWithoutGlyphs: texts.length - derived.size,
  }
}

/** One that is shown several times is prepared once, for the place where it is largest. */
async function preparePictures(
  images: readonly [path: string, node: FigmaDomImage][],
): Promise<Map<string, ReadyPicture>> {
  const places = Map.groupBy(images, ([, { source }]) =>
    'file' in source ? `file:${source.file}` : `bytes:${pictureHash(source.bytes).toString('hex')}`,
  )
  const prepared = await Promise.all(
    Array.from(places.values(), async (shown) => {
      const picture = await preparePicture(shown.map(([, node]) => node))
      return picture ? shown.map(([path]) => [path, picture] as const) : []
    }),
  )
  return new Map(prepared.flat())
}

/** Null when it can't be had: its layer stays empty. */
async function preparePicture(shown: readonly FigmaDomImage[]): Promise<ReadyPicture | null> {
  const edges = shown.map(({ fit, box }) => (fit === 'tile' ? Infinity : Math.max(box.w, box.h)))
  const wanted = Math.ceil(SHARPNESS * Math.max(...edges))
  const longEdge = Math.min(LARGEST_EDGE, Math.max(SMALLEST_EDGE, wanted))
  const source = shown[0]?.source
  if (!source) return null
  return 'file' in source
    ? libraryPicture(source.file, longEdge)
    : figmaReady(source.bytes, longEdge).catch(() => null)
}

function outlineVector(
  { subpaths, fill, evenOdd, stroke }: FigmaDomVector,
  addBlob: AddBlob,
): { network: number; fill?: number; stroke?: number } {
  return {
    network: addBlob(figmaVectorNetwork(subpaths, fill !== undefined, evenOdd)),
    ...(fill && { fill: addBlob(figmaPathCommands(subpaths)) }),
    ...(stroke && { stroke: addBlob(figmaStrokeOutline(subpaths, stroke.width, stroke.cap)) }),
  }
}

async function outlineTexts(
  texts: readonly [path: string, node: FigmaDomText][],
  addBlob: AddBlob,
): Promise<ResolvedDom['derived']> {
  // One request for each face: a page has hundreds of texts.
  for (const sameFace of Map.groupBy(texts, ([, node]) => JSON.stringify(faceOf(node))).values()) {
    const letters = sameFace.map(([, { text }]) => text).join('')
    if (sameFace[0]) void loadFace(faceOf(sameFace[0][1]), STYLE_SAMPLE + letters)
  }
  const outlined = await Promise.all(
    texts.map(async ([path, node]) => {
      const { text, font, xs, line, box } = node
      const laidOut = await figmaDerivedText({
        text,
        face: faceOf(node),
        fontSize: font.size,
        leading: font.lineHeight / font.size,
        layout: { xs, line, w: box.w, h: box.h },
        addBlob,
      })
      return laidOut ? [[path, laidOut] as const] : []
    }),
  )
  return new Map(outlined.flat())
}
