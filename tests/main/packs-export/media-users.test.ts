/*
 * Fills the stores with a brand, a style, a character and a post whose file names are known, then
 * asks who would lose something if a list of files went away. The names are spread over the
 * different fields of each record, so a field that the search forgets shows up as a missing name.
 * Nothing is written to the media folder here; the records alone decide.
 */
import assert from 'node:assert/strict'
import { after, before, test } from 'node:test'
import { createBrand, updateBrand } from '#main/brands/brand-store.ts'
import { characterStore } from '#main/characters/character-store.ts'
import { listMediaUsers } from '#main/packs-export/media-users.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import { insertSocialCreation } from '#main/social/social-creations.ts'
import { insertStyle } from '#main/styles/style-store.ts'
import { emptyCharacterFields } from '#shared/characters/character-rules.ts'
import { moodImage } from '../../support/brands.ts'
import { postLayout, socialPost } from '../../support/social.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
before(migrateStores)
after(() => studio.close())

test('whoever would miss a picture is named, and nobody else', () => {
  const { id } = createBrand({
    name: 'Rye',
    referenceFileNames: ['oven.jpg'],
    productFileNames: ['loaf.jpg'],
    logoFileName: 'old-logo.jpg',
  })
  // The new picture has no file yet, but the earlier one it replaces does. That file, table.png,
  // still counts as used while the redrawing goes on.
  const redrawn = moodImage('new', { fileName: null, status: 'processing', earlier: moodImage('table') })
  // From here on old-logo.jpg belongs to nobody, while the reference and product pictures stay
  // with the brand.
  updateBrand(id, { logoFileName: 'logo.jpg', logoSvgFileName: 'logo.svg', moodImages: [redrawn] })
  createBrand({ name: 'Another' })
  insertStyle({ name: 'Noir', sourceFileNames: ['lamp.jpg', 'oven.jpg'], sheetFileName: 'style-1.jpg' })
  const fields = emptyCharacterFields()
  characterStore().create({ name: 'Anna', fields, faceReferences: ['anna.jpg'], itemReferences: [] })
  const layout = postLayout({ pool: ['pool.jpg'] })
  // A post can hold a picture in its pool or in a layer, and both have to be found.
  const layers = layout.layers.map((layer) =>
    layer.type === 'image' ? { ...layer, fileName: 'pinned.jpg' } : layer,
  )
  insertSocialCreation(socialPost({ name: 'Opening', layouts: { portrait: { ...layout, layers } } }))
  const used = {
    brand: ['logo.jpg', 'logo.svg', 'oven.jpg', 'loaf.jpg', 'table.png'],
    style: ['style-1.jpg', 'lamp.jpg', 'oven.jpg'],
    character: ['anna.jpg'],
    post: ['pool.jpg', 'pinned.jpg'],
  }
  // The list contains oven.jpg twice, as brand and style share it. Both are named as users, and
  // each lists it once.
  const users = listMediaUsers([...Object.values(used).flat(), 'old-logo.jpg', 'free.jpg'])
  assert.deepEqual(
    users.map(({ kind, name, fileNames }) => [kind, name, fileNames.toSorted()]),
    [
      ['brand', 'Rye', used.brand.toSorted()],
      ['style', 'Noir', used.style.toSorted()],
      ['character', 'Anna', used.character],
      ['post', 'Opening', used.post.toSorted()],
    ],
  )
  // An empty file name in the form of null is passed over.
  assert.deepEqual(listMediaUsers(['old-logo.jpg', 'free.jpg', null]), [])
})
