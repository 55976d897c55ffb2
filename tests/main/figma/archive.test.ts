/*
 * Writes Figma archives with figmaArchive and reads them back with parseFigBinary from a separate
 * library, so that a mistake of the writer isn't repeated by the reader. The schema that the
 * archive carries is then held against the numbers in a JSON list. The last test covers
 * figmaReady, which turns, shrinks and encodes pictures.
 */
import assert from 'node:assert/strict'
import { randomBytes } from 'node:crypto'
import { test } from 'node:test'
import { parseFigBinary } from 'openfig-core'
import sharp from 'sharp'
import { figmaArchive } from '#main/figma/archive.ts'
import { figmaReady } from '#main/figma/ready-picture.ts'
import { ENVELOPE, PAGE } from '#shared/figma/envelope.ts'
import type { FigmaNodeChange } from '#shared/figma/message.ts'
import { matrix, position } from '#shared/figma/placement.ts'
import numbering from './design-tool-fields.json' with { type: 'json' }

/**
 * 0.1 has no exact 32-bit form, while 40, 12 and -7.5 have one, and the name has letters outside
 * ASCII: rounding and text encoding both show in the comparison.
 */
const LAYER: FigmaNodeChange = {
  guid: { sessionID: 1, localID: 1 },
  phase: 'CREATED',
  parentIndex: { guid: PAGE, position: position(0) },
  type: 'TEXT',
  name: 'Żółć',
  size: { x: 0.1, y: 40 },
  transform: matrix(12, -7.5),
  fontName: { family: 'Inter', style: 'Bold', postscript: '' },
}

/** An outline, a picture and another outline. */
const blobs = [Uint8Array.of(0), randomBytes(200_000), Uint8Array.of(1, 2, 3)].map((bytes) => ({
  bytes: new Uint8Array(bytes),
}))

/**
 * The blobs are plain Uint8Arrays, because the strict comparison also looks at prototypes and
 * would tell a Buffer from them.
 */
async function readBack(nodeChanges: FigmaNodeChange[]) {
  const bytes = await figmaArchive({ type: 'NODE_CHANGES', sessionID: 0, ackID: 0, nodeChanges, blobs })
  return { bytes, ...parseFigBinary(bytes) }
}

test('another program reads an archive as it was written', async () => {
  const { bytes, header, message, nodeMap } = await readBack([...ENVELOPE, LAYER])
  // Eight letters, then the version as a little-endian 32-bit number: 0x6a is 106.
  assert.equal(bytes.toString('latin1', 0, 12), 'fig-kiwi\x6a\0\0\0')
  assert.equal(header.version, 106)
  const { size, ...rest } = LAYER
  // Numbers are stored as 32-bit floats, so 0.1 comes back as about 0.1000000015.
  assert.deepEqual(nodeMap.get('1:1'), { ...rest, size: { x: Math.fround(size?.x ?? 0), y: 40 } })
  assert.deepEqual(message.blobs, blobs)
})

test('all that is written has the numbers that Figma gives it', async () => {
  // An archive explains itself, so that reading it back would never notice a wrong one.
  const { schema } = (await readBack([])) as { schema: { definitions: Definition[] } }
  const written = new Map(schema.definitions.map((definition) => [definition.name, definition]))
  for (const { name, kind, fields } of numbering.definitions as Numbered[]) {
    const definition = written.get(name)
    assert.equal(definition?.kind, kind, name)
    const known = definition.fields.map(({ name: field, type, isArray, value }) =>
      kind === 'ENUM' ? `${field} ${value}` : `${field} ${type} ${isArray} ${value}`,
    )
    const wanted = fields.map(({ name: field, type, isArray, number }) =>
      kind === 'ENUM' ? `${field} ${number}` : `${field} ${type} ${isArray} ${number}`,
    )
    // A Kiwi struct is written without field numbers, so its fields must agree in order and count.
    // Enums and messages may have more fields than the list, but none of the listed ones may be
    // missing or differ.
    if (kind === 'STRUCT') assert.deepEqual(known, wanted, name)
    else
      assert.deepEqual(
        wanted.filter((field) => !known.includes(field)),
        [],
        name,
      )
  }
})

interface Definition {
  name: string
  kind: string
  fields: { name: string; type: string; isArray: boolean; value: number }[]
}

interface Numbered {
  name: string
  kind: string
  fields: { name: string; type?: string; isArray?: boolean; number: number }[]
}

test('pictures arrive upright, no larger than needed, and transparent where they were', async () => {
  const photo = sharp({ create: { width: 4000, height: 3000, channels: 3, background: 'teal' } })
  const small = { create: { width: 1000, height: 800, channels: 4, background: '#00808080' } } as const
  const cases: [bytes: Buffer, format: string, width: number, height: number][] = [
    [await photo.clone().png().toBuffer(), 'jpeg', 2560, 1920],
    [await photo.clone().jpeg().withMetadata({ orientation: 6 }).toBuffer(), 'jpeg', 1920, 2560],
    [await sharp(small).webp().toBuffer(), 'png', 1000, 800],
  ]
  // The longer side ends at 2560: 4000 × 3000 shrinks by 0.64 to 2560 × 1920. Orientation 6 means
  // a quarter turn, hence 1920 × 2560. The small picture keeps its size, and its alpha channel
  // makes it a PNG.
  for (const [bytes, format, width, height] of cases) {
    const ready = await figmaReady(bytes)
    assert.deepEqual([ready.width, ready.height], [width, height])
    assert.equal((await sharp(ready.data).metadata()).format, format)
  }
  await assert.rejects(figmaReady(Buffer.from('no picture')))
})
