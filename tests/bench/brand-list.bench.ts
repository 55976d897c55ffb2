/*
 * Measures the list of brands against the least work it could be made of: selecting the rows and
 * parsing their JSON. It fills a test database with 200 brands that have texts, colors, pictures,
 * a board plan, a build state and patterns, then times both ways of reading it. The stores are
 * migrated before the first brand is written, and the studio is closed after the last reading.
 */
import { insertBrandPatterns } from '#main/brands/brand-patterns.ts'
import { createBrand, listBrands, updateBrand } from '#main/brands/brand-store.ts'
import { setBrandBoardPlan, setBrandBuildState } from '#main/brands/brand-writers.ts'
import { writeProductAnalysis } from '#main/brands/product-shots.ts'
import { getDatabase, inTransaction } from '#main/core/database/database.ts'
import { composeBoardPlan, fallbackClassification } from '#shared/brands/board/board-plan.ts'
import { fallbackProposals } from '#shared/brands/patterns/pattern-proposals.ts'
import { migrateBrandStores, moodImage } from '../support/brands.ts'
import { openTestStudio } from '../support/studio.ts'
import { medianMs, report } from './limits.ts'

const studio = openTestStudio()
migrateBrandStores()
// One transaction around all the brands spares a commit for each of the many writes.
inTransaction(() => {
  for (let index = 0; index < 200; index += 1) storeFullBrand(index)
})
report(
  'the list of 200 full brands, against reading and parsing their rows alone',
  medianMs(listBrands) / medianMs(readRows),
  2.5,
)
studio.close()

/**
 * Values come back from SQLite as plain text, so a column counts as JSON if it starts with a
 * bracket or a brace. Numbers, nulls and ordinary text pass through as they are. A text that
 * merely began with a bracket would make the parsing throw, which is why the sample texts here
 * start with a letter.
 */
function readRows(): unknown[] {
  const parse = (value: unknown) =>
    typeof value === 'string' && /^[[{]/.test(value) ? JSON.parse(value) : value
  return getDatabase()
    .prepare('SELECT * FROM brands')
    .all()
    .map((row) => Object.values(row).map(parse))
}

/** As it stands after its build and two later batches. */
function storeFullBrand(index: number): void {
  // 58 characters with the space at the end, so that repeats join into sentences. Twenty of them
  // make a company description of 1160 characters, and the prompts of the 20 mood images come to
  // 17,400 for each brand.
  const text = 'A bakery on the corner that opens before the street does. '
  // The brand's index is part of the name, as in 7-1.png, so that no two brands share a product
  // analysis.
  const productFileNames = [1, 2, 3].map((photo) => `${index}-${photo}.png`)
  const { id } = createBrand({
    name: `Brand ${index}`,
    companyDescription: text.repeat(20),
    productFileNames,
    preferredColors: ['#102040', '#e76f51'],
    preferredFonts: { family: 'Lora' },
  })
  for (const name of productFileNames) {
    writeProductAnalysis(name, { name, description: text.repeat(8), modelId: 'a/b', version: 2 })
  }
  // The position becomes the first hex digit, from #002040 to #302040. That holds for up to ten
  // roles; an eleventh would give seven digits.
  const colors = ['dominant', 'secondary', 'accent', 'supporting'].map((role, shade) => ({
    hex: `#${shade}02040`,
    name: role,
    role,
  }))
  const logic = text.repeat(4)
  updateBrand(id, {
    colors,
    fonts: ['Inter', 'Lora', 'Karla'].map((family) => ({ family, reason: text })),
    description: text.repeat(10),
    brandSummary: text.repeat(6),
    creativePlatform: {
      centralIdea: logic,
      signatureDevice: logic,
      photographicSignature: logic,
      colorLogic: logic,
      typographyRole: logic,
      humanEnergy: logic,
    },
    moodImages: Array.from({ length: 20 }, (_, image) => moodImage(`${image}`, { prompt: text.repeat(15) })),
  })
  // The const assertion makes the empty list of products readonly, so the call below puts a fresh
  // one in its place.
  const facts = { medium: 'photographic', hasLogo: true, products: [], ownPatterns: false } as const
  const classification = fallbackClassification()
  setBrandBoardPlan(id, composeBoardPlan({ ...facts, products: [] }, classification, 'build', 12))
  setBrandBuildState(id, {
    mode: 'guided',
    stage: 'complete',
    paletteProposals: [],
    selectedPaletteId: null,
    logoCandidates: [],
    selectedLogoCandidateId: null,
    error: null,
    startedAt: 1,
    updatedAt: 1,
  })
  // The proposals carry no link to a brand, so each gets one here, with an id made of the brand's
  // id and its position, which keeps ids apart across brands.
  insertBrandPatterns(
    fallbackProposals([{ hex: '#102040', name: 'Night', role: 'dominant' }], 'en', index).map(
      (proposal, pattern) => ({
        ...proposal,
        id: `${id}-${pattern}`,
        brandId: id,
        parentId: null,
        source: 'ai',
        generatorVersion: 3,
      }),
    ),
  )
}
