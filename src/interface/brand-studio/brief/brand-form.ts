import type { BrandBrief, BrandPatch } from '#bridge/brands.ts'
import {
  type ArchetypeScoring,
  type BrandSliders,
  imageryStyleForIllustrationLevel,
  NEUTRAL_SLIDERS,
  scoreArchetypes,
  type TypographyStyle,
} from '#shared/brands/brand-archetypes.ts'
import type { PreferredColor } from '#shared/brands/brand-colors.ts'
import type { AgeRange } from '#shared/brands/brand-fields.ts'
import type { FontSet } from '#shared/brands/brand-fonts.ts'
import { BRAND_MIN_DESCRIPTION_LEN, briefBlockers } from '#shared/brands/brand-text.ts'
import type { Brand } from '#shared/brands/brands.ts'
import type { PatternMode } from '#shared/brands/patterns/pattern-recipes.ts'
import { translate } from '#interface/messages.ts'

/** The brief as the user edits it: texts are never null, and nothing in it is shared with the stored brand. */
export interface BrandForm {
  name: string
  companyDescription: string
  description: string
  preferredColors: PreferredColor[]
  referenceFileNames: string[]
  productFileNames: string[]
  logoFileName: string
  logoSvgFileName: string
  sliders: BrandSliders
  typographyStyle: TypographyStyle
  preferredFonts: FontSet | null
  illustrationLevel: number
  imageryNote: string
  patternMode: PatternMode | null
  archetype: string
  targetAudience: string
  ageRange: AgeRange
  industry: string
  avoidList: string
}

export function emptyBrandForm(): BrandForm {
  return {
    name: '',
    companyDescription: '',
    description: '',
    preferredColors: [],
    referenceFileNames: [],
    productFileNames: [],
    logoFileName: '',
    logoSvgFileName: '',
    sliders: { ...NEUTRAL_SLIDERS },
    typographyStyle: 'modern',
    preferredFonts: null,
    illustrationLevel: 0,
    imageryNote: '',
    patternMode: 'none',
    archetype: 'innocent',
    targetAudience: '',
    ageRange: [15, 50],
    industry: '',
    avoidList: '',
  }
}

/** Also of a form that the page observes, which can't be cloned. */
export function copyOf<Form extends Partial<BrandForm>>(form: Form): Form {
  return JSON.parse(JSON.stringify(form))
}

/** The fields that differ. */
export function changesSince(earlier: BrandForm, form: BrandForm): Partial<BrandForm> {
  const changed = Object.entries(copyOf(form)).filter(
    ([field, value]) => JSON.stringify(value) !== JSON.stringify(earlier[field as keyof BrandForm]),
  )
  return Object.fromEntries(changed)
}

/**
 * What a form takes over of `news`, the fields that were stored from elsewhere. What the user has changed since `saved`
 * stays. Of a list both sides' changes count: what either has added is there, and what either has removed is not.
 */
export function newsFor(form: BrandForm, saved: BrandForm, news: Partial<BrandForm>): Partial<BrandForm> {
  const own = changesSince(saved, form)
  const taken = { ...news }
  for (const field of Object.keys(own) as (keyof BrandForm)[]) delete taken[field]
  for (const list of ['preferredColors', 'referenceFileNames', 'productFileNames'] as const) {
    if (own[list] && news[list]) Object.assign(taken, { [list]: joined(saved[list], own[list], news[list]) })
  }
  return copyOf(taken)
}

function joined(before: readonly unknown[], ours: readonly unknown[], theirs: readonly unknown[]): unknown[] {
  const [old, own, other] = [before, ours, theirs].map(
    (list) => new Set(list.map((item) => JSON.stringify(item))),
  )
  const kept = [...own!].filter((item) => other!.has(item) || !old!.has(item))
  const added = [...other!].filter((item) => !own!.has(item) && !old!.has(item))
  return [...kept, ...added].map((item) => JSON.parse(item))
}

export function brandFormOf(stored: Brand): BrandForm {
  const brand: Brand = JSON.parse(JSON.stringify(stored))
  const sliders = { ...NEUTRAL_SLIDERS, ...brand.sliders }
  const hasBoard = brand.buildState !== null || (brand.moodImages?.length ?? 0) > 0
  return {
    name: brand.name,
    companyDescription: brand.companyDescription,
    description: brand.description ?? '',
    preferredColors: brand.preferredColors,
    referenceFileNames: brand.referenceFileNames,
    productFileNames: brand.productShots.map(({ fileName }) => fileName),
    logoFileName: brand.logoFileName ?? '',
    logoSvgFileName: brand.logoSvgFileName ?? '',
    sliders,
    typographyStyle: brand.typographyStyle || 'modern',
    preferredFonts: brand.preferredFonts,
    illustrationLevel: brand.illustrationLevel || 0,
    imageryNote: brand.imageryNote || '',
    // A board that was made before patterns existed has never been asked.
    patternMode: brand.patternMode ?? (hasBoard ? null : 'none'),
    archetype: brand.archetype || scoreArchetypes(sliders).primary,
    targetAudience: brand.targetAudience,
    ageRange: brand.ageRange,
    industry: brand.industry,
    avoidList: brand.avoidList,
  }
}

/** Everything of the brief but the logo, which has a save of its own. */
export function briefOf(form: BrandForm, scoring: ArchetypeScoring): BrandBrief {
  const { description: _, logoFileName: _logo, logoSvgFileName: _master, ...fields } = form
  return {
    ...fields,
    name: form.name.trim() || translate('brands.untitled'),
    imageryStyle: imageryStyleForIllustrationLevel(form.illustrationLevel),
    archetypeScores: scoring.ranked,
  }
}

/** What the user has changed. An assistant may have stored something else of the brief meanwhile: that stays. */
export function editedBrief(stored: BrandForm, form: BrandForm): BrandPatch {
  const brief = briefOf(form, scoreArchetypes(form.sliders))
  const before = briefOf(stored, scoreArchetypes(stored.sliders))
  const isEdited = (field: keyof BrandBrief) => JSON.stringify(brief[field]) !== JSON.stringify(before[field])
  const edited = Object.entries(brief).filter(
    // Moved sliders choose an archetype themselves, unless one comes with them.
    ([field]) => isEdited(field as keyof BrandBrief) || (field === 'archetype' && isEdited('sliders')),
  )
  return Object.fromEntries(edited)
}

/** In the order in which the brief asks for them. */
export function missingBriefFields(form: BrandForm): (keyof BrandForm)[] {
  const blockers = briefBlockers(form).map((blocker) => (blocker === 'name' ? 'name' : 'companyDescription'))
  const others = (['industry', 'targetAudience'] as const).filter((field) => !form[field].trim())
  return [...blockers, ...others]
}

/** What the brief still lacks, in the words of the form. */
export function briefIssues(form: BrandForm): string[] {
  const issues = briefBlockers(form).map((blocker) =>
    blocker === 'name'
      ? translate('brands.brief.nameRequired')
      : translate('brands.brief.descTooShort', {
          n: form.companyDescription.trim().length,
          min: BRAND_MIN_DESCRIPTION_LEN,
        }),
  )
  if (!form.industry.trim()) issues.push(translate('brands.brief.industryLabel'))
  if (!form.targetAudience.trim()) issues.push(translate('brands.brief.audienceLabel'))
  return issues
}
