/*
 * Drives the brand routes as an assistant would and compares the answers with what the brand store
 * then holds. A brand is started, filled part by part, given files and built, and the tests check
 * what is refused on the way and that a refusal leaves the user's work alone. One studio serves
 * the whole run, so brands made by earlier tests stay in the database, while the list of window
 * moves is emptied before each test. Build states that would take a real build to reach are
 * written straight into the database columns.
 */
import assert from 'node:assert/strict'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { beforeEach, test } from 'node:test'
import sharp from 'sharp'
import { getBrand, updateBrand } from '#main/brands/brand-store.ts'
import { isBrandGenerationActive } from '#main/brands/generation/brand-tasks.ts'
import { emptyBuild } from '#main/brands/guided-build/build-state.ts'
import { insertBrandPatterns } from '#main/brands/brand-patterns.ts'
import { setBroadcastTarget } from '#main/core/broadcast.ts'
import { insertSocialCreation } from '#main/social/social-creations.ts'
import { addOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { CHAT_ROUTE, MANAGEMENT_KEY } from '#stand-ins/openrouter.ts'
import { openAssistantStudio } from '../../support/assistant-studio.ts'
import { addReadyBrand, writeColumn } from '../../support/brands.ts'
import { socialPost } from '../../support/social.ts'
import { until } from '../../support/until.ts'

const { ask, openRouter, userData } = await openAssistantStudio()

interface BrandAnswer {
  brand: Brand
  completeness: { ready: boolean; missing: string[] }
}
/**
 * Only a cast: a missing field shows up in the assertions, not here.
 */
const answerOf = (body: object) => body as unknown as BrandAnswer
/** The parts of brands that the window was led to. */
const opened: unknown[] = []
// Stands where the window would listen and keeps the focus of each brand:open message; other
// channels are ignored.
setBroadcastTarget((channel, _brandId, focus) => {
  if (channel === 'brand:open') opened.push(focus)
  return []
})
// Emptied in place, because the broadcast target above holds on to this same array.
beforeEach(() => void (opened.length = 0))

async function startBrand(name = ''): Promise<string> {
  return answerOf((await ask('/brand/start', { name })).body).brand.id
}

test('an interview fills a brand part by part, and the window follows', async () => {
  const id = await startBrand(' ')
  // A blank name is replaced when a brand is started, whereas saving a blank name in the brief is
  // refused, as a later test shows.
  assert.equal(getBrand(id)?.name, 'Untitled brand')
  // The order matters: calmBold ends at 10 because personality is saved after the brief. The brief
  // may carry sliders, which are not its own, without being refused, since it also has fields that
  // are allowed there.
  const parts: [string, object][] = [
    [
      'brief',
      {
        name: 'Fern',
        companyDescription: 'We grow ferns. '.repeat(40),
        industry: 'Plants',
        targetAudience: 'People with dark flats',
        sliders: { calmBold: 90 },
      },
    ],
    ['personality', { sliders: { calmBold: 10 } }],
    ['direction', { typographyStyle: 'classic', imageryNote: null }],
  ]
  for (const [part, fields] of parts) {
    const { body } = await ask('/brand/part', { brandId: id, part, fields })
    // Completeness is worked out anew with each save and turns ready only when the third part is
    // in.
    assert.equal(answerOf(body).completeness.ready, part === 'direction')
  }
  const brand = getBrand(id)
  // A null note is stored as an empty string, so readers of the brand get text either way.
  assert.deepEqual([brand?.sliders.calmBold, brand?.typographyStyle, brand?.imageryNote], [10, 'classic', ''])
  // Starting leads to the brief, and saving a part leads on to the next one. After the last part
  // there is no next, so direction comes twice.
  assert.deepEqual(opened, ['brief', 'personality', 'direction', 'direction'])

  await addOpenRouterKey(MANAGEMENT_KEY)
  // One credit with nothing used is worth less than the 200 tokens asked for, so the build has to
  // stop at the balance check, before the status leaves draft.
  openRouter.answer('GET /api/v1/credits', { body: { data: { total_credits: 1, total_usage: 0 } } })
  const build = await ask('/brand/build', { brandId: id })
  assert.equal(build.status, 402)
  assert.match(build.body.error ?? '', /below the 200 tokens a brand build needs\. Ask the user to top up/)
  assert.equal(getBrand(id)?.status, 'draft')
})

/** With a brief that can be built from. */
async function addBriefedBrand(name: string): Promise<string> {
  const brandId = addReadyBrand(name)
  const brief = {
    companyDescription: 'We grow sedge. '.repeat(40),
    industry: 'Plants',
    targetAudience: 'All',
  }
  // Saved one after the other through the route, in the order of the interview, so the brand
  // passes the same checks as one that an assistant filled in.
  for (const [part, fields] of [
    ['brief', brief],
    ['personality', { sliders: { calmBold: 10 } }],
    ['direction', { typographyStyle: 'classic' }],
  ]) {
    await ask('/brand/part', { brandId, part, fields })
  }
  return brandId
}

test('a build that failed goes on where it stopped', async (t) => {
  // The build is meant to fail here, and its error would only clutter the test output.
  t.mock.method(console, 'error', () => {})
  const brandId = await addBriefedBrand('Rush')
  // The start time of 1 is a marker: a build begun from scratch would get a new time, while one
  // that goes on keeps it.
  const build = { ...emptyBuild('guided', 'error'), retryStage: 'logos_generating', startedAt: 1 }
  writeColumn(brandId, 'build_state', JSON.stringify(build))
  writeColumn(brandId, 'status', 'error')
  // Lets the build fail at its first chat call, so that the stage it resumed from can still be
  // read afterwards.
  openRouter.answer(CHAT_ROUTE, { status: 402 })
  assert.equal((await ask('/brand/build', { brandId })).status, 200)
  // The route answers 200 as soon as the build is under way; the failure comes later, in the
  // background, and the state must not be read before that.
  await until(() => !isBrandGenerationActive(brandId))
  const { startedAt, retryStage } = getBrand(brandId)?.buildState ?? {}
  assert.deepEqual([startedAt, retryStage], [1, 'logos_generating'])
})

test('no build throws away the logos that the user is about to choose from', async () => {
  const brandId = await addBriefedBrand('Sedge')
  // A retry stage is set here too, so this shows that the stage under review decides, and that a
  // leftover retry stage is no licence to build again.
  const build = { ...emptyBuild('guided', 'logo_review'), retryStage: 'logos_generating' }
  writeColumn(brandId, 'build_state', JSON.stringify(build))
  const { status, body } = await ask('/brand/build', { brandId })
  assert.deepEqual([status, getBrand(brandId)?.buildState?.stage], [409, 'logo_review'])
  assert.match(body.error ?? '', /The user makes this choice/)
  // The refusal has to come before any model is asked, or the user would pay for logos that are
  // not wanted.
  assert.equal(openRouter.requests.length, 0)
})

test("the user's own logo stands among those that they are about to choose from", async () => {
  const brandId = await addBriefedBrand('Reed')
  writeColumn(brandId, 'build_state', JSON.stringify(emptyBuild('guided', 'logo_review')))
  const path = join(userData, 'reed.svg')
  writeFileSync(path, '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><path d="M0 0h9v9z"/></svg>')
  await ask('/brand/media', { brandId, kind: 'logo', files: [{ path }] })
  const { logoFileName, buildState } = getBrand(brandId)!
  // The attached logo comes first in the list and is selected at once, so the brand's logo and the
  // chosen candidate stay the same file.
  const [logo] = buildState!.logoCandidates
  assert.ok(logoFileName)
  assert.deepEqual([logo?.fileName, logo?.id], [logoFileName, buildState?.selectedLogoCandidateId])
})

test('an assistant replaces no words of the user that it has not read', async () => {
  const brandId = await startBrand('Wren')
  // The seen object carries the values that the assistant last read. They are compared with the
  // stored ones before anything is written; calls without it, as in the other tests, are not held
  // to this.
  const save = (companyDescription: string, seen: object) =>
    ask('/brand/part', { brandId, part: 'brief', fields: { name: 'Wren', companyDescription }, seen })
  assert.equal((await save('We knit.', { name: 'Wren', companyDescription: '' })).status, 200)
  // Plays the user, who edits the text after the assistant's save.
  updateBrand(brandId, { companyDescription: 'We knit by hand.' })
  // The name still matches but the description seen is "We knit." while "We knit by hand." is
  // stored, so only the description is reported and the whole save is dropped.
  const late = await save('We knit socks.', { name: 'Wren', companyDescription: 'We knit.' })
  assert.deepEqual([late.status, getBrand(brandId)?.companyDescription], [409, 'We knit by hand.'])
  assert.match(late.body.error ?? '', /not seen: companyDescription\. Nothing was saved/)
  // After reading the brand again the same kind of save goes through; the whole brand may be
  // passed as seen.
  assert.equal((await save('We knit socks by hand.', getBrand(brandId)!)).status, 200)
})

test('a part takes its own fields, in a length that somebody reads', async () => {
  const brandId = await startBrand('Fern')
  // The limits differ by field: 3500 characters would fit the 4000 of industry but exceed the 3000
  // of imageryNote. A part also refuses fields when none of them belongs to it.
  const refusals: [object, string][] = [
    [{ part: 'logo' }, 'part must be one of: brief, personality, direction.'],
    [
      { part: 'personality', fields: { name: 'Moss' } },
      'fields must contain at least one allowed key for personality: sliders.',
    ],
    [{ part: 'brief', fields: { industry: 'x'.repeat(4001) } }, 'industry must be at most 4000 characters.'],
    [
      { part: 'direction', fields: { imageryNote: 'x'.repeat(3500) } },
      'imageryNote must be at most 3000 characters.',
    ],
    [{ part: 'brief', fields: { name: ' ' } }, 'Brand name is required.'],
  ]
  for (const [body, error] of refusals) {
    // Compares the whole answer, so a refusal may carry nothing besides the error.
    assert.deepEqual(await ask('/brand/part', { brandId, ...body }), {
      status: 400,
      body: { ok: false, error },
    })
  }
  const build = await ask('/brand/build', { brandId })
  assert.deepEqual([build.status, build.body.error], [400, 'Brand is not ready to build yet.'])
  // This refusal does carry more: completeness comes with it, so the caller can learn what is
  // lacking.
  assert.equal(answerOf(build.body).completeness.ready, false)
})

test('files reach the brand; what is no image is named beside them', async () => {
  const brandId = await startBrand('Fern')
  const at = (name: string) => join(userData, name)
  for (const [name, background] of Object.entries({ 'a.png': '#f00', 'b.png': '#0f0' })) {
    await sharp({ create: { width: 30, height: 30, channels: 3, background } }).toFile(at(name))
  }
  writeFileSync(
    at('logo.svg'),
    '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 9 9"><path d="M0 0h9v9z"/></svg>',
  )
  const attach = async (body: object) => ask('/brand/media', { brandId, ...body })

  // Two good pictures stand between two bad files, to show that a failure does not stop the files
  // after it. The SVG is refused as a product shot, though the same file is accepted as a logo
  // below.
  const files = ['a.png', 'gone.png', 'b.png', 'logo.svg'].map((name) => ({ path: at(name) }))
  const { body } = await attach({ kind: 'product', files })
  assert.equal(getBrand(brandId)?.productShots.length, 2)
  assert.equal((body['attached'] as string[]).length, 2)
  assert.deepEqual(body['failures'], [
    `No readable file at "${at('gone.png')}".`,
    `"${at('logo.svg')}" is an svg; a reference must be a png/jpg/webp/gif.`,
  ])

  const logo = [{ path: at('logo.svg') }]
  // A version needs a main logo to belong to, so the order of these calls counts: the same request
  // succeeds once the logo is attached.
  const early = await attach({ kind: 'logo', variant: 'mono', files: logo })
  assert.equal(early.body.error, 'Attach the logo itself before another version of it.')
  assert.equal(
    (await attach({ kind: 'logo', files })).body.error,
    'A brand has one logo — pass a single file.',
  )
  // The same file eleven times still counts as eleven; the limit is on entries, not on different
  // files.
  const eleven = Array.from({ length: 11 }, () => logo[0])
  assert.equal(
    (await attach({ kind: 'reference', files: eleven })).body.error,
    'At most 10 images at a time.',
  )
  assert.equal((await attach({ kind: 'logo', files: logo })).status, 200)
  assert.equal((await attach({ kind: 'logo', variant: 'mono', files: logo })).status, 200)
  const { logoSvgFileName, logoVariants } = getBrand(brandId)!
  assert.match(logoSvgFileName ?? '', /\.svg$/)
  assert.match(logoVariants.mono ?? '', /variant/)
  // One brief from the start and one visual for each of the three calls that attached something.
  // The three refused calls do not move the window.
  assert.deepEqual(opened, ['brief', 'visual', 'visual', 'visual'])
})

test('brands are found by name, with what there is of them', async () => {
  const id = addReadyBrand('Moss & Stone')
  // Of these two pictures only the completed one counts, hence a pictureCount of 1.
  updateBrand(id, { moodImages: [{ status: 'completed' }, { status: 'failed' }] as never })
  insertSocialCreation(socialPost({ brandId: id }))
  // The query decodes to " MOSS " and has to match regardless of its spaces and capitals.
  const { body } = await ask('/brands?q=%20MOSS%20')
  const [brand, ...others] = body['brands'] as Record<string, unknown>[]
  assert.equal(others.length, 0)
  const { name, ready, hasPalette, pictureCount, postCount } = brand ?? {}
  assert.deepEqual([name, ready, hasPalette, pictureCount, postCount], ['Moss & Stone', true, true, 1, 1])
  // A blank query does not filter. This test adds a single brand, so the count above one rests on
  // brands already in the shared studio, such as those of the tests before.
  assert.ok(((await ask('/brands?q=%20')).body['brands'] as unknown[]).length > 1)
})

test('an assistant never gets hold of the mark inside a pattern', async () => {
  const brandId = addReadyBrand('Lichen')
  const mark = { d: 'M0 0h9v9z', fillRule: 'nonzero', box: { x: 0, y: 0, w: 9, h: 9 } } as const
  const patternId = 'pattern-1'
  insertBrandPatterns([
    {
      id: patternId,
      brandId,
      parentId: null,
      source: 'ai',
      name: 'Marks',
      why: '',
      use: 'print',
      generatorVersion: 3,
      recipe: {
        motif: 'logo',
        layout: 'grid',
        size: 20,
        gap: 0.5,
        weight: 0.2,
        rotate: 0,
        organic: 0,
        sides: 0,
        lineShape: 'straight',
        random: false,
        seed: 1,
        background: '#14532d',
        colors: ['#ffffff'],
        logo: mark,
      },
    },
  ])
  // Mixes an allowed change with an attempt to swap the mark. The rotation is taken over, while
  // the logo is ignored and the copy keeps the path of its parent.
  const changes = { rotate: 45, logo: { ...mark, d: 'M0 0h1' } }
  const { body } = await ask('/brand-patterns/clone', { brandId, patternId, changes, name: 'Turned' })
  const saved = body['pattern'] as { id: string; recipe: { rotate: number; logo: string } }
  // Answers carry a placeholder instead of the drawing; the real path stays in the store, which
  // the next check reads directly.
  assert.deepEqual([saved.recipe.rotate, saved.recipe.logo], [45, '(brand symbol)'])
  const stored = getBrand(brandId)?.patterns.find(({ id }) => id === saved.id)
  assert.equal(stored?.recipe.logo?.d, mark.d)

  const keep = (patternIds: string[]) => ask('/brand-patterns/select', { brandId, patternIds })
  assert.equal((await keep([saved.id])).status, 200)
  // An unknown id is refused as a whole, and the selection saved just before must survive it, as
  // the view below confirms.
  const misspelled = await keep(['other'])
  assert.equal(misspelled.status, 404)
  assert.match(misspelled.body.error ?? '', /other\. Use ids from get_brand_patterns/)
  const view = (await ask(`/brand-patterns/${brandId}`)).body
  // Searches the entire answer as text, so the path would be noticed in whatever field it turned
  // up.
  assert.doesNotMatch(JSON.stringify(view), /M0 0h9/)
  assert.deepEqual((view['brand'] as Brand).patternSelection, [saved.id])
  assert.equal(openRouter.requests.length, 0)
})
