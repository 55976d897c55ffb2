/*
 * Takes one brand through a studio that is killed, and then as a zip file into a second
 * installation, comparing what arrives with what left. The first window builds the brand through
 * its bridge, and the test process adds half-finished work to the same database just before the
 * kill. A second window on the same folder has to settle that work, draw the posts and export
 * everything. A third window on another folder imports the file twice. Its brand, posts, drawings
 * and media files are held against those of the second window, with allowance only for what an
 * import has to change.
 */
import assert from 'node:assert/strict'
import { hash } from 'node:crypto'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { test, type TestContext } from 'node:test'
import sharp from 'sharp'
import type { BrandAnswer } from '#bridge/brands.ts'
import { setAppEnvironment } from '#desktop/app.ts'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { requireBrand, updateBrand } from '#main/brands/brand-store.ts'
import { closeDatabase } from '#main/core/database/database.ts'
import { insertSocialCreation } from '#main/social/social-creations.ts'
import { createSocialFolder } from '#main/social/social-folders.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { fallbackProposals } from '#shared/brands/patterns/pattern-proposals.ts'
import { registerCustomSocialFormats, type SocialCustomFormat } from '#shared/social/social-formats.ts'
import { socialRenderLookFor } from '#shared/social/social-look.ts'
import { socialBrandImagePool } from '#shared/social/social-pictures.ts'
import { moodImage } from '../support/brands.ts'
import { postLayout, socialPost } from '../support/social.ts'
import { openStudioWindow, privateFolder, type StudioWindow } from './support/studio-window.ts'

/**
 * The first two windows share `home`, which is what makes the second one a restart. The third gets
 * `elsewhere`, and with it no knowledge of the first installation.
 */
const [home, elsewhere] = [privateFolder(), privateFolder()]
const [media, exchange] = [privateFolder(), privateFolder()]

async function openWindow(context: TestContext, dataFolder: string): Promise<StudioWindow> {
  const studio = await openStudioWindow({ dataFolder })
  // Closes the window also when a check fails halfway. It runs as well for windows that were
  // killed or closed in the test, so close() has to bear that.
  context.after(() => studio.close())
  return studio
}

async function readBrand({ page }: StudioWindow, id: string): Promise<Brand> {
  return brandOf(await page.evaluate((brandId) => window.appBridge.getBrand(brandId), id))
}

function brandOf(answer: BrandAnswer): Brand {
  // Turns a refused answer into a failed test that shows the reason, so callers can go on with a
  // plain brand.
  return answer.ok ? answer.brand : assert.fail(answer.error)
}

const LOGO =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 90 90"><path d="M45 5L85 85H5Z" fill="#14532d"/></svg>'
const COLORS = [
  { hex: '#14532d', name: 'Fern', role: 'dominant' },
  { hex: '#e9c46a', name: 'Rye', role: 'accent' },
] as const

test('a brand comes whole through a crash, and as a file on to another installation', async (context) => {
  const studio = await openWindow(context, home)
  const picture = await sharp({ create: { width: 60, height: 40, channels: 3, background: '#e9c46a' } })
    .png()
    .toBuffer()
  const { id } = await createBrand(studio, picture.toString('base64'))
  await keepPatterns(studio, id)
  const format = await addFormat(studio)
  leaveUnfinished(id, format)
  // Read after the unfinished work was added, so it holds the picture in progress and the pending
  // status that the restart has to clear up.
  const before = await readBrand(studio, id)
  // SIGKILL leaves the studio no chance to tidy up. Its end is awaited so that two processes do
  // not work on the same folder.
  studio.process.kill('SIGKILL')
  await studio.ended

  const next = await openWindow(context, home)
  const settled = await readBrand(next, id)
  const error = 'Generation was interrupted when the app closed.'
  const [first, ...others] = before.moodImages ?? []
  // Only the picture that was being drawn turns into a failed one; the finished one and everything
  // else stay. The time of the update cannot be foretold, so it is taken from the answer.
  assert.deepEqual(settled, {
    ...before,
    status: 'done',
    moodImages: [{ ...first, status: 'failed', fileName: null, error }, ...others],
    updatedAt: settled.updatedAt,
  })

  const pack = join(exchange, 'rye.zip')
  next.answerDialogs(pack)
  const exported = await next.page.evaluate(
    (brandId) => window.appBridge.exportBrand(brandId, { includePosts: true }),
    id,
  )
  assert.deepEqual(exported, { ok: true, exportedPath: pack, missingFiles: [], skippedPosts: [] })
  const posts = await readPosts(next, id)
  assert.deepEqual(
    posts.map(({ folder, name }) => [folder, name]),
    [['Spring', 'First loaf']],
  )
  const drawings = await drawPosts(next, id)
  // Drawn at a width of 800, the format of 1600 by 700 comes out at 350 high, and portrait at
  // 1000. The order is that of the layouts in the post.
  assert.deepEqual(Object.keys(drawings), ['800 × 350', '800 × 1000'])
  await next.close()

  const other = await openWindow(context, elsewhere)
  // Answers are used up in order: the folder for the media, then the same file for the first
  // import and again for the second.
  other.answerDialogs(media, [pack], [pack])
  await other.page.evaluate(() => window.appBridge.pickAndChangeMediaFolder())
  const arrived = brandOf(await other.page.evaluate(() => window.appBridge.importBrand()))
  assert.deepEqual(arrived, asImported(settled, arrived))
  // Compared without ids, because the import hands out new ones.
  assert.deepEqual(await readPosts(other, arrived.id), posts)
  assert.deepEqual(await drawPosts(other, arrived.id), drawings, 'drawn elsewhere, it is the same picture')
  const again = brandOf(await other.page.evaluate(() => window.appBridge.importBrand()))
  // A second import makes a further brand with a number in its name and leaves the first one
  // alone.
  assert.deepEqual(again, { ...asImported(settled, again), name: 'Rye & Fern (imported) 2' })
  const files = readdirSync(join(home, 'media')).filter((name) => !name.startsWith('.'))
  // Still four files, under the same names, although the brand was imported twice: the second
  // import adds no copies.
  assert.deepEqual([files.length, readdirSync(media)], [4, files])
  for (const name of files)
    assert.deepEqual(readFileSync(join(media, name)), readFileSync(join(home, 'media', name)))
})

