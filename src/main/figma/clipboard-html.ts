import { randomInt } from 'node:crypto'
import { ENVELOPE, PAGE } from '#shared/figma/envelope.ts'
import type { FigmaGuid, FigmaNodeChange } from '#shared/figma/message.ts'
import { figmaArchive } from './archive.ts'

const LETTERS = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789'

/** What Figma takes for a copy of its own: layers for a page, of which `frame` is selected. */
export async function figmaClipboardHtml(
  nodes: readonly FigmaNodeChange[],
  blobs: readonly Uint8Array[],
  frame: FigmaGuid,
): Promise<Iterable<string>> {
  const pasteID = randomInt(2 ** 31 - 1)
  const pasteFileKey = fileKey()
  const archive = await figmaArchive({
    type: 'NODE_CHANGES',
    sessionID: 0,
    ackID: 0,
    pasteID,
    pasteFileKey,
    pasteIsPartiallyOutsideEnclosingFrame: false,
    pastePageId: PAGE,
    isCut: false,
    pasteEditorType: 'DESIGN',
    publishedAssetGuids: [],
    clipboardSelectionRegions: [
      {
        parent: PAGE,
        nodes: [frame],
        pasteIsPartiallyOutsideEnclosingFrame: false,
        focusType: 'NONE',
      },
    ],
    pasteAssetType: 'UNKNOWN',
    nodeChanges: [...ENVELOPE, ...nodes],
    blobs: blobs.map((bytes) => ({ bytes })),
  })
  const about = Buffer.from(JSON.stringify({ fileKey: pasteFileKey, pasteID, dataType: 'scene' }))
  return htmlPieces(about, archive)
}

/** No text in Base64 ends within three bytes. */
const PIECE_BYTES = 3 * 128 * 1024

/** In one piece, large photos would keep everything else waiting. */
function* htmlPieces(about: Buffer, archive: Buffer): Generator<string> {
  yield '<meta charset="utf-8">'
  yield `<span data-metadata="<!--(figmeta)${about.toString('base64')}(/figmeta)-->"></span>`
  yield '<span data-buffer="<!--(figma)'
  for (let at = 0; at < archive.length; at += PIECE_BYTES) {
    yield archive.toString('base64', at, at + PIECE_BYTES)
  }
  yield '(/figma)-->"></span>'
}

/** Figma names its files so. */
export function fileKey(): string {
  return Array.from({ length: 22 }, () => LETTERS[randomInt(LETTERS.length)]).join('')
}
