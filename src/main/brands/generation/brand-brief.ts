/*
 * Puts a brand into words and images for the models that design it. The prompt is a list of lines
 * in which whatever the brand lacks is left out, and the attachments are chosen by the same rules
 * that the lines describe, so text and images have to change together. An accepted inspiration and
 * its style sheet alter both. Files may have left the media folder, so withPresentReferences
 * should run on the brand before the prompt and attachments are made.
 */
import { hasLogoPicture } from '#main/media/brand-logos.ts'
import { mediaFileExists } from '#main/media/media-folder.ts'
import type { ChatAttachment } from '#main/spending/openrouter/chat-completion.ts'
import { BRAND_ARCHETYPES_BY_KEY, BRAND_AXES, TYPOGRAPHY_STYLES } from '#shared/brands/brand-archetypes.ts'
import { type BrandColor, preferredColorRoleLabel } from '#shared/brands/brand-colors.ts'
import { ageRangeText } from '#shared/brands/brand-fields.ts'
import { setBody, setHeading } from '#shared/brands/brand-fonts.ts'
import { type BrandMedium, brandMedium } from '#shared/brands/brand-medium.ts'
import { compactBrandText } from '#shared/brands/brand-text.ts'
import { acceptedInspiration, type Brand, inspirationMashup } from '#shared/brands/brands.ts'

/**
 * Bounds both the files attached and the number named in the prompt, so the text doesn't announce
 * more images than are sent.
 */
const BRAND_REFERENCE_ATTACH_LIMIT = 6
/** From this share on, an archetype colours the blend. */
const BLEND_MIN_PERCENT = 10
/**
 * Counts the archetypes beside the primary one.
 */
const BLENDS_MAX = 2

/**
 * The brief as the models read it. A cleaned palette in `lockedColors` takes the place of the user's wishes;
 * the established identity is what earlier steps of a build have settled.
 */
export function buildUserPrompt(
  brand: Brand,
  lockedColors: readonly BrandColor[] | null = null,
  includeEstablishedIdentity = false,
): string {
  const { name, companyDescription, industry, targetAudience, avoidList, ageRange, sliders } = brand
  const language = brand.language?.trim()
  // Each slider is shown as a share of the way to the second label: 70 reads as "first↔second:
  // 70/100", which leans to the second.
  const axes = BRAND_AXES.map(({ key, minLabel, maxLabel }) => `${minLabel}↔${maxLabel}: ${sliders[key]}/100`)
  // Missing parts come out as an empty string, null, false or undefined and are filtered out
  // before joining, so they leave no blank lines. The order carries meaning: the inspiration text
  // refers to "the imagery medium above", so the medium line has to stay ahead of it. An empty
  // locked palette counts as none, and the user's preferred colors are named instead.
  return [
    language &&
      `Brand language: ${language} — use it for every user-facing string; internal fields follow the system contract.`,
    `Brand name: ${name || '(not provided — infer a fitting tone)'}`,
    `Brand description: ${companyDescription || '(none provided)'}`,
    industry && `Industry / category: ${industry}`,
    targetAudience && `Target audience: ${targetAudience}`,
    `Target age range: ${ageRangeText(ageRange)}`,
    archetypeLine(brand),
    `Personality axes (0 = first label, 100 = second): ${axes.join('; ')}`,
    typographyPromptLine(brand),
    mediumLine(brandMedium(brand)),
    ...(includeEstablishedIdentity ? establishedIdentityLines(brand) : []),
    lockedColors?.length ? lockedPaletteLine(lockedColors) : preferredColorsLine(brand),
    avoidList && `AVOID (do not use these colors, clichés or directions): ${avoidList}`,
    ...inspirationPromptLines(brand),
    referencesLine(brand, Boolean(lockedColors?.length)),
    brand.logoFileName &&
      'A brand logo is available and will be supplied to the image generator for any logo-mockup directions.',
  ]
    .filter(Boolean)
    .join('\n')
}

