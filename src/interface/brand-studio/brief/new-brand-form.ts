/*
 * Keeps the form of a brand that isn't stored yet, and turns untyped stored fields back into a
 * complete form. The brief asks isBegun before it calls open, since that decides whether it
 * resumes at a later step. It calls drop once the brand has been created.
 */
import { unsentForms } from '#interface/base/unsent-forms.ts'
import {
  NEUTRAL_SLIDERS,
  normalizeIllustrationLevel,
  normalizeSliders,
  scoreArchetypes,
} from '#shared/brands/brand-archetypes.ts'
import { normalizePreferredColors } from '#shared/brands/brand-colors.ts'
import {
  normalizeAgeRange,
  normalizeReferenceNames,
  normalizeTypography,
  sanitizePreferredFonts,
} from '#shared/brands/brand-fields.ts'
import { textOrEmpty } from '#shared/records.ts'
import { type BrandForm, emptyBrandForm } from './brand-form.ts'

const newBrands = unsentForms<BrandForm>('newBrand', readForm)

/** What is told of a new brand. It waits until the brand is stored. */
export const newBrandForm = {
  isBegun: (): boolean => newBrands.waits(''),
  open: (): BrandForm =>
    newBrands.open('', () => ({
      ...emptyBrandForm(),
      // It follows the sliders by itself.
      archetype: scoreArchetypes(NEUTRAL_SLIDERS).primary,
    })),
  // A refused creation returns before this is called, so the typed form survives for another try.
  drop: (): void => newBrands.drop(''),
}

/**
 * Nothing about the stored record is taken for granted: each field passes a normalizer or a
 * fallback. A patternMode other than 'suggest' becomes 'none', so null doesn't survive.
 */
function readForm(stored: Record<string, unknown>): BrandForm {
  const text = (field: keyof BrandForm) => textOrEmpty(stored[field])
  // Normalized before the rest, because a form without an archetype gets the primary one scored
  // from these sliders.
  const sliders = normalizeSliders(stored['sliders'])
  return {
    name: text('name'),
    companyDescription: text('companyDescription'),
    description: text('description'),
    preferredColors: normalizePreferredColors(stored['preferredColors']),
    referenceFileNames: normalizeReferenceNames(stored['referenceFileNames']),
    productFileNames: normalizeReferenceNames(stored['productFileNames']),
    logoFileName: text('logoFileName'),
    logoSvgFileName: text('logoSvgFileName'),
    sliders,
    typographyStyle: normalizeTypography(stored['typographyStyle']),
    preferredFonts: sanitizePreferredFonts(stored['preferredFonts']),
    illustrationLevel: normalizeIllustrationLevel(stored['illustrationLevel']),
    imageryNote: text('imageryNote'),
    patternMode: stored['patternMode'] === 'suggest' ? 'suggest' : 'none',
    archetype: text('archetype') || scoreArchetypes(sliders).primary,
    targetAudience: text('targetAudience'),
    ageRange: normalizeAgeRange(stored['ageRange']),
    industry: text('industry'),
    avoidList: text('avoidList'),
  }
}
