/*
 * Exports whole pages through the bridge, as the app does, and inspects the .fig file that lands
 * on disk. The helpers frame, picture and text build the page, and save puts them under one root,
 * exports it, and returns the answer, the zip entries and the node changes. The save dialog is
 * replaced by one that notes each question in asked and replies with answer, so a test steers the
 * export by setting answer first. Nodes are looked up by their place in the list, which follows
 * the order of the page.
 */
import assert from 'node:assert/strict'
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { after, test } from 'node:test'
import { unzipSync } from 'fflate'
import sharp from 'sharp'
import type { SaveFileDialog } from '#desktop/dialog-provider.ts'
import { setDialogProvider } from '#desktop/dialogs.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import type { FigmaDomFrame, FigmaDomImage, FigmaDomNode, FigmaDomText } from '#shared/figma/dom-tree.ts'
import type { FigmaNodeChange } from '#shared/figma/message.ts'
import { startFontService } from '#stand-ins/fonts.ts'
import { archiveFaults } from '../../../scripts/figma-viewer/faults.ts'
import { readArchive } from '../../../scripts/figma-viewer/read-archive.ts'
import { openBrandStudio } from '../../support/brand-studio.ts'
import { openBridge } from '../../support/bridge.ts'

const { userData } = await openBrandStudio()
const { bridge } = openBridge()
/**
 * The service's settings must be in the environment before the first export asks for a typeface.
 */
const fonts = await startFontService()
Object.assign(process.env, fonts.environment)
after(() => fonts.close())

/**
 * Both are shared by all tests here: asked grows with each save dialog, and answer is the path it
 * returns, where null stands for a dialog that was closed.
 */
const asked: SaveFileDialog[] = []
let answer: string | null = null
setDialogProvider({
  message: async () => null,
  open: async () => [],
  folder: async () => null,
  save: async (dialog) => {
    asked.push(dialog)
    return answer
  },
})

const box = { x: 0, y: 0, w: 300, h: 40 }
const GREEN = { r: 0, g: 0.5, b: 0, a: 1 }
const RED = { r: 1, g: 0, b: 0, a: 0.5 }

const frame = (changes: Partial<FigmaDomFrame> = {}): FigmaDomFrame => ({
  kind: 'frame',
  name: 'Frame',
  box,
  opacity: 1,
  clip: false,
  children: [],
  ...changes,
})
const picture = (file: string, w: number, fit: FigmaDomImage['fit'] = 'cover'): FigmaDomImage => ({
  kind: 'image',
  name: 'Image',
  box: { ...box, w },
  opacity: 1,
  source: { file },
  fit,
})
const text = (letters: string, changes: Partial<FigmaDomText> = {}): FigmaDomText => ({
  kind: 'text',
  name: letters,
  box,
  opacity: 1,
  text: letters,
  font: {
    family: 'Inter',
    weight: 700,
    italic: false,
    size: 20,
    lineHeight: 30,
    letterSpacing: 0,
    color: RED,
  },
  xs: Array.from(letters, (_, at) => at * 12),
  line: Array.from(letters, () => 0),
  ...changes,
})

/**
 * Sets answer itself, so a test that uses it needn't care what an earlier one left there. Each
 * export replaces the same brand.fig, and archiveFaults must find nothing in it before a test
 * looks at the nodes.
 */
async function save(children: FigmaDomNode[], name = 'Salt Design system') {
  answer = join(userData, 'brand.fig')
  const saved = await bridge.figmaExportDom(
    { root: frame({ box: { x: 0, y: 0, w: 1920, h: 6000 }, fill: GREEN, children }) },
    name,
  )
  assert.ok(saved.ok, JSON.stringify(saved))
  const bytes = readFileSync(answer)
  const archive = readArchive(bytes)
  assert.deepEqual(await archiveFaults(archive), [])
  return { saved, entries: unzipSync(bytes), nodes: archive.nodes as FigmaNodeChange[] }
}

// Two frames share the name dominant/500 but not the fill. The first one met gives the variable
// its value, GREEN, and the second is bound to it all the same, in spite of its RED. The frame
// named "empty" has no fill, so it gets neither a variable nor a binding.
test('colours and text styles become those of the file, and the page uses them', async () => {
  const { saved, entries, nodes } = await save([
    frame({ colorVar: 'dominant/500', fill: GREEN }),
    frame({ colorVar: 'dominant/500', fill: RED }),
    frame({ colorVar: 'empty' }),
    text('Heading', { textStyle: 'display' }),
    text('Emoji 🎉', { textStyle: 'display' }),
  ])
  // The text with the emoji is the one left without outlines.
  assert.equal(saved.textsWithoutGlyphs, 1)
  const [, , hidden, set, variable, style, sheet, first, second, plain, heading, emoji] = nodes
  assert.deepEqual([hidden?.internalOnly, set?.name, style?.name], [true, 'Brand colors', 'display'])
  const [value] = variable?.variableDataValues?.entries ?? []
  assert.deepEqual(value?.variableData.value, { colorValue: GREEN })
  // The slash of the name becomes a hyphen in the CSS variable.
  assert.equal(variable?.codeSyntax?.entries[0]?.value, 'var(--color-dominant-500)')
  const bound = [sheet, first, second, plain].map((node) => node?.fillPaints?.[0]?.colorVar?.value)
  const alias = { alias: { guid: variable?.guid } }
  assert.deepEqual(bound, [undefined, alias, alias, undefined])
  assert.deepEqual(heading?.styleIdForText, { guid: style?.guid })
  // The style has two glyphs of its own, "Heading" one for each of its 7 letters, and the emoji
  // text has no derived data at all.
  const letters = [style, heading, emoji].map((node) => node?.derivedTextData?.glyphs.length)
  assert.deepEqual(letters, [2, 7, undefined])

  assert.deepEqual(Object.keys(entries), ['canvas.fig', 'thumbnail.png', 'meta.json'])
  const about = JSON.parse(Buffer.from(entries['meta.json'] ?? []).toString())
  assert.equal(about.file_name, 'Salt Design system')
  // The page is 6000 high, but the preview covers its top 1080: 1920 × 1080 brought to a width of
  // 400 gives a height of 225.
  assert.equal(about.client_meta.render_coordinates.height, 1080)
  const { data, info } = await sharp(entries['thumbnail.png']).raw().toBuffer({ resolveWithObject: true })
  assert.deepEqual([info.width, info.height], [400, 225])
  // The last pixel without its alpha, if it has one. A green of 0.5 comes to 127.5 of 255, rounded
  // to 128.
  assert.deepEqual([...data.subarray(-info.channels).subarray(0, 3)], [0, 128, 0])
})

