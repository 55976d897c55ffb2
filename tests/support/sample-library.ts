/*
 * Writes a predictable picture library to disk and records it in the database. A small set of
 * distinct JPEGs is drawn first and copied for higher numbers, so a large library costs little
 * drawing. The files come before the records, and the index ties a file's name, motif, age, tags
 * and favourite mark together.
 */
import { copyFileSync, mkdirSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import sharp from 'sharp'
import { inTransaction } from '#main/core/database/database.ts'
import { setFavorite } from '#main/media/favorites.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { writeMediaTags } from '#main/media/media-tags.ts'
import { MEDIA_COLORS, MEDIA_MEDIUMS, MEDIA_SUBJECTS } from '#shared/media/media-tags.ts'
import { insertRow } from './generated-images.ts'

/**
 * `gen` stands here three times, so three of eight names begin with `gen-` and get a row of their
 * own in `recordPicture`.
 */
const KINDS = ['gen', 'gen', 'gen', 'ref', 'cutout', 'pose', 'upscale', 'brand-mood'] as const
const THINGS = [
  'ceramic vase',
  'harbour at dawn',
  'linen chair',
  'fox in the snow',
  'coffee cup',
  'paper boat',
]
const HUES = [12, 38, 95, 160, 205, 262, 320]
const MINUTE_MS = 60_000

/**
 * Fills the media folder of the open data folder with pictures that can be told apart. The newest is number 0; one
 * in ten is a favourite, one in five not tagged yet.
 */
export async function fillSampleLibrary(count: number): Promise<string[]> {
  const folder = getMediaDirectory()
  mkdirSync(folder, { recursive: true })
  // Seven hues times six shapes make 42 pictures, with the shape changing fastest: picture 8 has
  // the second hue and the third shape.
  const pictures = await Promise.all(HUES.flatMap((hue) => THINGS.map((_, shape) => drawPicture(hue, shape))))
  const names = Array.from({ length: count }, (_, index) => `${KINDS[index % KINDS.length]}-${index}.jpg`)
  const now = Date.now()
  for (const [index, name] of names.entries()) {
    const path = join(folder, name)
    // The first 42 names have no twin, as a negative index finds nothing. Number 50 copies file 8,
    // which the loop has already written.
    const twin = names[index - pictures.length]
    if (twin) copyFileSync(join(folder, twin), path)
    else writeFileSync(path, pictures[index] ?? '')
    // Each file is a minute older than the one before it. The time is set after the write, which
    // would otherwise leave the current time on it.
    const modifiedAt = new Date(now - index * MINUTE_MS)
    utimesSync(path, modifiedAt, modifiedAt)
  }
  // One transaction for all records spares a commit for each of them.
  inTransaction(() => names.forEach(recordPicture))
  return names
}

function recordPicture(name: string, index: number): void {
  // Since 42 is a multiple of six, `index % 6` is also the shape that was drawn, for copies as
  // well. A thing in the prompt therefore goes with one shape.
  const thing = THINGS[index % THINGS.length] ?? ''
  if (name.startsWith('gen-')) {
    insertRow(name, {
      status: 'completed',
      file_name: name,
      prompt: `A ${thing}, soft light, number ${index}`,
    })
  }
  // Numbers 3, 13, 23 and so on. None of them is skipped by the next line, so favourites have tags
  // too.
  if (index % 10 === 3) setFavorite(name, true)
  if (index % 5 === 4) return
  // The slice varies the number of colours: three for index 0, two for index 1, one for index 2.
  writeMediaTags(name, {
    colors: [0, 5, 9]
      .slice(index % 3)
      .map((step) => MEDIA_COLORS[(index + step) % MEDIA_COLORS.length] ?? 'red'),
    subjects: [MEDIA_SUBJECTS[index % MEDIA_SUBJECTS.length] ?? 'object'],
    medium: MEDIA_MEDIUMS[index % MEDIA_MEDIUMS.length] ?? 'photo',
  })
}

function drawPicture(hue: number, shape: number): Promise<Buffer> {
  // Shapes 0 and 3 are square, 1 and 4 wide, 2 and 5 tall.
  const [width, height] = [
    [480, 480],
    [640, 360],
    [360, 640],
  ][shape % 3] as [number, number]
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 100 100" preserveAspectRatio="xMidYMid slice">
    <linearGradient id="g" x2="0.4" y2="1"><stop stop-color="hsl(${hue} 60% 82%)"/><stop offset="1" stop-color="hsl(${hue + 30} 55% 45%)"/></linearGradient>
    <rect x="-100" y="-100" width="300" height="300" fill="url(#g)"/>
    <circle cx="${30 + shape * 8}" cy="42" r="${10 + shape * 3}" fill="hsl(${hue + 180} 70% 62%)"/>
    <path d="M-100 ${62 + shape * 3} Q 50 ${40 + shape * 6} 200 ${70 - shape * 2} V 200 H -100 Z" fill="hsl(${hue + 20} 45% 28%)"/></svg>`
  return sharp(Buffer.from(svg)).jpeg({ quality: 70 }).toBuffer()
}
