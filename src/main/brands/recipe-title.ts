import type { Brand } from '#shared/brands/brands.ts'

/** The title under which the log lists what was made for a brand. */
export function brandRecipeTitle({ name }: Pick<Brand, 'name'>, untitled: string): string {
  return name ? `Brand: ${name}` : untitled
}
