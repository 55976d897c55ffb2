import assert from 'node:assert/strict'
import fsPromises from 'node:fs/promises'
import { syncBuiltinESMExports } from 'node:module'
import { mock, test } from 'node:test'
import sharp from 'sharp'
import { generateBrandEssenceProse } from '#main/brands/brand-essence.ts'
import { createBrand } from '#main/brands/brand-store.ts'
import { generateIdentityFoundation } from '#main/brands/generation/identity.ts'
import { analyseCharacter } from '#main/characters/character-analysis.ts'
import { migrateCharacters } from '#main/characters/character-store.ts'
import { chooseKeyColor } from '#main/generation/key-color-choice.ts'
import { enrichPrompt } from '#main/generation/prompt-enrichment.ts'
import { thinkScene } from '#main/generation/scene-check.ts'
import { writeGeneratedMediaFile } from '#main/media/media-folder.ts'
import { analyzePhotoEdit, FULL_FRAME } from '#main/photo-edit/photo-edit-analysis.ts'
import { planSocialImages } from '#main/social/writing/picture-plan.ts'
import { askForStyle } from '#main/styles/style-analysis.ts'
import { openBrandStudio } from '../../../support/brand-studio.ts'
import { addFinishedCharacter } from '../../../support/characters.ts'

const { openRouter } = await openBrandStudio()
migrateCharacters()
const brand = createBrand({ name: 'Salt & Rye', companyDescription: 'Bread.' })
const anna = await addFinishedCharacter('Anna')
const photo = await sharp({ create: { width: 40, height: 30, channels: 3, background: '#b98562' } })
  .png()
  .toBuffer()
await writeGeneratedMediaFile('photo.png', photo)

const source = 'ui'
const prompt = 'A lighthouse'
const region = { ...FULL_FRAME, instruction: 'A boat', group: 1 }
const post = { brand, brief: '', postType: null, format: 'portrait', count: 1, aspects: ['1:1'], pool: [] }

/** What is asked of a text model before the picture itself is ordered. */
const BEFORE_A_PICTURE: Record<string, () => Promise<unknown>> = {
  'a scene with references': () => thinkScene({ prompt, source, referenceFileNames: ['photo.png'] }),
  'a transparent background': () => chooseKeyColor({ prompt, source }),
  'a character': () => analyseCharacter(anna, { input: anna.input, instruction: 'A hat' }),
  'a style': () => askForStyle({ sourceFileNames: ['photo.png'], focus: '' }, 'en'),
  'a photo edit': () => analyzePhotoEdit(photo, photo, 40, 30, [region], [], null),
  'a brand': () => generateIdentityFoundation(brand),
  "a brand's picture": () => generateBrandEssenceProse(brand),
  "a post's picture": () => planSocialImages(post),
}

test('on a full disk no text is bought for a picture that would then be refused', async () => {
  for (const method of ['warn', 'error'] as const) mock.method(console, method, () => {})
  // 100 available blocks of 4096 bytes leave 409,600 bytes.
  const room = { blocks: 1e6, bsize: 4096, bavail: 100 }
  const statfs = mock.method(fsPromises, 'statfs', async () => room)
  // Modules that import statfs by name hold their own binding. This call copies the mocked
  // function into those bindings; without it they would go on measuring the real disk.
  syncBuiltinESMExports()
  // Counts from the start of the process, so the comparison with 0 below also needs a setup that
  // has posted nothing.
  const asked = () => openRouter.requests.filter(({ method }) => method === 'POST').length
  for (const [order, ask] of Object.entries(BEFORE_A_PICTURE)) {
    // Some go on without an answer, and leave the refusal to the picture.
    const refusal = await ask().then(() => null, String)
    // A rejection arrives here as text and a fulfilled promise as null. Either way the count that
    // follows must still be 0.
    if (refusal) assert.match(refusal, /cannot be written to \(not enough free space/, order)
    assert.equal(asked(), 0, order)
  }
  // A text that is all somebody wants needs no such room.
  await enrichPrompt({ prompt })
  assert.ok(asked() > 0)

  statfs.mock.restore()
  // Restoring changes the default export alone, so the named bindings have to be synchronized a
  // second time.
  syncBuiltinESMExports()
  for (const [order, ask] of Object.entries(BEFORE_A_PICTURE)) {
    const before = asked()
    // What becomes of the answer does not matter here, just that the request was sent.
    await ask().catch(() => {})
    assert.ok(asked() > before, order)
  }
})
