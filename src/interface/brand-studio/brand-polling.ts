/** How often a screen asks for a brand that models work on: only its end is announced. */
export const BRAND_POLL_MS = 3000
