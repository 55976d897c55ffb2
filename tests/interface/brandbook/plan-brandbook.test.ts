/*
 * Checks how a brand becomes the pages of a brandbook. planBrandbookPages takes the brand, its
 * pictures and the saved state, and returns the pages, the layout to save and the pages still
 * waiting for a picture. Most tests plan a book twice, feeding the first layout or a changed state
 * into the second, and compare which picture each page got. The rest check galleries, text sizes,
 * colours and languages.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { brandbookLabels, brandbookLocale } from '#interface/brandbook/brandbook-labels.ts'
import { chunkGallery, keepUnchangedPages, textSizeBand } from '#interface/brandbook/brandbook-pages.ts'
import { brandbookTheme, readableInk } from '#interface/brandbook/brandbook-theme.ts'
import { contrastPairs } from '#interface/brandbook/color-pairs.ts'
import { planBrandbookPages, type BrandbookSources } from '#interface/brandbook/plan-brandbook.ts'
import { leaveOutPictures } from '#interface/brandbook/slot-pictures.ts'
import { EMPTY_BRANDBOOK_STATE } from '#shared/brandbook/brandbook-state.ts'
import { NEUTRAL_SLIDERS } from '#shared/brands/brand-archetypes.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { moodImage } from '../../support/brands.ts'

/**
 * The bare brand holds no colours, fonts or logo, so a test adds exactly what should bring further
 * chapters.
 */
function brand(changes: Partial<Brand> = {}): Brand {
  const bare: Partial<Brand> = {
    name: 'Łąka',
    companyDescription: '',
    targetAudience: '',
    ageRange: [25, 45],
    industry: '',
    archetype: '',
    sliders: { ...NEUTRAL_SLIDERS },
    patterns: [],
    language: null,
    ...changes,
  }
  return bare as Brand
}

const FULL: Partial<Brand> = {
  colors: [
    { hex: '#14532d', name: 'Fern', role: 'dominant' },
    { hex: '#f4efe4', name: 'Oat', role: 'secondary' },
  ],
  fonts: [{ family: 'Lora', category: 'serif', source: 'google', reason: '', selected: true }],
  logoFileName: 'logo.png',
  description: 'A quiet bakery.',
}
const labels = brandbookLabels('en')
const images = Array.from({ length: 8 }, (_, index) => moodImage(`image-${index}`))

const plan = (sources: Partial<BrandbookSources> = {}) =>
  planBrandbookPages({ brand: brand(), images: [], copy: null, labels, state: null, ...sources })
/**
 * Undefined means that the page is missing or has no place for a picture. Null comes from a page
 * that has the place but shows none.
 */
const imageOf = (planned: ReturnType<typeof plan>, id: string) => {
  const page = planned.pages.find((candidate) => candidate.id === id)
  return page && 'image' in page ? page.image : undefined
}

test('a bare brand still has a book, and each thing it has brings its chapter', () => {
  const bare = plan().pages
  assert.deepEqual(
    bare.map(({ id, folio, chapter }) => [id, folio, chapter?.num]),
    [
      ['cover', 1, undefined],
      ['contents', 2, undefined],
      ['about', 3, '01'],
      ['archetype', 4, '02'],
    ],
  )
  const { pages } = plan({ brand: brand(FULL), images })
  const contents = pages.find(({ id }) => id === 'contents')
  // Just text pages carry a table of contents, so the kind has to be narrowed first.
  const toc = contents?.kind === 'text' ? contents.content.toc : []
  assert.deepEqual(
    toc?.map(({ title }) => title),
    ['About the brand', 'Creative direction', 'Archetype', 'Typography', 'Colour', 'Logo', 'Inspiration'],
  )
  // The one font set names no separate body face, and so gets no specimen page for it.
  assert.ok(!pages.some(({ id }) => id === 'specimen-body'))
  // The number printed in the contents must lead to a page of the chapter with that title.
  for (const { page, title } of toc ?? []) {
    assert.equal(pages.find(({ folio }) => folio === page)?.chapter?.title, title)
  }
})

test('the pictures of a book stay where they were, whatever happens to the board', () => {
  const sources = { brand: brand(FULL), images }
  const first = plan(sources)
  const placed = ['contents', 'about', 'direction', 'type-in-use', 'logo-variants']
  const names = placed.map((id) => imageOf(first, id))
  // Five different names show that no picture is used twice among these pages, which also gives
  // the comparison below its force.
  assert.equal(new Set(names).size, placed.length)

  const state = { ...EMPTY_BRANDBOOK_STATE, layout: first.layout }
  // The board changes in three ways at once: a new picture in front, the rest in reverse, and
  // every second one disliked. The saved layout must outweigh them all.
  const later = [moodImage('new'), ...images.toReversed()].map((image, index) => ({
    ...image,
    disliked: index % 2 === 0,
  }))
  const reopened = plan({ ...sources, images: later, state })
  assert.deepEqual(
    placed.map((id) => imageOf(reopened, id)),
    names,
  )
  assert.deepEqual(reopened.layout.gallery, first.layout.gallery)
})

