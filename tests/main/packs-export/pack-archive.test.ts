/*
 * Packs and reads zip archives in memory and checks what comes through and what is refused. Sound
 * archives are built with the zip library; the bad ones are made from them by changing names,
 * declared sizes or content afterwards. Two of the patterns keep apart archives that break a limit
 * and those that cannot be read.
 */
import assert from 'node:assert/strict'
import { randomBytes } from 'node:crypto'
import { test } from 'node:test'
import { type Zippable, zipSync } from 'fflate'
import { readPackArchive, zipPack } from '#main/packs-export/pack-archive.ts'

/**
 * Random bytes hardly compress, so an archive of them keeps a predictable size, on which the cut
 * and the damaged byte below rely.
 */
const picture = randomBytes(5000)
const LIMITS = /^Error: The pack contains duplicate entries or exceeds the unpacking limits\.$/
const UNREADABLE = /^Error: That file is not a readable zip archive\.$/

function archive(entries: Zippable): Buffer {
  return Buffer.from(zipSync(entries))
}

/** Writes into the central directory's record of an entry, which is what a reader believes. */
function withRecord(zip: Buffer, name: string, change: (record: Buffer) => void): Buffer {
  // The central directory follows the file data, so the last occurrence of the name is the one in
  // its record. The 46 bytes before it are the fixed part of that record, and subarray shares
  // memory, so the change lands in the archive itself.
  const nameAt = zip.lastIndexOf(name)
  change(zip.subarray(nameAt - 46, nameAt))
  return zip
}

/**
 * Offset 24 of a central directory record holds the unpacked size as a 32-bit little-endian
 * number.
 */
const declaring = (bytes: number) => (record: Buffer) => void record.writeUInt32LE(bytes, 24)

test('what was packed comes out, and nothing that does not belong to a pack', async () => {
  const packed = Buffer.from(zipPack({ format: 'a pack' }, new Map([['media/a.png', picture]])))
  assert.ok(packed.includes(picture), 'images are stored as they are')
  const entries = await readPackArchive(packed)
  assert.deepEqual([...entries.keys()], ['media/a.png', 'manifest.json'])
  assert.deepEqual(entries.get('media/a.png'), picture)
  assert.equal(entries.get('manifest.json')?.toString(), '{\n  "format": "a pack"\n}')

  const foreign = archive({
    'readme.txt': picture,
    'media/': new Uint8Array(),
    'media/sub/a.png': picture,
    '../up.png': picture,
    'media/..\\up.png': picture,
    'media/b.png': picture,
  })
  // Foreign entries do not make the archive fail. Folders, deeper paths and names that lead
  // upwards, with either kind of slash, are left out.
  assert.deepEqual([...(await readPackArchive(foreign)).keys()], ['media/b.png'])
})

test('an archive that wants to be more than a pack is refused before it is unpacked', async () => {
  const two = () => archive({ 'media/a.png': [picture, { level: 0 }], 'media/b.png': picture })
  const manyFiles = (count: number) =>
    archive(
      Object.fromEntries(
        Array.from({ length: count }, (_, index) => [`media/${index}.png`, picture.subarray(0, 9)]),
      ),
    )
  // In latin1 every byte is one character, and both names are equally long, so the names change
  // and all offsets stay right.
  const duplicate = Buffer.from(two().toString('latin1').replaceAll('b.png', 'a.png'), 'latin1')
  const refused: [why: string, zip: Buffer, error: RegExp][] = [
    ['two entries of one name', duplicate, LIMITS],
    ['too large an image', withRecord(two(), 'media/b.png', declaring(25_000_001)), LIMITS],
    [
      'too large a manifest',
      withRecord(archive({ 'manifest.json': picture }), 'manifest.json', declaring(16_000_001)),
      LIMITS,
    ],
    ['a stored entry of another size', withRecord(two(), 'media/a.png', declaring(4999)), LIMITS],
    ['too many files', manyFiles(2001), LIMITS],
    ['too large a file', Buffer.alloc(500_000_001), /^Error: The pack is too large\.$/],
    ['no archive', picture, UNREADABLE],
    ['a broken off archive', two().subarray(0, 6000), UNREADABLE],
  ]
  for (const [why, zip, error] of refused) await assert.rejects(readPackArchive(zip), error, why)
  // Exactly 2000 files are still allowed, which fixes the limit from both sides.
  assert.equal((await readPackArchive(manyFiles(2000))).size, 2000)
})

test('an entry never yields more than it declares, nor other bytes than were packed', async () => {
  // The zeros shrink to a small archive and stay below the image limit, so the refusal has to come
  // from comparing the real output with the declared size.
  const bomb = () => archive({ 'media/a.png': new Uint8Array(24_000_000) })
  const damaged = archive({ 'media/a.png': [picture, { level: 0 }] })
  // The picture is stored right behind a short header, so byte 2000 lies within it. One flipped
  // bit leaves all sizes intact and is noticed by the checksum alone.
  damaged.writeUInt8(damaged.readUInt8(2000) ^ 1, 2000)
  const unreadable = [
    withRecord(bomb(), 'media/a.png', declaring(100)),
    withRecord(bomb(), 'media/a.png', declaring(0)),
    withRecord(bomb(), 'media/a.png', declaring(24_000_001)),
  ]
  for (const zip of unreadable) await assert.rejects(readPackArchive(zip), UNREADABLE)
  await assert.rejects(readPackArchive(damaged), /^Error: a\.png is corrupted \(checksum mismatch\)\.$/)
})
