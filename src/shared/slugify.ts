/** A part of a file's name. */
export function slugify(text: string, fallback = 'brand'): string {
  const words = text.toLowerCase().match(/[a-z0-9]+/g) ?? []
  return words.join('-') || fallback
}
