/*
 * Describes to a model whose post it is designing: facts, language, palette, typefaces and logo,
 * as a list of prompt lines. One builder serves posts with a brand, the other those without, and
 * both share the lines for the palette and the description of a face. Parts without data are left
 * out, but the logo is always mentioned, since the art direction refers to it. The frame for the
 * mark is worked out for one canvas, so the format has to be the one that the rest of the prompt
 * is written for.
 */
import { type BrandColor, brandInk, brandPaper } from '#shared/brands/brand-colors.ts'
import { type FontFace, selectedFontSet, setBody, setHeading } from '#shared/brands/brand-fonts.ts'
import { buildBrandFacts } from '#shared/brands/brand-prompts.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { isUploadedLogoFile } from '#shared/generation/generation-rules.ts'
import type { SocialLook } from '#shared/social/social-look.ts'
import { uploadedLogoGround } from '../writing/brand-mark.ts'
import { socialCanvasFor } from './art-direction.ts'

/** Whose post it is. Ask for the logo's aspect first: it also measures on what ground an uploaded logo reads. */
export function buildSocialBrandBlock(
  brand: Brand,
  logoAspect: number | null,
  format?: string | null,
): string[] {
  const { language, colors, logoSvgFileName } = brand
  // Can come back empty; the typeface lines are then left out instead of naming a face that the
  // brand doesn't have.
  const fonts = selectedFontSet(brand.fonts)
  return [
    'THE BRAND',
    buildBrandFacts(brand),
    ...(language ? [`Language for every word of copy: ${language}.`] : []),
    ...paletteLines(colors ?? []),
    ...(fonts ? typefaceLines(setHeading(fonts), setBody(fonts)) : []),
    '',
    logoLine(Boolean(logoSvgFileName), logoAspect, format),
    ...(logoSvgFileName ? uploadedLogoLines(brand) : []),
  ]
}

/** For a post without a brand. */
export function buildSocialLookBlock(look: SocialLook | null): string[] {
  // A missing look becomes an empty one, which leaves only the fixed lines: no palette and no
  // typefaces.
  const { colors = [], displayFont, bodyFont } = look ?? {}
  // One face may be missing while the other is set. The line still names both, so the model knows
  // what the second token will look like.
  const face = (font: FontFace | null | undefined) => (font ? describeFace(font) : 'a system sans')
  return [
    'NO BRAND',
    'This post belongs to no brand. Take audience, voice and language from the brief and from the post as it stands; its copy stays in the language that it has now.',
    ...paletteLines(colors),
    ...(displayFont || bodyFont
      ? ['', `TYPEFACES — "display" is ${face(displayFont)}; "body" is ${face(bodyFont)}.`]
      : []),
    '',
    'LOGO — there is no mark and no name. Add no logo layer, invent no name, and do not sign the post.',
  ]
}

function paletteLines(colors: readonly BrandColor[]): string[] {
  // Without colours there is no heading either, and no paper or ink, as both are derived from the
  // palette.
  if (colors.length === 0) return []
  return [
    '',
    'PALETTE — the tokens you may name, and what each one actually is:',
    ...colors.map(({ role, hex, name }) => `  ${role}: ${hex}${name ? ` — "${name}"` : ''}`),
    `  paper (lightest usable): ${brandPaper(colors)}`,
    `  ink (darkest usable): ${brandInk('dark', colors)}`,
  ]
}

function typefaceLines(display: FontFace, body: FontFace): string[] {
  // Compares the family alone. Two entries of one family with different categories still count as
  // one face, and the model is then told to make the contrast by other means.
  const isOne = display.family === body.family
  return [
    '',
    `TYPEFACES — "display" is ${describeFace(display)}; "body" is ${describeFace(body)}.${isOne ? ' They are one face: size, weight and case have to make the contrast.' : ''}`,
    "A display face with a single weight can't be made bolder, and a high-contrast serif breaks at small sizes.",
  ]
}

function describeFace({ family, category }: FontFace): string {
  return `${family} (${category})`
}

function logoLine(hasMark: boolean, aspect: number | null, format: string | null | undefined): string {
  // The aspect is ignored here, even if one was passed: without a mark there is no frame to work
  // out.
  if (!hasMark) {
    return 'LOGO — this brand has no vector mark: a logo layer would draw nothing. Sign with the name as a kicker.'
  }
  const choice =
    'LOGO — this brand has a vector mark. Sign with it, or with the name as a kicker: one or the other.'
  // The aspect is unknown, so no ratio is stated. The model is only asked to keep the surroundings
  // clear, because the mark may not fill its frame.
  if (aspect === null) return `${choice} Keep whatever lies behind it clear of the edges of its frame.`
  // Converts the mark's real aspect into fractions of the canvas. A mark 3 times as wide as tall,
  // on a canvas with ratio 1.25, needs w = 3.75 × h: with h = 0.1 that is 0.375 of the width, or
  // 405 by 135 pixels on 1080 by 1350.
  const frameAspect = (aspect * socialCanvasFor(format).ratio).toFixed(2)
  return `${choice} The mark is ${aspect.toFixed(2)} times as wide as it is tall, so on this canvas its frame must be w = ${frameAspect} × h. Choose one side and derive the other.`
}

/** In which versions the mark exists, and where one that keeps its own colours can stand. */
export function uploadedLogoLines({
  logoSvgFileName,
  logoVariants,
}: Pick<Brand, 'logoSvgFileName' | 'logoVariants'>): string[] {
  // Brands without variants fall through to empty defaults, so the coloured lines stay empty and
  // no second version is offered.
  const { colored = [], names = {}, negative } = logoVariants ?? {}
  // The file name stands in quotes because the model has to repeat it exactly as the "variant";
  // the name in brackets only helps it choose.
  const versions = colored.map((file) => `"${file}"${names[file] ? ` (${names[file]})` : ''}`)
  const coloredLines =
    versions.length > 0
      ? [
          `The mark also has ${versions.length} coloured ${versions.length === 1 ? 'version' : 'versions'} in their own colours: ${versions.join(', ')}. Set the "variant" of the logo layer to one of them where it reads on the ground, or leave "variant" out to draw the mark in its "color".`,
        ]
      : []
  // What follows holds only for a mark that was uploaded. Any other gets the coloured versions at
  // most. The check for a missing file is needed here as well, since this function is exported and
  // can be called without buildSocialBrandBlock.
  if (!logoSvgFileName || !isUploadedLogoFile(logoSvgFileName)) return coloredLines
  const ground = uploadedLogoGround(logoSvgFileName)
  const opposite = ground === 'light' ? 'dark' : 'light'
  // With a negative version "color" picks the file: "paper" for dark grounds, "ink" for light
  // ones. Without one the field has no effect, and the plate is the way to keep the mark readable
  // on the wrong ground.
  return [
    ...coloredLines,
    `The mark is the brand's own file, in its own colours. It is never recoloured, and it reads on a ${ground} ground.`,
    negative
      ? 'It has a version for the other kind of ground. Set the "color" of the logo layer to "paper" on a dark ground and to "ink" on a light one, and the app draws the right one.'
      : `Place it on a ${ground} ground only. Where it falls on a ${opposite} one, put a ${ground} plate behind it: a shape layer a little larger than its frame. Its "color" is ignored.`,
  ]
}
