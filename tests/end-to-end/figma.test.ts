/*
 * Posts are copied from the running studio, and what lands on the clipboard is read back as a
 * Figma archive. Pictures and posts are stored before the window opens, since the tests pick them
 * from the list it shows. `copied` does the whole round for one post, from its row to the parsed
 * archive, and closes the editor again so that the next test can reach the list. The three posts
 * differ in what they strain: letters, a lost picture and sheer size.
 */
import assert from 'node:assert/strict'
import { randomBytes } from 'node:crypto'
import { after, test } from 'node:test'
import sharp from 'sharp'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { insertSocialCreation } from '#main/social/social-creations.ts'
import { archiveFaults } from '../../scripts/figma-viewer/faults.ts'
import { readArchive } from '../../scripts/figma-viewer/read-archive.ts'
import { postLayout, socialPost } from '../support/social.ts'
import { pastedHtml } from './support/pasted-html.ts'
import { prepareStudio } from './support/prepared-studio.ts'

const { open, close } = await prepareStudio()
after(close)

/** Nothing in it can be packed smaller. */
async function writeCutout(name: string, side: number): Promise<void> {
  // Raw bytes carry no measures, so sharp has to be told them. The fourth channel is random too,
  // which makes the picture partly transparent.
  const raw = { width: side, height: side, channels: 4 } as const
  await writeGeneratedMediaFile(
    name,
    await sharp(randomBytes(side * side * 4), { raw })
      .png({ compressionLevel: 1 })
      .toBuffer(),
  )
}

const cutouts = Array.from({ length: 4 }, (_, index) => `cutout-${index}.png`)
for (const name of cutouts) await writeCutout(name, 2300)
const writing = { type: 'text', size: 0.08, font: 'display' }
const face = { family: 'Lora', category: 'serif', source: 'google' } as const
const look = {
  colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }],
  displayFont: face,
  bodyFont: face,
} as const
/**
 * `Loaf` puts one photo on two layers next to a shape and two texts. `Heavy` gives each large
 * picture a layer of its own. `Gap` names a file that is never written.
 */
const layouts = {
  Loaf: postLayout({
    pool: ['cutout-0.png'],
    layers: [
      { type: 'image', slot: 0, frame: { x: 0, y: 0, w: 0.5, h: 0.5 } },
      { type: 'image', slot: 0, frame: { x: 0.5, y: 0, w: 0.5, h: 0.5 } },
      { type: 'shape', shape: 'star', fill: 'dominant', frame: { x: 0, y: 0, w: 0.2, h: 0.2 } },
      // As a Mac writes it: an ł is one sign, a ż two.
      { ...writing, text: 'Zażółć gęślą'.normalize('NFD'), frame: { x: 0.1, y: 0.6, w: 0.8 }, rotate: 10 },
      { ...writing, text: 'Fresh 🥐', frame: { x: 0.1, y: 0.9, w: 0.8 } },
    ] as never,
  }),
  Heavy: postLayout({
    pool: cutouts,
    layers: cutouts.map((_, slot) => ({ type: 'image', slot, frame: { x: 0, y: 0, w: 1, h: 1 } })) as never,
  }),
  Gap: postLayout({ pool: ['deleted.png'] }),
}
for (const [name, layout] of Object.entries(layouts)) {
  // The name is also how `copied` finds the row and the dialog.
  insertSocialCreation(socialPost({ name, look: look as never, layouts: { portrait: layout } }))
}
const { page } = await open()
await page.getByRole('link', { name: 'Ad creatives' }).click()
await page.getByRole('button', { name: 'No brand' }).click()

/** The post as another program gets it, by its paste key. */
async function copied(name: string) {
  await page.getByRole('row').filter({ hasText: name }).click()
  const editor = page.getByRole('dialog', { name })
  await editor.getByRole('button', { name: 'Copy to Figma' }).click()
  // It waits, and says so, until everything is there.
  await editor.getByRole('button', { name: 'Copy to Figma', disabled: false }).waitFor()
  // Notices of earlier copies may still be there, so the newest one counts.
  await page.getByText('Copied. Paste it in Figma with Ctrl+V.', { exact: true }).last().waitFor()
  // `isVisible` answers at once without waiting, so it comes after the notice that the copy is
  // done.
  const isPartial = await page.getByText('One text came without glyphs.').first().isVisible()
  const html = await pastedHtml(page)
  await editor.getByRole('button', { name: 'Close' }).last().click()
  await editor.waitFor({ state: 'detached' })
  return { html, isPartial, ...readArchive(Buffer.from(html)) }
}

test('a post reaches Figma as layers, with its letters where they were', async () => {
  const archive = await copied('Loaf')
  assert.deepEqual(await archiveFaults(archive), [])
  assert.match(
    archive.html,
    /^<meta charset="utf-8"><span data-metadata="<!--\(figmeta\)[\w+/]+=*\(\/figmeta\)-->"><\/span>/,
  )
  // The first two nodes are not layers of the post. After its frame come the layers in the order
  // of the layout.
  const [, , frame, first, second, star, text, emoji] = archive.nodes
  assert.equal(frame?.name, 'Loaf Feed post')
  // One photo on two layers travels once.
  assert.equal(first?.fillPaints?.[0]?.image?.dataBlob, second?.fillPaints?.[0]?.image?.dataBlob)
  assert.equal(star?.fillPaints?.[0]?.type, 'IMAGE')
  const glyphs = text?.derivedTextData?.glyphs ?? []
  // The text went in with its accents apart, as 18 characters. Twelve glyphs show that letter and
  // accent were joined again.
  assert.equal(glyphs.length, 'Zażółć gęślą'.length)
  // Neighbours at the same x would mean that letters lie on top of each other.
  assert.ok(
    glyphs.every(({ position }, index) => index === 0 || position.x !== glyphs[index - 1]?.position.x),
  )
  assert.equal(text?.textData?.characters, 'Zażółć gęślą')
  // The text with the emoji comes without glyphs, and this is what the notice about one text tells
  // the user.
  assert.equal(emoji?.derivedTextData, undefined)
  assert.ok(archive.isPartial)
})

test('a copy without a picture that was deleted says so', async () => {
  // The notice goes away by itself.
  const notice = page.getByText('“deleted.png” is no longer in the output folder.').last()
  await Promise.all([notice.waitFor(), copied('Gap')])
})

test('a post with many large cut-outs arrives whole, and the windows stay', async () => {
  const archive = await copied('Heavy')
  // One picture is 2300 × 2300 × 4 bytes, about 21 million. Four of them make some 85 million, and
  // base64 adds a third: about 113 million characters.
  assert.ok(archive.html.length > 100_000_000)
  assert.deepEqual(await archiveFaults(archive), [])
  assert.equal(archive.blobs.length, cutouts.length)
})
