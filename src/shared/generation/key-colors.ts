import type { Rgb } from '../colors.ts'

export const KEY_COLOR_NAMES = ['magenta', 'green', 'blue', 'yellow'] as const
export type KeyColorName = (typeof KEY_COLOR_NAMES)[number]

export const KEY_COLORS: Record<KeyColorName, Rgb> = {
  magenta: { r: 255, g: 0, b: 255 },
  green: { r: 0, g: 255, b: 0 },
  blue: { r: 0, g: 0, b: 255 },
  yellow: { r: 255, g: 255, b: 0 },
}

export const KEY_COLOR_HEX: Record<KeyColorName, string> = {
  magenta: '#FF00FF',
  green: '#00FF00',
  blue: '#0000FF',
  yellow: '#FFFF00',
}

/** Leaves the colour to the decision model, which looks for one that the subject doesn't wear. */
export const AUTO_KEY_COLOR = 'auto'

/** The key of cut-outs from library images. */
export const KEY_COLOR: Rgb = KEY_COLORS.magenta

export function isKeyColorName(value: unknown): value is KeyColorName {
  return KEY_COLOR_NAMES.some((name) => name === value)
}

export function normalizeKeyColorName(value: unknown): KeyColorName {
  return isKeyColorName(value) ? value : 'magenta'
}

/** Asks an image model for a background that can be keyed out afterwards. */
export function transparentBackgroundDirective(color: KeyColorName = 'magenta'): string {
  const { r, g, b } = KEY_COLORS[color]
  return [
    'CRITICAL BACKGROUND REQUIREMENT — this overrides any background, setting, scenery or environment described above.',
    `Place the subject against one perfectly flat, uniform, fully saturated ${color} background: exact RGB ${r}, ${g}, ${b} (${KEY_COLOR_HEX[color]}).`,
    `The ${color} field must be completely even — no gradient, no vignette, no texture, no pattern, no lighting falloff, and no shadow, reflection or contact shadow cast onto it.`,
    'Nothing else may appear in the frame: no floor, no horizon, no props, no scenery.',
    `Keep the whole subject inside the frame with a clear ${color} margin on all four sides, so the background surrounds it completely.`,
  ].join(' ')
}

/** For models that deliver transparency themselves. */
export const NATIVE_TRANSPARENT_DIRECTIVE =
  'BACKGROUND REQUIREMENT, overriding any background, setting or scenery described above: the subject alone on a fully transparent background, with no backdrop, floor, horizon, props or cast shadow, and the whole subject inside the frame.'
