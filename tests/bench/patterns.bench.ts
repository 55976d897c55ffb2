/*
 * Times the building of a pattern tile for each motif, with settings chosen to make it slow,
 * against writing 75,000 numbers as text. The yardstick is measured once and shared by all motifs,
 * and each may take up to three times as long.
 */
import { PATTERN_MOTIFS, type PatternRecipe } from '#shared/brands/patterns/pattern-recipes.ts'
import { buildPatternTile } from '#shared/brands/patterns/pattern-tile.ts'
import { medianMs, report } from './limits.ts'

const recipe: PatternRecipe = {
  motif: 'dots',
  layout: 'grid',
  size: 28,
  gap: 0,
  weight: 0.3,
  rotate: 30,
  organic: 2,
  sides: 9,
  lineShape: 'wave',
  random: true,
  seed: 7,
  background: '#ffffff',
  colors: ['#102040', '#e76f51', '#2a9d8f'],
  logo: { d: 'M0 0H9V9Z', fillRule: 'nonzero', box: { x: 0, y: 0, w: 9, h: 9 } },
}

/** As many as the wildest tile is made of. */
const NUMBERS = 75_000

const writingMs = medianMs(() => {
  let text = ''
  for (let number = 0; number < NUMBERS; number += 1) text += `${(number * 0.37).toFixed(2)} `
  return text
})

// The wildest drawing of a motif is the slowest.
for (const motif of PATTERN_MOTIFS) {
  const tileMs = medianMs(() => buildPatternTile({ ...recipe, motif }))
  report(`a wild tile of ${motif} against writing ${NUMBERS} numbers`, tileMs / writingMs, 3)
}
