import { promisify } from 'node:util'
import { deflateRaw } from 'node:zlib'
import type { FigmaMessage } from '#shared/figma/message.ts'

const PRELUDE = 'fig-kiwi'
/** Figma refuses archives of a version that it doesn't know. */
const FIGMA_ARCHIVE_VERSION = 106

interface Schema {
  /** How the archive explains itself to its reader: all of Figma's own definitions, packed. */
  chunk: Uint8Array
  compiled: { encodeMessage: (message: FigmaMessage) => Uint8Array }
}

let ready: Promise<Schema> | null = null

/** The content of Figma's clipboard, and of the document in a .fig file. */
export async function figmaArchive(message: FigmaMessage): Promise<Buffer> {
  const { chunk, compiled } = await schema()
  return archive([chunk, await compress(compiled.encodeMessage(message))])
}

export function archive(chunks: readonly Uint8Array[]): Buffer {
  const head = Buffer.alloc(PRELUDE.length + 4)
  head.write(PRELUDE, 'latin1')
  head.writeUInt32LE(FIGMA_ARCHIVE_VERSION, PRELUDE.length)
  return Buffer.concat([head, ...chunks.flatMap((chunk) => [lengthOf(chunk), chunk])])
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

/** Figma also takes Zstandard, which its own files use: should it stop taking this, change it here. */
const compress = promisify<Uint8Array, Buffer>(deflateRaw)

function lengthOf(chunk: Uint8Array): Buffer {
  const bytes = Buffer.alloc(4)
  bytes.writeUInt32LE(chunk.length)
  return bytes
}
