import { failureSentence } from '../failures.ts'
import { isRecord, oneOf } from '../records.ts'
import { analysisText } from './analysis-texts.ts'
import { parsePalette } from './style-palette.ts'
import type { StyleDna, StyleType } from './styles.ts'

export const STYLE_MIN_IMAGES = 3
export const STYLE_MAX_IMAGES = 9
export const STYLE_SUMMARY_MAX_CHARS = 200
export const STYLE_FOCUS_MAX_CHARS = 3000
export const STYLE_DIRECTIVE_MAX_CHARS = 700
export const STYLE_COMPOSITION_MAX_CHARS = 200
/** The error of a style whose making was cut short by the studio's end. */
export const STYLE_INTERRUPTED = failureSentence('styles.errors.interrupted')

const STYLE_TYPES: readonly StyleType[] = ['illustration', 'photo', '3d', 'mixed']
const TRAIT_MAX = 400
const MOTIF_MAX = 60
const MOTIFS_MAX = 12

/**
 * What a set of images has in common, from a model or another installation; null without a palette. A palette that
 * was stored here has its order and shares: `readColours` leaves them as they are.
 */
export function parseDna(value: unknown, readPalette = parsePalette): StyleDna | null {
  if (!isRecord(value)) return null
  const palette = readPalette(value['palette'])
  if (palette.length === 0) return null
  const trait = (key: keyof StyleDna) => analysisText(value[key], TRAIT_MAX)
  const motifs = Array.isArray(value['recurringMotifs']) ? value['recurringMotifs'] : []
  return {
    type: oneOf(value['type'], STYLE_TYPES, 'illustration'),
    medium: trait('medium'),
    rendering: trait('rendering'),
    line: trait('line'),
    edges: trait('edges'),
    shading: trait('shading'),
    lighting: trait('lighting'),
    palette,
    valueSaturation: trait('valueSaturation'),
    texture: trait('texture'),
    detailDensity: trait('detailDensity'),
    shapeLanguage: trait('shapeLanguage'),
    composition: trait('composition'),
    camera: trait('camera') || null,
    influences: trait('influences'),
    mood: trait('mood'),
    varies: trait('varies'),
    recurringMotifs: motifs
      .map((motif) => analysisText(motif, MOTIF_MAX))
      .filter(Boolean)
      .slice(0, MOTIFS_MAX),
  }
}