// The widest place of photo.jpg is 900, and twice that is 1800, which both of its places report. A
// tiled picture keeps its own 3000 pixels, as its size decides how often it repeats. A picture
// whose file is gone leaves its node without a paint.
test('a picture is carried once, as large as its largest place needs', async () => {
  const size = { width: 3000, height: 1500, channels: 3 } as const
  await writeGeneratedMediaFile(
    'photo.jpg',
    await sharp({ create: { ...size, background: 'teal' } })
      .jpeg()
      .toBuffer(),
  )
  await writeGeneratedMediaFile(
    'tile.png',
    await sharp({ create: { ...size, background: 'red' } })
      .png()
      .toBuffer(),
  )
  const { nodes, entries } = await save([
    picture('photo.jpg', 300),
    picture('photo.jpg', 900, 'contain'),
    picture('tile.png', 300, 'tile'),
    picture('deleted.jpg', 300),
  ])
  const paints = nodes.slice(4).map(({ fillPaints }) => fillPaints?.[0])
  assert.deepEqual(
    paints.map((paint) => [paint?.imageScaleMode, paint?.originalImageWidth]),
    [
      ['FILL', 1800],
      ['FIT', 1800],
      ['TILE', 3000],
      [undefined, undefined],
    ],
  )
  // Four places, but two files: the photo is stored once for both of its places, and the tile
  // once.
  assert.equal(Object.keys(entries).filter((name) => name.startsWith('images/')).length, 2)
})

test('hundreds of texts ask for their typeface once, and share the outlines of its letters', async () => {
  const { font } = text('')
  const texts = Array.from({ length: 300 }, (_, at) =>
    text(`No ${at}`, { font: { ...font, family: 'Poppins' }, textStyle: 'body' }),
  )
  const { saved, nodes } = await save(texts)
  assert.equal(saved.textsWithoutGlyphs, 0)
  // No other test here uses Poppins, so the count belongs to this export alone.
  const requests = fonts
    .requestsTo('GET /css2')
    .filter(({ query }) => query.get('family')?.startsWith('Poppins'))
  assert.equal(requests.length, 1)
  // Each text starts with "N", so all 300 must point to the same blob. That they have outlines is
  // settled by the zero above.
  const outlines = nodes.slice(-300).map(({ derivedTextData }) => derivedTextData?.glyphs[0]?.commandsBlob)
  assert.equal(new Set(outlines).size, 1)
})

// In the first text the line changes at a newline, so the box may grow with its letters. In the
// second it changes after a space, which means that the width broke it, and the width has to stay.
test('a text keeps its width only where the page broke it', async () => {
  const { nodes } = await save([
    text('one\ntwo', { xs: [0, 9, 18, null, 0, 9, 18], line: [0, 0, 0, 0, 1, 1, 1] }),
    text('one two', { line: [0, 0, 0, 0, 1, 1, 1] }),
  ])
  const resizing = nodes.slice(-2).map(({ textAutoResize }) => textAutoResize)
  assert.deepEqual(resizing, ['WIDTH_AND_HEIGHT', 'HEIGHT'])
})

test('whoever closes the dialog is left alone, and a failure leaves the old file as it was', async () => {
  const page = { root: frame() }
  answer = null
  const closed = await bridge.figmaExportDom(page, 'Sea / Salt: 2027?')
  assert.deepEqual(closed, { ok: false, error: 'Canceled.', canceled: true })
  assert.equal(basename(asked.at(-1)?.suggestedPath ?? ''), 'Sea Salt 2027.fig')

  // A folder stands where the file should go, so writing fails even though the dialog gave a path.
  // The file inside must survive, and the answer must not pass for a cancel.
  answer = join(userData, 'taken.fig')
  mkdirSync(answer)
  writeFileSync(join(answer, 'old'), 'old')
  const failed = await bridge.figmaExportDom(page, '')
  assert.ok(!failed.ok && !failed.canceled)
  assert.equal(basename(asked.at(-1)?.suggestedPath ?? ''), 'Design system.fig')
  assert.equal(readFileSync(join(answer, 'old'), 'utf8'), 'old')

  // The root has to be a frame; the cast gets a text past the type checker, so that the check at
  // run time is what refuses it.
  const refused = await bridge.figmaExportDom({ root: text('Hi') } as never, 'Salt')
  assert.deepEqual(refused, { ok: false, error: 'Invalid export request.' })
})