test('a picture that was deleted leaves its places to others, and the rest of the book as it was', () => {
  const first = plan({ brand: brand(FULL), images })
  const lost = imageOf(first, 'about') ?? ''
  // The picture is lost in two ways, as the one placed on 'about' and as a wish for 'direction'.
  // leaveOutPictures has to clean both the list and the state, or the wish would bring it back.
  const state = { ...EMPTY_BRANDBOOK_STATE, layout: first.layout, images: { direction: [`file:${lost}`] } }
  const left = plan({ brand: brand(FULL), ...leaveOutPictures({ images, state }, new Set([lost])) })
  assert.ok(imageOf(left, 'about'))
  // Searching the serialised pages finds the name wherever it may sit, galleries included.
  assert.ok(!JSON.stringify(left.pages).includes(lost))
  for (const id of ['contents', 'direction', 'type-in-use'])
    assert.equal(imageOf(left, id), imageOf(first, id))
})

test('a picture that is asked for shows once it is there', () => {
  const wanted = { ...moodImage('wanted'), status: 'processing' as const, fileName: null }
  // The first wish is a picture still in progress, so the page falls back on the second,
  // 'old.png', and is listed as pending. Once the file is there, the first wish wins and nothing
  // is pending.
  const state = { ...EMPTY_BRANDBOOK_STATE, images: { about: ['wanted', 'file:old.png'] } }
  const waiting = plan({ images: [wanted, ...images], state })
  assert.deepEqual([waiting.pending, imageOf(waiting, 'about')], [['about'], 'old.png'])
  const arrived = plan({ images: [moodImage('wanted'), ...images], state })
  assert.deepEqual([arrived.pending, imageOf(arrived, 'about')], [[], 'wanted.png'])
})

test('a look without a picture leaves it to the next page', () => {
  // Look 2 of 'about' has no picture, which frees the one it would have had for 'direction'. Look
  // 3 holds for 'archetype', which aiPageIds lists, and falls back to 0 for 'direction', which it
  // does not.
  const state = { ...EMPTY_BRANDBOOK_STATE, variants: { about: 2, direction: 3, archetype: 3 } }
  const sources = { brand: brand(FULL), images, state, aiPageIds: new Set(['archetype']) }
  const planned = plan(sources)
  assert.equal(imageOf(planned, 'about'), null)
  assert.equal(imageOf(planned, 'direction'), imageOf(plan({ ...sources, state: null }), 'about'))
  const looks = Object.fromEntries(planned.pages.map(({ id, variant }) => [id, variant]))
  assert.deepEqual([looks['direction'], looks['archetype']], [0, 3])
})

test('turning one page leaves the others as they are', () => {
  const sources = { brand: brand(FULL), images }
  const { pages } = plan(sources)
  const state = { ...EMPTY_BRANDBOOK_STATE, variants: { archetype: 1 } }
  const turned = keepUnchangedPages(plan({ ...sources, state }).pages, pages)
  // includes compares by identity, so this passes only if keepUnchangedPages hands back the
  // earlier page objects for everything but 'archetype'.
  assert.deepEqual(
    turned.filter((page) => !pages.includes(page)).map(({ id }) => id),
    ['archetype'],
  )
})

test('a gallery ends without a gap', () => {
  // The eight pictures are doubled so that counts above eight can be cut from them.
  const sizes = (count: number) =>
    chunkGallery(images.concat(images).slice(0, count), { title: '', text: '' }).map(
      ({ layout, images: shown }) => `${layout} ${shown.length}`,
    )
  // The closing layout depends on what is left: 7 = 2 + 3 + 2 ends in a pair, and 10 = 2 + 3 + 4 +
  // 1 in a full page.
  assert.deepEqual(sizes(7), ['intro 2', 'hero 3', 'pair 2'])
  assert.deepEqual(sizes(10), ['intro 2', 'hero 3', 'grid 4', 'full 1'])
  assert.deepEqual(sizes(1), ['intro 1'])
  // A text of 90 characters is still set in the largest size, and one more character drops it from
  // 44 to 26.
  assert.deepEqual(
    [90, 91, 220, 380].map((length) => textSizeBand('x'.repeat(length)).size),
    [44, 26, 22, 19],
  )
})

test('a book can be read on every palette', () => {
  // Builds a grey from one channel value, so 184 becomes #b8b8b8.
  const grey = (value: number) => `#${value.toString(16).padStart(2, '0').repeat(3)}`
  const theme = (hexes: string[], dark = false) =>
    brandbookTheme(
      brand({ colors: hexes.map((hex) => ({ hex, name: '', role: 'additional' as const })) }),
      null,
      dark,
    )
  // The two greys sit on either side of the limit: 184 is light enough to be the paper, while 183
  // gives way to white. For the ink the limit lies between 89 and 92.
  assert.deepEqual([theme([grey(183)]).paper, theme([grey(184)]).paper], ['#ffffff', grey(184)])
  assert.deepEqual([theme([grey(92)]).ink, theme([grey(89)]).ink], ['#111111', grey(89)])
  const dark = theme(['#111111'], true)
  // The single colour of this palette is already the dark paper, so the accent and the brand
  // ground turn white to stand out from it.
  assert.deepEqual(
    [dark.paper, dark.ink, dark.accent, dark.brandGround],
    ['#111111', '#ffffff', '#ffffff', '#ffffff'],
  )
  // A light colour of the palette is preferred to plain white on the dark green.
  assert.equal(readableInk('#14532d', FULL.colors ?? []), '#f4efe4')
  assert.deepEqual(contrastPairs(FULL.colors ?? [], true)[0]?.fg, '#f4efe4')
  // Language names may carry stray spaces, and an empty one counts as English.
  assert.deepEqual([' Polski', 'English', ''].map(brandbookLocale), ['pl', 'en', 'en'])
})