function archetypeLine({ archetype: key, archetypeScores }: Brand): string {
  // A key that isn't in the table gives an empty line, which buildUserPrompt drops.
  const archetype = BRAND_ARCHETYPES_BY_KEY.get(key)
  if (!archetype) return ''
  // The scores are taken in their stored order, not sorted here. With a primary archetype and
  // others at 30, 12, 11 and 8 percent in that order, 8 is below the minimum and 11 is cut by the
  // limit, so 30 and 12 remain.
  const blends = (archetypeScores ?? [])
    .filter((score) => score.key !== key && score.percent >= BLEND_MIN_PERCENT)
    .slice(0, BLENDS_MAX)
    .map((score) => `The ${score.name} (${score.percent}%)`)
  return [
    `Brand archetype: The ${archetype.name} — ${archetype.tagline}. Express these traits: ${archetype.traits}.`,
    blends.length > 0 &&
      `The primary archetype is The ${archetype.name}, blended with ${blends.join(' and ')}.`,
    'Use this archetype (and its blend) as the primary thematic lens for color, imagery and voice.',
  ]
    .filter(Boolean)
    .join(' ')
}

export function typographyPromptLine({
  preferredFonts,
  typographyStyle,
}: Pick<Brand, 'preferredFonts' | 'typographyStyle'>): string {
  // Fonts of the user's own win over the typography style, which then isn't mentioned at all.
  if (preferredFonts) {
    const [heading, body] = [setHeading(preferredFonts), setBody(preferredFonts)].map(
      ({ family, category }) => `"${family}" (${category})`,
    )
    return `Typography: the user's own fonts, fixed. Heading ${heading}, body ${body}. Design around them and never suggest others.`
  }
  const style = TYPOGRAPHY_STYLES.find(({ value }) => value === typographyStyle)
  // A style that isn't in the list is passed on as its raw value, without label or hint.
  return `Typography preference: ${style ? `${style.label} (${style.hint})` : typographyStyle}`
}

function mediumLine({ mode, level, note }: BrandMedium): string {
  // The mode picks one of the three phrases, and the level is repeated in it, so the model sees
  // the degree as well as the kind. A level of 40 in hybrid mode reads "photo-led hybrid
  // (40/100)".
  const medium = {
    'illustration-led': `illustration-led (${level}/100); illustration owns the brand world`,
    hybrid: `photo-led hybrid (${level}/100); drawings and photographs integrate inside the same frame`,
    photographic: `photographic (${level}/100 illustration)`,
  }[mode]
  return `Imagery medium: ${medium}${note && `. Style of the artwork, in the user's words: "${note}"`}`
}

function establishedIdentityLines(brand: Brand): (string | false | null)[] {
  const { illustrationSystem, creativePlatform, brandContext, logoSummary } = brand
  // A photographic brand may still have a saved illustration system; it is kept out of the prompt,
  // where it would contradict the medium line.
  const drawn = brandMedium(brand).mode !== 'photographic'
  const direction = compactBrandText(brand.description ?? '')
  const fonts = (brand.fonts ?? []).map(({ family, category }) => `${family} (${category})`)
  // Entries may be false, null or empty here; the caller's filter removes them, so this list must
  // be spread into the prompt's lines before that filter runs.
  return [
    drawn &&
      illustrationSystem &&
      `ESTABLISHED ILLUSTRATION SYSTEM — preserve these rules exactly across new batches: ${JSON.stringify(illustrationSystem)}`,
    direction && `Saved creative direction — preserve the user's intended feel: ${direction}`,
    creativePlatform && `LOCKED CREATIVE PLATFORM: ${JSON.stringify(creativePlatform)}`,
    brandContext && `Established business context: ${brandContext}`,
    fonts.length > 0 && `Established font options: ${fonts.join(', ')}`,
    logoSummary && `Established logo summary: ${logoSummary}`,
  ]
}

function lockedPaletteLine(colors: readonly BrandColor[]): string {
  // Expects at least one color, which the caller checks; an empty list would lock the brand to no
  // colors at all. Each color reads like: primary #112233 "Ink".
  const palette = colors.map(({ role, hex, name }) => `${role} ${hex} "${name}"`).join('; ')
  return `LOCKED PALETTE — these are the only brand colors: never invent another. Identity directions may use all of them. Applied and clean directions take one dominant and at most one accent, following the color hierarchy, instead of listing every hex. ${palette}`
}

function preferredColorsLine({ preferredColors }: Brand): string {
  if (preferredColors.length === 0) return ''
  // Only the hex and the role are passed on. These are wishes that a palette is still to be built
  // around, unlike the locked palette, which takes this line's place once it exists.
  const wishes = preferredColors.map((color) => `${color.hex} (${preferredColorRoleLabel(color)})`)
  return `Colors the user asked for, with the role they intend. Every one of them is in the palette with its hex unchanged; what exceeds the four core roles is "additional": ${wishes.join(', ')}`
}

