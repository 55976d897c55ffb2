import cutout from './thumbs/cutout.webp'
import dither from './thumbs/dither.webp'
import glass from './thumbs/glass.webp'
import grade from './thumbs/grade.webp'
import led from './thumbs/led.webp'
import threshold from './thumbs/threshold.webp'
import upscale from './thumbs/upscale.webp'

/** The pictures of the built-in recipes. */
const RECIPE_THUMBS: Record<string, string> = {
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
  if (pictureAddress) return pictureAddress
  return Object.hasOwn(RECIPE_THUMBS, recipeId) ? (RECIPE_THUMBS[recipeId] ?? null) : null
}
