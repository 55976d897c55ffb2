import { promisify } from 'node:util'
import { constants, deflateRaw, type ZlibOptions } from 'node:zlib'
import type { FigmaMessage } from '#shared/figma/message.ts'

const PRELUDE = 'fig-kiwi'
/** Figma refuses archives of a version that it doesn't know. */
const FIGMA_ARCHIVE_VERSION = 106

interface Schema {
  /** How the archive explains itself to its reader: all of Figma's own definitions, packed. */
  chunk: Uint8Array
  compiled: { encodeMessage: (message: Omit<FigmaMessage, 'blobs'>) => Uint8Array }
}

let ready: Promise<Schema> | null = null

/** The content of Figma's clipboard, and of the document in a .fig file. */
export async function figmaArchive(message: FigmaMessage): Promise<Buffer> {
  const { chunk, compiled } = await schema()
  return archive([[chunk], await packMessage(message, compiled)])
}

/** Each chunk comes in pieces, and everything is copied only once. */
export function archive(chunks: readonly (readonly Uint8Array[])[]): Buffer {
  const head = Buffer.alloc(PRELUDE.length + 4)
  head.write(PRELUDE, 'latin1')
  head.writeUInt32LE(FIGMA_ARCHIVE_VERSION, PRELUDE.length)
  return Buffer.concat([head, ...chunks.flatMap((pieces) => [lengthOf(pieces), ...pieces])])
}

/** The number of `blobs` in a message. */
const BLOBS_FIELD = 6
/** Outlines are smaller. */
const SMALLEST_PICTURE = 64 * 1024

/**
 * Pictures are packed already, and would keep everything else waiting: they go past the encoder and the packer. A zero
 * ends what the encoder made, so that more fields can stand before it.
 */
async function packMessage(
  { blobs, ...message }: FigmaMessage,
  compiled: Schema['compiled'],
): Promise<Uint8Array[]> {
  let plain = [compiled.encodeMessage(message).subarray(0, -1), varint(BLOBS_FIELD), varint(blobs.length)]
  const packed: Uint8Array[] = []
  for (const { bytes } of blobs) {
    plain.push(varint(bytes.length))
    if (bytes.length < SMALLEST_PICTURE) plain.push(bytes)
    else {
      packed.push(await compress(Buffer.concat(plain), { finishFlush: constants.Z_SYNC_FLUSH }))
      packed.push(...unpackedBlocks(bytes))
      plain = []
    }
  }
  return [...packed, await compress(Buffer.concat([...plain, Uint8Array.of(0)]))]
}

const LONGEST_BLOCK = 0xffff

/** How a packed stream carries bytes as they are: in blocks, each behind its length and the same length reversed. */
function unpackedBlocks(bytes: Uint8Array): Uint8Array[] {
  const blocks: Uint8Array[] = []
  for (let at = 0; at < bytes.length; at += LONGEST_BLOCK) {
    const block = bytes.subarray(at, at + LONGEST_BLOCK)
    const head = Buffer.alloc(5)
    head.writeUInt16LE(block.length, 1)
    head.writeUInt16LE(LONGEST_BLOCK - block.length, 3)
    blocks.push(head, block)
  }
  return blocks
}

/** Seven bits a byte, the lowest first; the eighth says that more follow. */
function varint(value: number): Uint8Array {
  const bytes: number[] = []
  for (let rest = value; rest > 0 || bytes.length === 0; rest = Math.floor(rest / 128)) {
    bytes.push((rest % 128) + (rest < 128 ? 0 : 128))
  }
  return Uint8Array.from(bytes)
}

/** Made by the first export, which has to load it, and kept from then on. */
export function schema(): Promise<Schema> {
  ready ??= prepareSchema().catch((error: unknown) => {
    ready = null
    throw error
  })
  return ready
}

async function prepareSchema(): Promise<Schema> {
  const [{ figmaSchema }, { compileSchema, encodeBinarySchema }] = await Promise.all([
    import('@open-pencil/kiwi/fig'),
    import('@open-pencil/kiwi/schema-runtime'),
  ])
  return { chunk: await compress(encodeBinarySchema(figmaSchema)), compiled: compileSchema(figmaSchema) }
}

/** Figma also takes Zstandard, which its own files use: should it stop taking this, pack each message whole with that. */
const compress: (bytes: Uint8Array, options?: ZlibOptions) => Promise<Buffer> = promisify(deflateRaw)

function lengthOf(pieces: readonly Uint8Array[]): Buffer {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32LE(pieces.reduce((sum, { length }) => sum + length, 0))
  return bytes
}