/** Nothing until the user has accepted what was read out of their images. */
export function inspirationPromptLines(brand: Pick<Brand, 'inspiration' | 'referenceFileNames'>): string[] {
  const inspiration = acceptedInspiration(brand)
  if (!inspiration) return []
  const { text } = inspiration
  // A full stop is added after the closing quote only when the text doesn't end a sentence itself:
  // "soft grain" gets one, "Soft grain." doesn't. Without it the next sentence would run on from
  // the quote.
  const look = `INSPIRATION — the look that the user approved from their own reference images, in their words: "${text}"${/[.!?…]$/.test(text) ? '' : '.'} It is the strongest signal on how this brand looks: it drives medium, finish, light, texture, form and composition, ahead of any generic reading of the sector. Only the imagery medium above outranks it: where the two differ, carry the look over into that medium. Colors are not part of it: the palette and the user's colors decide those.`
  const sheet =
    'One attached image is a 2x2 style sheet drawn from those references: a surface close-up, a light and form study, a sample subject and a framing study. Read it as style only. Never describe its sample subject; its colors are a mood hint at most.'
  // The sheet is described only when there is one, since inspirationAttachments then sends it as
  // the single image.
  return inspirationMashup(brand) ? [look, sheet] : [look]
}

function referencesLine(brand: Brand, paletteIsLocked: boolean): string {
  const count = Math.min(brand.referenceFileNames.length, BRAND_REFERENCE_ATTACH_LIMIT)
  // With a style sheet the references themselves aren't attached, so a line about them would
  // describe images that the model can't see. Nine references without a sheet are announced as
  // six.
  if (count === 0 || inspirationMashup(brand)) return ''
  const never =
    'Never reproduce the images, and never describe their subjects, people, products, logos, text or scenes.'
  // Once a look is approved, the text leads and the images only illustrate it. Without one, the
  // images are the strongest signal and the model has to read them itself.
  if (acceptedInspiration(brand)) {
    return `${count} reference image(s) are attached: the approved look was read from them. See there how it is meant, and leave their colors aside. ${never}`
  }
  // With a locked palette the images must not be asked to drive the colors again.
  const open = paletteIsLocked ? 'everything that is still open' : 'palette, fonts and visual summary'
  return `${count} reference image(s) are attached. They are the strongest signal, above any generic reading of the sector. Read them as a brand designer would: which colors dominate and in what proportion, light and contrast, texture and material, finish, era and cultural register, restraint or abundance. Distil the two or three decisions under the surface and let them drive ${open}. ${never}`
}

/** The images that go with the brief. */
export function inspirationAttachments(brand: Brand): ChatAttachment[] {
  const mashup = inspirationMashup(brand)
  // Either the sheet alone or the first references, never both. The cut takes the same number that
  // referencesLine names.
  const fileNames = mashup ? [mashup] : brand.referenceFileNames.slice(0, BRAND_REFERENCE_ATTACH_LIMIT)
  return fileNames.map((fileName) => ({ kind: 'image', fileName }))
}

/** The brand without the images that have left the media folder since: those can't be sent. */
export async function withPresentReferences(brand: Brand): Promise<Brand> {
  // Read before any file name is removed, because acceptance depends on the list of references
  // that the reading was made from.
  const accepted = acceptedInspiration(brand)
  const mashup = accepted?.mashupFileName
  const mashupIsGone = Boolean(mashup) && !(await mediaFileExists(mashup))
  const logoIsGone = brand.logoFileName !== null && !(await hasLogoPicture(brand))
  const present = await Promise.all(brand.referenceFileNames.map((name) => mediaFileExists(name)))
  // With everything in place the same object goes back; otherwise a changed copy does, and nothing
  // is written to the store.
  if (!mashupIsGone && !logoIsGone && present.every(Boolean)) return brand
  // The results of Promise.all keep the order of the names, so the index links each name to its
  // own check.
  const referenceFileNames = brand.referenceFileNames.filter((_name, index) => present[index])
  const inspiration = accepted && {
    ...accepted,
    // A reading counts only for the images that it was made from.
    sourceFileNames: referenceFileNames,
    ...(mashupIsGone && { mashupFileName: null }),
  }
  // An inspiration that wasn't accepted stays as it was. Clearing the logo's name also removes the
  // logo sentence from the prompt, so no logo is promised that can't be supplied.
  return {
    ...brand,
    referenceFileNames,
    inspiration: inspiration ?? brand.inspiration,
    ...(logoIsGone && { logoFileName: null }),
  }
}