/** The brand and its patterns get new ids; everything else stays as it was. */
function asImported(brand: Brand, { id, updatedAt, patterns }: Brand): Brand {
  // The patterns come with the original first and its version second. The order matters below,
  // where the links are given out by position.
  const [parent, child] = patterns
  assert.ok(parent && child)
  // By position: the original has no parent, and the version must point to the new id of the
  // original. A link that kept its old id would lead to nothing in the new installation.
  const links = [null, parent.id]
  return {
    ...brand,
    id,
    name: `${brand.name} (imported)`,
    updatedAt,
    patterns: brand.patterns.map((pattern, index) => ({
      ...pattern,
      id: patterns[index]?.id ?? '',
      brandId: id,
      parentId: links[index] ?? null,
      createdAt: patterns[index]?.createdAt ?? 0,
    })),
    patternSelection: [child.id],
  }
}

/** One pattern, and a version of it that the user keeps. */
async function keepPatterns({ page }: StudioWindow, id: string): Promise<void> {
  // Two of the proposals are used: the first for the pattern, the second as the change that makes
  // the version.
  const recipes = fallbackProposals(COLORS, 'en', 7).map(({ recipe }) => recipe)
  const answer = await page.evaluate(
    async ([brandId, [recipe, changed]]) => {
      const { createBrandPattern, cloneBrandPattern, selectBrandPatterns } = window.appBridge
      const first = await createBrandPattern(brandId, recipe!, 'Crumbs')
      // A refused step is returned as it is, so that brandOf below reports its reason.
      if (!first.ok) return first
      const second = await cloneBrandPattern(brandId, first.pattern.id, changed!)
      return second.ok ? selectBrandPatterns(brandId, [second.pattern.id]) : second
    },
    [id, recipes] as const,
  )
  assert.equal(brandOf(answer).patternSelection?.length, 1)
}

/** A format of the user's own, which no other installation knows. */
async function addFormat({ page }: StudioWindow): Promise<SocialCustomFormat> {
  const answer = await page.evaluate(() =>
    window.appBridge.socialAddCustomFormat({ name: 'Shop window', width: 1600, height: 700 }),
  )
  // Taking the first is enough, since the data folder is new and holds no other format of the
  // user's own.
  const [format] = answer.ok ? answer.config.custom : []
  return format ?? assert.fail(JSON.stringify(answer))
}

/** As if the studio were drawing: what a crash leaves unfinished. */
function leaveUnfinished(id: string, format: SocialCustomFormat): void {
  // Points the modules of this test process at the folder of the running window, so that the store
  // functions below write to its database.
  setAppEnvironment({ userData: home, version: '1.0.0', packaged: true })
  // The finished picture borrows the file of the product photo, so no further media file is
  // needed.
  const { fileName } = requireBrand(id).productShots[0] ?? assert.fail('no photo')
  updateBrand(id, {
    moodImages: [
      moodImage('drawing', { status: 'processing', fileName: null, department: 'L', slot: 2 }),
      moodImage('finished', {
        fileName,
        hero: true,
        department: 'A',
        slot: 1,
        kind: 'identity',
        useLogo: true,
      }),
    ],
  })
  setBrandStatus(id, 'images_pending')
  // The format was added in the process of the window. This process has to be told of it before it
  // stores a post that uses it.
  registerCustomSocialFormats([format])
  insertSocialCreation(
    socialPost({
      brandId: id,
      folderId: createSocialFolder('Spring', id).id,
      name: 'First loaf',
      formats: [format.id, 'portrait'],
      layouts: { [format.id]: postLayout(), portrait: postLayout() },
    }),
  )
  // Gives up the connection of the test process, so that only the studio has the database open
  // when it is killed.
  closeDatabase()
}

