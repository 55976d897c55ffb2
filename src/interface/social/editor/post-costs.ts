/** About what a model takes for writing or changing one layout. */
export const LAYOUT_CENTS = 10

export const IMAGE_COUNT_MAX = 4

/** Null for a post that isn't approved: its new formats are laid out later. */
export function formatsCents(count: number, approved: boolean): number | null {
  return approved && count > 0 ? count * LAYOUT_CENTS : null
}
