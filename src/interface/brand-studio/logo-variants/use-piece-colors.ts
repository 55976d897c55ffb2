import { ref } from 'vue'
import { createEditHistory } from '#interface/base/edit-history.ts'
import type { BrandColor } from '#shared/brands/brand-colors.ts'
import { resolveOpaqueSocialColor } from '#shared/social/social-colors.ts'
import { SOCIAL_COLOR_TOKENS, type SocialColor } from '#shared/social/social-template.ts'
import { pieceColors } from './logo-pieces.ts'

const MAX_STEPS = 50
/** A drag through the colours is one step back, as long as the pointer doesn't rest. */
const STEP_PAUSE_MS = 700
const FIRST_COLOR: SocialColor = 'ink'

/** The colour of each piece of a logo, and the way back. Palette colours are kept by their role. */
export function usePieceColors(palette: () => readonly BrandColor[]) {
  const colors = ref<SocialColor[]>([])
  const history = createEditHistory<SocialColor[]>({ maxSteps: MAX_STEPS, pauseMs: STEP_PAUSE_MS })

  /** `stored` is the drawing that the colours are taken from again. */
  function start(pieces: number, stored = ''): void {
    const known = pieceColors(stored)
    colors.value = Array.from({ length: pieces }, (_piece, number) => referenceTo(known[number]))
    history.forget()
  }

  /** Goes on with colours that were chosen earlier, as one step; answers whether they fit the logo. */
  function resume(chosen: unknown): boolean {
    const fits = Array.isArray(chosen) && chosen.length === colors.value.length
    if (!fits || !chosen.every((color) => typeof color === 'string')) return false
    if (chosen.some((color, piece) => color !== colors.value[piece])) {
      history.record(colors.value)
      colors.value = chosen
    }
    return true
  }

  function referenceTo(hex: string | undefined): SocialColor {
    const color = hex?.toLowerCase()
    if (!color) return FIRST_COLOR
    return (
      SOCIAL_COLOR_TOKENS.find(
        (token) => resolveOpaqueSocialColor(token, palette()).toLowerCase() === color,
      ) ?? color
    )
  }

  /** What the pieces have in common, else the colour of the first. */
  function colorOf(pieces: readonly number[]): { color: SocialColor; mixed: boolean } {
    const color = colors.value[pieces[0] ?? 0] ?? FIRST_COLOR
    return { color, mixed: pieces.some((piece) => colors.value[piece] !== color) }
  }

  function paint(pieces: ReadonlySet<number>, color: SocialColor): void {
    const painted = colors.value.map((own, piece) => (pieces.has(piece) ? color : own))
    if (painted.every((own, piece) => own === colors.value[piece])) return
    history.record(colors.value, color.startsWith('#') ? 'custom' : '')
    colors.value = painted
  }

  return {
    colors,
    start,
    resume,
    colorOf,
    paint,
    canUndo: history.canUndo,
    canRedo: history.canRedo,
    undo: () => {
      colors.value = history.undo(colors.value) ?? colors.value
    },
    redo: () => {
      colors.value = history.redo(colors.value) ?? colors.value
    },
  }
}
