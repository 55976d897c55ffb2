/*
 * Writes the form of a new brand to storage under one key and reads it back as a complete form. An
 * empty object stands for nothing kept: saving an untouched form and forgetting both write it, and
 * reading answers it with null.
 */
import { readStored, store } from '#interface/base/kept-twice.ts'
import {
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
import { type BrandForm, changesSince, emptyBrandForm } from './brand-form.ts'

// What was typed for a new brand waits in the browser's storage until the brand is stored, whatever page or end of the
// window comes between.

const KEY = 'vellumtide.newBrand.v1'

/** Null when nothing was typed. */
export function readUnfinishedBrief(): BrandForm | null {
  const kept = readStored(KEY)
  if (Object.keys(kept).length === 0) return null
  const text = (field: keyof BrandForm) => textOrEmpty(kept[field])
  // Needed twice: as a field of the form, and to score an archetype when none was kept.
  const sliders = normalizeSliders(kept['sliders'])
  return {
    name: text('name'),
    companyDescription: text('companyDescription'),
    description: text('description'),
    preferredColors: normalizePreferredColors(kept['preferredColors']),
    referenceFileNames: normalizeReferenceNames(kept['referenceFileNames']),
    productFileNames: normalizeReferenceNames(kept['productFileNames']),
    logoFileName: text('logoFileName'),
    logoSvgFileName: text('logoSvgFileName'),
    sliders,
    typographyStyle: normalizeTypography(kept['typographyStyle']),
    preferredFonts: sanitizePreferredFonts(kept['preferredFonts']),
    illustrationLevel: normalizeIllustrationLevel(kept['illustrationLevel']),
    imageryNote: text('imageryNote'),
    patternMode: kept['patternMode'] === 'suggest' ? 'suggest' : 'none',
    archetype: text('archetype') || scoreArchetypes(sliders).primary,
    targetAudience: text('targetAudience'),
    ageRange: normalizeAgeRange(kept['ageRange']),
    industry: text('industry'),
    avoidList: text('avoidList'),
  }
}

export function keepUnfinishedBrief(form: BrandForm): void {
  // It follows the sliders by itself.
  const { archetype: _, ...typed } = changesSince(emptyBrandForm(), form)
  // With a name typed, the whole form is stored, archetype included, not just the differences.
  // Once the name is cleared again, {} replaces what was kept.
  store(KEY, Object.keys(typed).length > 0 ? form : {})
}

export function forgetUnfinishedBrief(): void {
  store(KEY, {})
}
