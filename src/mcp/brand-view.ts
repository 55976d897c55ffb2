/*
 * Turns a brand record into what an assistant is told: a cut-down view of it, and one sentence on
 * who has to act next. Both work from the record passed in and keep nothing. The sentence comes
 * from tests in a fixed order: a choice open to the user, running work, a failure, a finished
 * brand, then an incomplete brief.
 */
import { retryOf } from '#shared/brands/brand-retry.ts'
import { type Brand, type BuildReview, isBrandBusy, isBuildReview } from '#shared/brands/brands.ts'
import { isRecord } from '#shared/records.ts'

/** What an assistant needs of a brand. The whole record holds drawings and plans that would fill its memory. */
export function describeBrand(brand: Brand) {
  // Entries of colors, fonts and board are rebuilt member by member, so that whatever else they
  // carry stays out. A list that is missing becomes null, because JSON would drop an undefined
  // member without a trace.
  return {
    id: brand.id,
    name: brand.name,
    status: brand.status,
    generationError: brand.generationError,
    buildStage: brand.buildState?.stage ?? null,
    companyDescription: brand.companyDescription,
    industry: brand.industry,
    targetAudience: brand.targetAudience,
    language: brand.language,
    ageRange: brand.ageRange,
    preferredColors: brand.preferredColors,
    avoidList: brand.avoidList,
    sliders: brand.sliders,
    archetype: brand.archetype,
    typographyStyle: brand.typographyStyle,
    imageryStyle: brand.imageryStyle,
    imageryNote: brand.imageryNote,
    patternMode: brand.patternMode,
    logoFileName: brand.logoFileName,
    logoVariants: brand.logoVariants,
    referenceFileNames: brand.referenceFileNames,
    products: brand.productShots,
    summary: brand.brandSummary,
    colors: brand.colors?.map(({ hex, name, role }) => ({ hex, name, role })) ?? null,
    fonts:
      brand.fonts?.map(({ family, body, selected }) => ({ family, body: body?.family, selected })) ?? null,
    board:
      brand.moodImages?.map(({ title, status, fileName, error }) => ({ title, status, fileName, error })) ??
      null,
  }
}

/**
 * Typed over every review stage, so the compiler asks for words as soon as a stage is added.
 */
const USER_CHOOSES: Record<BuildReview, string> = {
  palette_review: 'a palette',
  logo_review: 'a logo',
  patterns_review: 'patterns',
}

/** Work that ends by itself: nobody has to choose anything. */
export function isBeingBuilt(brand: Brand): boolean {
  // A build that has stopped for a choice doesn't count, so get_brand with wait returns then
  // instead of waiting for the user.
  return isBrandBusy(brand) && !isBuildReview(brand.buildState?.stage)
}

/** Who has to act, and how. */
export function nextStep(brand: Brand, completeness: unknown): string {
  const stage = brand.buildState?.stage
  if (isBuildReview(stage)) {
    return `Next: the user chooses ${USER_CHOOSES[stage]} in Lunet's window, which shows the proposals now. Tell them, and look again with get_brand when they have chosen.`
  }
  if (isBeingBuilt(brand)) return 'Next: Lunet is making it. get_brand with wait true follows it.'
  const { status, generationError } = brand
  const retry = retryOf(brand)
  // Only status error can be continued with build_brand. With another status, a retry is left to
  // the window, and without one nothing was lost.
  const goesOn = status === 'error' && retry !== null
  if (generationError || goesOn) {
    // Brands that came from elsewhere don't know why.
    const reason = generationError ? `: ${generationError}` : '.'
    const wayOn = goesOn
      ? 'build_brand goes on from there, as "Try again" in the window does'
      : retry
        ? 'the window offers to try again'
        : 'the brand is as it was'
    return `The last work on it failed${reason} Tell the user; ${wayOn}.`
  }
  if (status !== 'draft') return 'The brand is finished and can be used for images and posts.'
  // Anything but a record counts as nothing known: `ready` and `missing` are undefined then, and
  // the last line falls back to going on with the brief.
  const { ready, missing } = isRecord(completeness) ? completeness : {}
  if (ready === true) return 'Next: build_brand, if the user agrees to the cost.'
  return `Next: ${Array.isArray(missing) ? missing.join(' ') : 'go on with the brief.'}`
}
