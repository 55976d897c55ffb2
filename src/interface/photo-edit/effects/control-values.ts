/*
 * Turns the numbers of effect controls into the short texts shown for them, with one formatter per
 * range format.
 */
import type { MixerSlot, RangeFormat } from '#shared/photo-edit/shader-effects.ts'

const FORMATS: Record<RangeFormat, (value: number) => string> = {
  int: String,
  fixed2: (value) => value.toFixed(2),
  percent: (value) => `${Math.round(100 * value)}%`,
  deg: (value) => `${value}°`,
  // Rounds before the sign is chosen: 0.4 becomes "0", not "+0", and 2.6 becomes "+3".
  signed: (value) => withSign(Math.round(value)),
  ev: (value) => `${value > 0 ? '+' : ''}${value.toFixed(2)} EV`,
}

export function controlValueText(format: RangeFormat, value: number): string {
  return FORMATS[format](value)
}

export function spanText(from: number, to: number): string {
  return `${FORMATS.percent(from)}–${FORMATS.percent(to)}`
}

export function mixerValueText(channel: MixerSlot['channel'], value: number): string {
  // The `Key` channel shows a plain percentage; the others show a signed number.
  return channel === 'Key' ? `${value}%` : withSign(value)
}

function withSign(value: number): string {
  return value > 0 ? `+${value}` : String(value)
}
