import assert from 'node:assert/strict'
import { test } from 'node:test'
import sharp from 'sharp'
import { applyCharacterContext } from '#shared/characters/character-rules.ts'
import { castOf, withoutCast } from '#stand-ins/cast.ts'
import { drawMark, replyAsLogoDesigner } from '#stand-ins/marks.ts'
import { seeded } from '#stand-ins/seeded.ts'
import { thingsIn } from '#stand-ins/things.ts'

// "But" is Polish for a shoe and "most" for a bridge, and "kawałkach" (pieces) begins like "kawa"
// (coffee). None of them may put a thing into the picture.
test('ordinary words of one language name nothing in the other', () => {
  for (const text of [
    'Soft natural light by a modern window, but most of the surface is false and fine',
    'Later the author of the model targets a warm time',
    'Światło poranka na różnych kawałkach, lekki wiatr',
  ]) {
    assert.deepEqual(thingsIn(text), [])
  }
  // "Rower" is a bicycle in Polish, and "drzewem" an inflected form of "drzewo", a tree. The
  // things come in the order of the text.
  const named = thingsIn('Czerwony rower pod drzewem, a yellow sofa')
  assert.deepEqual(
    named.map(({ name }) => name),
    ['bicycle', 'tree', 'couch'],
  )
})

test('a character and a style are told from the pictures that a prompt brings along', async () => {
  const person = '<rect x="20" y="10" width="20" height="70" fill="#2c3e5c"/>'
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="180" height="90"><rect width="180" height="90" fill="#dcdcda"/>${person}</svg>`
  const sheet = await sharp(Buffer.from(drawing)).png().toBuffer()
  const body = `data:image/png;base64,${sheet.toString('base64')}`
  const style =
    'STYLE REFERENCE: the last attached image is a style sheet.\nSTYLE: Ink #101010 on paper #F0F0F0.'
  const mara = { id: 'mara', name: 'Mara', summary: 'a scar', faceFileName: 'face', bodyFileName: 'body' }
  const { fullPrompt } = applyCharacterContext({ fullPrompt: `Mara feeds the dog\n\n${style}` }, mara)
  assert.equal(withoutCast(fullPrompt), 'Mara feeds the dog')
  // Face and body of the character come first, the style sheet last, and what is left between them
  // is the dog. The body alone is a real picture, and the figure is cut from it.
  const cast = await castOf(fullPrompt, ['face', body, 'dog', 'style'])
  assert.deepEqual([cast.others, cast.colors], [['dog'], ['#101010', '#F0F0F0']])
  const { width, height } = await sharp(Buffer.from(cast.figure?.split(',')[1] ?? '', 'base64')).metadata()
  // The figure is cut down to the person, 20 × 70 on a sheet of 180 × 90, with some room for the
  // edges.
  assert.ok(Math.abs(width / height - 20 / 70) < 0.05)
  assert.partialDeepStrictEqual(await castOf('A dog', ['dog']), { figure: null, others: ['dog'] })
})

test('a mark of the demo changes as asked, and says what it can’t do', async () => {
  const brand = 'Brand: Rye & Ember · Bakery.'
  const [first] = JSON.parse(replyAsLogoDesigner(brand, 'exactly 1 genuinely distinct routes')).concepts
  // The idea is quoted back as the mark to start from. Its last character is cut off because the
  // sentence around it brings its own full stop.
  const change = (wish: string) =>
    JSON.parse(
      replyAsLogoDesigner(
        `${brand}\ndrawn from: ${first.logoIdea.slice(0, -1)}. Preserve unmentioned\nUSER REQUEST FOR THE LOGO: their own words: "${wish}"`,
        '',
      ),
    )
  assert.match(change('thinner lines').logoIdea, /The bread .* in a thick line/)
  assert.match(change('a cake instead').logoIdea, /The cake stands alone/)
  assert.match(change('make it dance').logoSummary, /a ring instead/)
  const { svg } = await drawMark(
    `Draw the final logo artwork for "Żar & Co": ${change('add the name').logoIdea}`,
    seeded('a'),
  )
  // The sheet, the bread, and each letter by itself.
  assert.equal(svg.match(/<path/g)?.length, 2 + 'Żar&Co'.length)
})
