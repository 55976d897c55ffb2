/*
 * Builds typed gradient, fade, frame, shadow and focus values out of input of unknown shape. Each
 * result is a new object with just the known fields, so extra properties of the input are dropped.
 * Input that is no record gives undefined, except for a frame, which is then made from the
 * defaults.
 */
import { isFiniteNumber, isRecord, numberWithin } from '../records.ts'
import { sanitizeColor } from './social-colors.ts'
import type {
  SocialFade,
  SocialFrame,
  SocialGradient,
  SocialGradientStop,
  SocialPoint,
  SocialShadow,
} from './social-template.ts'

const STOPS_MAX = 8

/** Undefined for anything that is no gradient of at least two colours. */
export function sanitizeGradient(value: unknown): SocialGradient | undefined {
  if (!isRecord(value) || !Array.isArray(value['stops'])) return undefined
  // The cut comes before unreadable stops are dropped, so entries past the eighth are never looked
  // at. Sorting comes last and works on the offsets that readStop returned: 1 and 0.4 become 0.4
  // and 1.
  const stops = value['stops']
    .slice(0, STOPS_MAX)
    .map(readStop)
    .filter((stop) => stop !== null)
    .toSorted((a, b) => a.offset - b.offset)
  // Counted after the filter: three entries of which two are unreadable give no gradient.
  if (stops.length < 2) return undefined
  if (value['type'] === 'linear') {
    return { type: 'linear', angle: numberWithin(value['angle'], 180, -360, 360), stops }
  }
  if (value['type'] !== 'radial') return undefined
  return { type: 'radial', center: readPoint(value['center'], 0, 1) ?? { x: 0.5, y: 0.5 }, stops }
}

function readStop(value: unknown): SocialGradientStop | null {
  if (!isRecord(value) || typeof value['color'] !== 'string' || !isFiniteNumber(value['offset'])) return null
  return { color: sanitizeColor(value['color'], 'accent'), offset: numberWithin(value['offset'], 0, 0, 1) }
}

export function sanitizeFade(value: unknown): SocialFade | undefined {
  if (!isRecord(value) || (value['type'] !== 'radial' && value['type'] !== 'linear')) return undefined
  const start = numberWithin(value['start'], 0.5, 0, 1)
  // A fade can't end before it starts: a start of 0.7 with an end of 0.4 gives 0.7 for both.
  const end = Math.max(start, numberWithin(value['end'], 1, 0, 1))
  return value['type'] === 'radial'
    ? { type: 'radial', start, end }
    : { type: 'linear', angle: numberWithin(value['angle'], 180, -360, 360), start, end }
}

export function sanitizeFrame(value: unknown): SocialFrame {
  const { x, y, w, h } = isRecord(value) ? value : {}
  // The height is set only when the input has a number for it, so a frame without one stays
  // without one.
  return {
    x: numberWithin(x, 0.08, -1, 1),
    y: numberWithin(y, 0.08, -1, 1),
    w: numberWithin(w, 0.6, 0.02, 3),
    ...(typeof h === 'number' && { h: numberWithin(h, 0.2, 0.005, 3) }),
  }
}

export function sanitizeShadow(value: unknown): SocialShadow | undefined {
  if (!isRecord(value)) return undefined
  const x = numberWithin(value['x'], 0, -0.15, 0.15)
  const y = numberWithin(value['y'], 0, -0.15, 0.15)
  // An offset of zero is left out of the result instead of being stored as 0.
  return {
    color: sanitizeColor(value['color'], 'ink'),
    blur: numberWithin(value['blur'], 0.02, 0, 0.25),
    ...(x !== 0 && { x }),
    ...(y !== 0 && { y }),
  }
}

/** The point that stays in view; a zoomed picture may be moved far beyond its own edges. */
export function sanitizeImageFocus(value: unknown): SocialPoint | undefined {
  return readPoint(value, -20, 20)
}

function readPoint(value: unknown, min: number, max: number): SocialPoint | undefined {
  if (!isRecord(value)) return undefined
  return { x: numberWithin(value['x'], 0.5, min, max), y: numberWithin(value['y'], 0.5, min, max) }
}
