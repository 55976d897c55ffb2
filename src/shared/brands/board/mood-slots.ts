/** One cell shape of the brand's image board. */
export interface MoodSlot {
  /** Grid cells that the picture spans. */
  cols: number
  rows: number
  aspect: string
}

const HERO: MoodSlot = { cols: 2, rows: 2, aspect: '1:1' }
const SQUARE: MoodSlot = { cols: 1, rows: 1, aspect: '1:1' }
const PORTRAIT: MoodSlot = { cols: 1, rows: 2, aspect: '2:3' }
const LANDSCAPE: MoodSlot = { cols: 2, rows: 1, aspect: '3:2' }

export const MOOD_SLOTS: readonly MoodSlot[] = [
  HERO,
  SQUARE,
  PORTRAIT,
  LANDSCAPE,
  SQUARE,
  SQUARE,
  SQUARE,
  SQUARE,
  LANDSCAPE,
  SQUARE,
  SQUARE,
  SQUARE,
]

export const MOOD_TEMPLATE_SIZE = MOOD_SLOTS.length

/** The cell of a picture by its position on the board, from 0. A longer board repeats the template. */
export function moodSlotFor(position: number): MoodSlot {
  return MOOD_SLOTS[Math.max(0, position) % MOOD_TEMPLATE_SIZE] ?? HERO
}

/** The aspect ratio of a slot by its number, from 1. */
export function aspectForSlot(slot: number): string {
  return moodSlotFor(slot - 1).aspect
}
