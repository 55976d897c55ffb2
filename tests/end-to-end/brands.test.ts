import assert from 'node:assert/strict'
import { cpSync } from 'node:fs'
import { join } from 'node:path'
import { test, type TestContext } from 'node:test'
import sharp from 'sharp'
import { setAppEnvironment } from '#desktop/app.ts'
import { insertBrandPatterns, setBrandPatternSelection } from '#main/brands/brand-patterns.ts'
import { getBrandSnapshot, insertBrandFromSnapshot } from '#main/brands/brand-snapshots.ts'
import { setBrandStatus } from '#main/brands/brand-status.ts'
import { runMigrations } from '#main/core/database-launch.ts'
import { closeDatabase } from '#main/core/database.ts'
import { migrateStores } from '#main/shell/migrations.ts'
import type { Brand } from '#shared/brands.ts'
import { fallbackProposals } from '#shared/pattern-proposals.ts'
import { moodImage } from '../support/brands.ts'
import { openStudioWindow, privateFolder, type StudioWindow } from './support/studio-window.ts'

const [home, elsewhere] = [privateFolder(), privateFolder()]

async function openWindow(context: TestContext, dataFolder: string): Promise<StudioWindow> {
  const studio = await openStudioWindow({ dataFolder })
  context.after(() => studio.close())
  return studio
}

/** For what no window asks for yet: the stores themselves, on the studio's own data. */
function inDataFolder<T>(userData: string, work: () => T): T {
  setAppEnvironment({ userData, version: '1.0.0', packaged: true })
  try {
    return work()
  } finally {
    closeDatabase()
  }
}

async function readBrand({ page }: StudioWindow, id: string): Promise<Brand> {
  const answer = await page.evaluate((brandId) => window.appBridge.getBrand(brandId), id)
  assert.ok(answer.ok, JSON.stringify(answer))
  return answer.brand
}

const LOGO =
  '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 90 90"><path d="M45 5L85 85H5Z" fill="#14532d"/></svg>'
const COLORS = [
  { hex: '#14532d', name: 'Fern', role: 'dominant' },
  { hex: '#e9c46a', name: 'Rye', role: 'accent' },
] as const

test('a brand comes whole through a crash and on to another installation', async (context) => {
  const studio = await openWindow(context, home)
  const picture = await sharp({ create: { width: 60, height: 40, channels: 3, background: '#e9c46a' } })
    .png()
    .toBuffer()
  const created = await createBrand(studio, picture.toString('base64'))
  inDataFolder(home, () => {
    const [parent, child] = fallbackProposals(COLORS, 'en', 7).map((proposal, index) => ({
      ...proposal,
      id: `pattern-${index}`,
      brandId: created.id,
      parentId: index === 0 ? null : 'pattern-0',
      source: 'ai' as const,
      generatorVersion: 3,
    }))
    assert.ok(parent && child)
    insertBrandPatterns([parent, child])
    setBrandPatternSelection(created.id, [child.id])
    setBrandStatus(created.id, 'images_pending')
  })
  const before = await readBrand(studio, created.id)
  studio.process.kill('SIGKILL')
  await studio.ended

  const next = await openWindow(context, home)
  const settled = await readBrand(next, created.id)
  const error = 'Generation was interrupted when the app closed.'
  const [first, ...others] = before.moodImages ?? []
  assert.deepEqual(settled, {
    ...before,
    status: 'done',
    moodImages: [{ ...first, status: 'failed', fileName: null, error }, ...others],
    updatedAt: settled.updatedAt,
  })
  await next.close()

  // A pack carries the record as JSON, and its files beside it.
  const snapshot = inDataFolder(home, () => JSON.stringify(getBrandSnapshot(created.id)))
  cpSync(join(home, 'media'), join(elsewhere, 'media'), { recursive: true })
  const { id } = inDataFolder(elsewhere, () => {
    runMigrations(migrateStores)
    return insertBrandFromSnapshot(JSON.parse(snapshot), { nameSuffix: '(imported)' })
  })
  const other = await openWindow(context, elsewhere)
  const arrived = await readBrand(other, id)
  const [parent, child] = arrived.patterns
  assert.deepEqual([child?.parentId, arrived.patternSelection], [parent?.id, [child?.id]])
  const own = { id, name: 'Rye & Fern (imported)', updatedAt: arrived.updatedAt }
  const patterns = settled.patterns.map((pattern, index) => {
    const { id: newId, brandId, parentId, createdAt } = arrived.patterns[index] ?? pattern
    return { ...pattern, id: newId, brandId, parentId, createdAt, recipe: { ...pattern.recipe, logo: null } }
  })
  const expected = { ...settled, ...own, patterns, patternSelection: arrived.patternSelection }
  assert.deepEqual(arrived, expected)
  const files = [arrived.logoFileName, arrived.logoSvgFileName, arrived.moodImages?.[1]?.fileName]
  const found = await other.page.evaluate(
    (names) => Promise.all(names.map((name) => window.appBridge.mediaFileExists(name ?? ''))),
    files,
  )
  assert.deepEqual(
    found.map(({ exists }) => exists),
    [true, true, true],
  )
})

/** As the brand screens do: files first, then the brief, then what was made from it. */
async function createBrand({ page }: StudioWindow, picture: string): Promise<Brand> {
  const board = [
    moodImage('drawing', { status: 'processing', fileName: null, department: 'L', slot: 2 }),
    moodImage('finished', { hero: true, department: 'A', slot: 1, kind: 'identity', useLogo: true }),
  ]
  const answer = await page.evaluate(
    async ({ logo, bytes, colors, moodImages }) => {
      const { appBridge } = window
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
      return appBridge.updateBrand(brief.brand.id, {
        logoFileName: saved.fileName,
        logoSvgFileName: saved.logoSvgFileName,
        logoVariants: { negative: negative.fileName },
        colors: [...colors],
        fonts: [{ family: 'Lora', category: 'serif', source: 'google', reason: 'Warm' }],
        moodImages: moodImages.map((image) =>
          image.fileName ? { ...image, fileName: photo.fileName } : image,
        ),
        imagePrompts: [{ title: 'Table', prompt: 'Crumbs in low sun' }],
        description: 'Low morning sun on dark crust.',
      })
    },
    { logo: LOGO, bytes: picture, colors: COLORS, moodImages: board },
  )
  assert.ok(answer.ok, JSON.stringify(answer))
  return answer.brand
}
