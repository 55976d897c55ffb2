/*
 * Turns a stored brand into its identity foundation with one model call. The brand first passes
 * through withPresentReferences, and that result, not the stored brand, feeds the prompt, the
 * attachments and the reader. The JSON answer is then checked and completed from the brand's own
 * fields: a missing description or summary, too few colors or no fonts end in a failure, whereas a
 * missing context is replaced.
 */
import { parseJsonAnswer } from '#main/spending/models/json-answer.ts'
import { type BrandColor, sanitizeBrandColors } from '#shared/brands/brand-colors.ts'
import { normalizeFontsForImport } from '#shared/brands/brand-fields.ts'
import type { FontSet } from '#shared/brands/brand-fonts.ts'
import {
  BRAND_CONTEXT_MAX_CHARS,
  BRAND_SUMMARY_MAX_CHARS,
  clipText,
  compactBrandText,
} from '#shared/brands/brand-text.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { isRecord, textOrEmpty, trimmedText } from '#shared/records.ts'
import type { GuidedIdentity } from '../build-results.ts'
import { buildUserPrompt, inspirationAttachments, withPresentReferences } from './brand-brief.ts'
import { askConceptModel } from './concept-call.ts'
import { buildIdentitySystemPrompt } from './identity-prompt.ts'

const MIN_COLORS = 4
export const FONT_OPTIONS = 3

/** The first call of every build: palette, fonts and direction out of the brief. */
export async function generateIdentityFoundation(
  stored: Brand,
  rejectedPalettes: readonly (readonly BrandColor[])[] = [],
): Promise<GuidedIdentity> {
  const brand = await withPresentReferences(stored)
  const content = await askConceptModel(brand, {
    system: buildIdentitySystemPrompt(),
    user: buildUserPrompt(brand) + rejectedPalettesBlock(rejectedPalettes),
    attachments: inspirationAttachments(brand),
    preferWeb: true,
    logPrompt: `Brand identity: ${brand.name || 'untitled'}`,
    taskLabel: rejectedPalettes.length > 0 ? 'Brand palette reroll' : 'Brand identity',
    untitled: 'Brand identity',
  })
  return readFoundation(parseJsonAnswer(content), brand)
}

function rejectedPalettesBlock(palettes: readonly (readonly BrandColor[])[]): string {
  if (palettes.length === 0) return ''
  // Numbered from 1, a palette of two colors reads "1. #112233, #445566"; names and roles stay
  // out.
  const lines = palettes.map(
    (colors, index) => `${index + 1}. ${colors.map((color) => color.hex).join(', ')}`,
  )
  return `\n\nREJECTED PALETTES — do not repeat or closely imitate these combinations:\n${lines.join('\n')}`
}

function readFoundation(answer: unknown, brand: Brand): GuidedIdentity {
  // An answer that isn't an object counts as an empty one and so fails at the check of the two
  // texts.
  const given = isRecord(answer) ? answer : {}
  const description = compactBrandText(textOrEmpty(given['description']))
  const brandSummary = compactBrandText(textOrEmpty(given['brandSummary']), BRAND_SUMMARY_MAX_CHARS)
  if (!description || !brandSummary) {
    throw failure('errors.brand.identity')
  }
  const colors = sanitizeBrandColors(given['colors'])
  const options = sanitizeFonts(given['fonts'])
  // All of them or none: the user chooses between three.
  const complete = options.length === FONT_OPTIONS ? options : []
  // Fonts fixed by the user win over suggestions. Without them, two usable suggestions become an
  // empty list, and the check below throws with fonts: 0.
  const fonts = brand.preferredFonts ? [brand.preferredFonts] : complete
  if (colors.length < MIN_COLORS || fonts.length === 0) {
    throw failure('errors.brand.foundation', { colors: colors.length, fonts: fonts.length })
  }
  // A language stated on the brand outranks the one that the model reports.
  return {
    language: trimmedText(brand.language) ?? trimmedText(given['language']),
    colors,
    brandContext: clipText(textOrEmpty(given['brandContext']), BRAND_CONTEXT_MAX_CHARS) || contextOf(brand),
    description,
    brandSummary,
    fonts,
  }
}

/** The typefaces that a model suggests. */
export function sanitizeFonts(value: unknown): FontSet[] {
  // The cut follows the normalising, so four usable suggestions still give a complete set of
  // three.
  return normalizeFontsForImport(value).slice(0, FONT_OPTIONS)
}

/**
 * Serves when the model gave no context: blank fields drop out, and null is returned when nothing
 * remains.
 */
function contextOf({ companyDescription, industry, targetAudience }: Brand): string | null {
  const known = [companyDescription, industry, targetAudience].filter((text) => text.trim())
  return clipText(known.join(' · '), BRAND_CONTEXT_MAX_CHARS) || null
}
