import assert from 'node:assert/strict'
import { test } from 'node:test'
import sharp from 'sharp'
import { replyAsBookWriter } from '#stand-ins/brand-models/book-writer.ts'
import { readBrand } from '#stand-ins/brand-models/known-brand.ts'
import { replyAsProductPhotographer } from '#stand-ins/brand-models/products.ts'
import { replyToDecisions } from '#stand-ins/decision-replies.ts'
import { cutOutProduct } from '#stand-ins/product-photos.ts'

const BRIEF =
  'Curbside is a label from a garage in Łódź. Whoever tears a seam gets it mended for life. We consult the skaters, and each of them earns a share.'

test('the demo answers about a brand from its brief and its industry', () => {
  const facts = `Brand: Curbside · Streetwear label.\nCurrent brief (authoritative): ${BRIEF}`
  const book = JSON.parse(replyAsBookWriter(facts)) as { mission: string; values: { line: string }[] }
  assert.equal(book.mission, 'Curbside is a label from a garage in Łódź.')
  assert.equal(book.values[0]?.line, 'Whoever tears a seam gets it mended for life.')
  const product = replyAsProductPhotographer('Brand: Curbside\nIndustry: Streetwear label')
  assert.partialDeepStrictEqual(JSON.parse(product), { name: 'Hoodie' })
  // The brief holds the very words of the one criterion on offer, "We consult", and the answer
  // must still follow the industry.
  const answers = replyToDecisions({
    model: '',
    state: { brand: { industry: 'Streetwear label', brief: BRIEF } },
    questions: { world: { type: 'choice', instructions: '', criteria: { people_service: 'We consult.' } } },
  })
  assert.partialDeepStrictEqual(answers, { world: { choice: 'worn_product' } })
})

test('a Polish place makes no brand Polish', () => {
  const languageOf = (brief: string) => readBrand(`Brand: Curbside\nBusiness: ${brief}`).language
  // The brief names Łódź with its Polish letters but is written in English; the second text is
  // Polish in its words.
  assert.equal(languageOf(BRIEF), 'en')
  assert.equal(languageOf('Ceramika z jednego pieca, robiona w Łodzi.'), 'pl')
})

test('a product is cut out of a photo with a plain backdrop, and left in any other', async () => {
  const photo = async (backdrop: string) => {
    const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="200" height="200">${backdrop}<rect x="60" y="40" width="80" height="120" fill="#7b5ea7"/></svg>`
    // JPEG has no transparency, so whatever the drawing leaves empty becomes this light grey,
    // which is the plain backdrop.
    const bytes = await sharp(Buffer.from(drawing)).flatten({ background: '#f1f0ee' }).jpeg().toBuffer()
    return cutOutProduct(`data:image/jpeg;base64,${bytes.toString('base64')}`)
  }
  const { url, isCutOut } = await photo('')
  const { width, height } = await sharp(Buffer.from(url.slice(url.indexOf(',') + 1), 'base64')).metadata()
  assert.ok(isCutOut)
  // The product is 80 by 120, a ratio of about 0.67. An uncropped photo would have a ratio of 1
  // and miss the tolerance by far.
  assert.ok(Math.abs(width / height - 80 / 120) < 0.05)
  // The first block reaches 30 pixels behind the product, and the second, black for want of a
  // fill, runs along the bottom.
  const street = '<rect width="90" height="200" fill="#335c81"/><rect y="150" width="200" height="50"/>'
  assert.equal((await photo(street)).isCutOut, false)
})
