/*
 * Checks an archive and describes each fault found in a line of text; an empty list means that
 * none of the checks failed. Layers are checked one by one against an index of all guids, then the
 * pictures that their paints name are decoded and compared with what the paints say. The lookup of
 * a picture's bytes also serves the drawing code, so both judge the same bytes.
 */
import { createHash } from 'node:crypto'
import sharp from 'sharp'
import { nodeKey, type ReadArchive, type ReadNode, type ReadPaint } from './read-archive.ts'

/**
 * In pixels; a side of exactly this length still passes.
 */
const LARGEST_SIDE = 4096

/** What Figma would refuse without giving a reason, or leave empty. */
export async function archiveFaults(archive: ReadArchive): Promise<string[]> {
  // Grouped rather than mapped one to one, so that guids used twice show up as groups of two.
  const known = Map.groupBy(archive.nodes, ({ guid }) => nodeKey(guid))
  const faults = archive.nodes.flatMap((node) =>
    nodeFaults(node, archive, known).map(
      (fault) => `${nodeKey(node.guid)} ${node.type} "${node.name}" ${fault}`,
    ),
  )
  const paints = archive.nodes.flatMap((node) => [...(node.fillPaints ?? []), ...(node.strokePaints ?? [])])
  const pictures = paints.filter(({ type }) => type === 'IMAGE')
  const ofPictures = await Promise.all(pictures.map((paint) => pictureFaults(paint, archive)))
  // Several paints may name the same picture and then yield the same words, which are kept once.
  return [...new Set([...faults, ...ofPictures.flat()])]
}

function nodeFaults(node: ReadNode, archive: ReadArchive, known: Map<string, ReadNode[]>): string[] {
  const faults: string[] = []
  if (known.get(nodeKey(node.guid))?.length !== 1) faults.push('shares its guid')
  if (node.parentIndex) {
    const { guid, position } = node.parentIndex
    const siblings = archive.children.get(nodeKey(guid)) ?? []
    if (!known.has(nodeKey(guid))) faults.push('has no parent')
    // One or more printable ASCII characters, without spaces.
    if (!/^[!-~]+$/.test(position)) faults.push('has a position that is refused')
    // Each layer of a pair that shares a position reports it.
    if (siblings.some((each) => each !== node && each.parentIndex?.position === position)) {
      faults.push('shares its position')
    }
  } else if (node.type !== 'DOCUMENT') faults.push('has no parent')
  for (const number of blobNumbers(node)) {
    if (!archive.blobs[number]) faults.push(`names blob ${number}, which isn't there`)
  }
  const strange = strangeNumber(node)
  if (strange) faults.push(`has no number in ${strange}`)
  return faults
}

function blobNumbers(node: ReadNode): number[] {
  const paths = [
    ...(node.fillGeometry ?? []),
    ...(node.strokeGeometry ?? []),
    ...(node.derivedTextData?.glyphs ?? []),
  ]
  // Pictures without a blob drop out here, while blob number 0 stays.
  const pictures = (node.fillPaints ?? []).flatMap(({ image }) => image?.dataBlob ?? [])
  return [
    ...paths.map(({ commandsBlob }) => commandsBlob),
    ...pictures,
    ...(node.vectorData ? [node.vectorData.vectorNetworkBlob] : []),
  ]
}

/** The way to the first value that is no number, as in "size.x". */
function strangeNumber(value: unknown): string | null {
  // An empty string means that this very value is at fault, null that nothing is. Callers inside
  // the recursion must therefore compare with null.
  if (typeof value === 'number') return Number.isFinite(value) ? null : ''
  // Bytes can't hold anything but finite numbers, so walking through them would be wasted work.
  if (typeof value !== 'object' || value === null || value instanceof Uint8Array) return null
  for (const [key, inner] of Object.entries(value)) {
    const place = strangeNumber(inner)
    // The path grows on the way back: NaN in size.x returns an empty string, then "x", then
    // "size.x".
    if (place !== null) return place ? `${key}.${place}` : key
  }
  return null
}

async function pictureFaults(paint: ReadPaint, archive: ReadArchive): Promise<string[]> {
  const bytes = pictureOf(paint, archive)
  const hash = hexOf(paint.image?.hash)
  // The checks below need the bytes, so a missing picture ends here.
  if (!bytes) return [`picture ${hash} isn't there`]
  const faults: string[] = []
  // The name of a picture has to be the SHA-1 of its bytes.
  if (createHash('sha1').update(bytes).digest('hex') !== hash) faults.push(`picture ${hash} has another hash`)
  if (paint.imageThumbnail && hexOf(paint.imageThumbnail.hash) !== hash)
    faults.push(`picture ${hash} has another thumbnail`)
  const { width, height, format } = await sharp(bytes).metadata()
  if (!['png', 'jpeg', 'gif'].includes(format)) faults.push(`picture ${hash} is a ${format}`)
  if (Math.max(width, height) > LARGEST_SIDE) faults.push(`picture ${hash} is ${width} × ${height}`)
  // drawPicture relies on these two sizes when it stretches or tiles.
  if (width !== paint.originalImageWidth || height !== paint.originalImageHeight) {
    faults.push(`picture ${hash} is ${width} × ${height}, not what its paint says`)
  }
  return faults
}

export function pictureOf({ image }: ReadPaint, archive: ReadArchive): Uint8Array | undefined {
  // The hash goes first, then the blob. Without a blob number, -1 finds nothing and the result is
  // undefined.
  return archive.pictures.get(hexOf(image?.hash)) ?? archive.blobs[image?.dataBlob ?? -1]
}

function hexOf(hash: Uint8Array | undefined): string {
  return Buffer.from(hash ?? []).toString('hex')
}
