/*
 * Finds the picture address for a recipe card from two sources: the address that the caller passes
 * along, then a fixed table from recipe ids to bundled images. Null means that neither has one, so
 * the caller must be ready to show a recipe without a picture.
 */
import brand from './thumbs/brand.webp'
import character from './thumbs/character.webp'
import cutout from './thumbs/cutout.webp'
import dither from './thumbs/dither.webp'
import glass from './thumbs/glass.webp'
import grade from './thumbs/grade.webp'
import led from './thumbs/led.webp'
import lineArt from './thumbs/line-art.webp'
import logoMaker from './thumbs/logo-maker.webp'
import mockups from './thumbs/mockups.webp'
import reposer from './thumbs/reposer.webp'
import style from './thumbs/style.webp'
import threshold from './thumbs/threshold.webp'
import upscale from './thumbs/upscale.webp'

/** The pictures of the recipes that come with the studio. */
const RECIPE_THUMBS: Record<string, string> = {
  'bw-line-art': lineArt,
  'mockup-maker': mockups,
  'logo-maker': logoMaker,
  'bundled-brand': brand,
  'bundled-character': character,
  'bundled-reposer': reposer,
  'bundled-style': style,
  'bundled-cutout': cutout,
  'bundled-cutout-board': cutout,
  'bundled-upscale': upscale,
  'bundled-glass': glass,
  'bundled-dither': dither,
  'bundled-led': led,
  'bundled-threshold': threshold,
  'bundled-grade': grade,
}

/** `pictureAddress` is the recipe's own picture, where it has one. */
export function recipeThumbSrc(recipeId: string, pictureAddress?: string | null): string | null {
  // An empty string counts as no picture, just like null, and leads on to the table.
  if (pictureAddress) return pictureAddress
  // The own-property check keeps an id such as `constructor` from picking up what plain objects
  // inherit.
  return Object.hasOwn(RECIPE_THUMBS, recipeId) ? (RECIPE_THUMBS[recipeId] ?? null) : null
}