/** What each layout looks like, by the size of its picture. */
async function drawPosts(studio: StudioWindow, id: string): Promise<Record<string, string>> {
  const brand = await readBrand(studio, id)
  const request = {
    pool: socialBrandImagePool(brand),
    look: socialRenderLookFor(brand, null),
    width: 800,
  }
  const pictures = await studio.page.evaluate(
    async ([brandId, drawing]) => {
      const list = await window.appBridge.socialList()
      const posts = list.ok ? list.creations.filter((post) => post.brandId === brandId) : []
      const layouts = posts.flatMap((post) => Object.values(post.layouts))
      // The drawings may finish in any order, but Promise.all returns them in that of the layouts,
      // which the check of the sizes relies on.
      return Promise.all(
        layouts.map(async (template) => {
          const drawn = await window.appBridge.socialRender({ ...drawing, template })
          if (!drawn.ok) throw new Error(drawn.error)
          // Bytes leave the page as base64 text, which passes unchanged from the window to the
          // test.
          return [`${drawn.width} × ${drawn.height}`, drawn.data.toBase64()] as const
        }),
      )
    },
    [id, request] as const,
  )
  // Keyed by size, so two layouts of the same size would replace each other; the two of this post
  // differ. The hash keeps a failed comparison short.
  return Object.fromEntries(pictures.map(([size, data]) => [size, hash('sha256', data)]))
}

/** The posts of a brand with all that must not change on their way. */
async function readPosts({ page }: StudioWindow, id: string) {
  const list = await page.evaluate(() => window.appBridge.socialList())
  const { creations, folders } = list.ok ? list : assert.fail(list.error)
  // Folders are given by name and layouts without id and format, as those may be new in another
  // installation. The order of the layouts is kept and thus compared too.
  return creations
    .filter(({ brandId }) => brandId === id)
    .map(({ name, folderId, layouts }) => ({
      name,
      folder: folders.find((folder) => folder.id === folderId)?.name,
      layouts: Object.values(layouts).map(({ id: _id, format: _format, ...layout }) => layout),
    }))
}

/** As the brand screens do: files first, then the brief, then what was made from it. */
async function createBrand({ page }: StudioWindow, picture: string): Promise<Brand> {
  const answer = await page.evaluate(
    async ({ logo, bytes, colors }) => {
      const { appBridge } = window
      // The same drawing serves as logo and as negative variant. Files go first because the brand
      // refers to them by the names they are saved under.
      const saved = await appBridge.saveLogoFile('logo.svg', new TextEncoder().encode(logo))
      const negative = await appBridge.saveLogoVariantFile('negative.svg', new TextEncoder().encode(logo))
      const photo = await appBridge.saveReferenceFile(
        'table.png',
        Uint8Array.from(atob(bytes), (character) => character.codePointAt(0) ?? 0),
      )
      if (!saved.ok || !negative.ok || !photo.ok) throw new Error('A file was refused.')
      const brief = await appBridge.createBrand({
        name: 'Rye & Fern',
        companyDescription: 'A bakery that ferments its rye for two days and sells it before noon.',
        industry: 'Bakery',
        targetAudience: 'Neighbours who walk past',
        productFileNames: [photo.fileName],
        ageRange: [25, 65],
        imageryStyle: 'mixed',
        patternMode: 'suggest',
      })
      if (!brief.ok) return brief
      // A second step, as the brief has to exist before colours, fonts and logo can be set on its
      // id.
      return appBridge.updateBrand(brief.brand.id, {
        logoFileName: saved.fileName,
        logoSvgFileName: saved.logoSvgFileName,
        logoVariants: { negative: negative.fileName },
        colors: [...colors],
        fonts: [{ family: 'Lora', category: 'serif', source: 'google', reason: 'Warm' }],
        imagePrompts: [{ title: 'Table', prompt: 'Crumbs in low sun' }],
        description: 'Low morning sun on dark crust.',
      })
    },
    { logo: LOGO, bytes: picture, colors: COLORS },
  )
  return brandOf(answer)
}
