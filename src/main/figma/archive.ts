import { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import { createDeflateRaw } from 'node:zlib'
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
  return archive([chunk, await compress(encode(message, compiled))])
}

export function archive(chunks: readonly Uint8Array[]): Buffer {
  const head = Buffer.alloc(PRELUDE.length + 4)
  head.write(PRELUDE, 'latin1')
  head.writeUInt32LE(FIGMA_ARCHIVE_VERSION, PRELUDE.length)
  return Buffer.concat([head, ...chunks.flatMap((chunk) => [lengthOf(chunk), chunk])])
}

/** The number of `blobs` in a message. */
const BLOBS_FIELD = 6

/**
 * Piece by piece: the encoder would copy all pictures several times, and nothing else could happen meanwhile. A zero
 * ends what it has encoded, so that each field can also be added by hand.
 */
function encode({ blobs, ...message }: FigmaMessage, compiled: Schema['compiled']): Uint8Array[] {
  const pictures = blobs.flatMap(({ bytes }) => [Uint8Array.from(varint(bytes.length)), bytes])
  const count = Uint8Array.from([...varint(BLOBS_FIELD), ...varint(blobs.length)])
  return [compiled.encodeMessage(message).slice(0, -1), count, ...pictures, Uint8Array.of(0)]
}

/** Seven bits a byte, the lowest first; the eighth says that more follow. */
function varint(value: number): number[] {
  return value < 128 ? [value] : [(value % 128) + 128, ...varint(Math.floor(value / 128))]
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
  return { chunk: await compress([encodeBinarySchema(figmaSchema)]), compiled: compileSchema(figmaSchema) }
}

/** Figma also takes Zstandard, which its own files use: should it stop taking this, change it here. */
async function compress(pieces: readonly Uint8Array[]): Promise<Buffer> {
  return buffer(Readable.from(pieces).pipe(createDeflateRaw()))
}

function lengthOf(chunk: Uint8Array): Buffer {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32LE(chunk.length)
  return bytes
}
