import { isFiniteNumber, isRecord } from '../records.ts'

/** A point, a direction, or a turn in radians about each axis. Figures stand with y up and face +z. */
export interface Xyz {
  x: number
  y: number
  z: number
}

export function xyz(x: number, y: number, z: number): Xyz {
  return { x, y, z }
}

export function readXyz(stored: unknown): Xyz {
  const { x, y, z } = isRecord(stored) ? stored : {}
  return xyz(finiteOr(x, 0), finiteOr(y, 0), finiteOr(z, 0))
}

/** Older documents hold some numbers as text. */
export function finiteOr(value: unknown, fallback: number): number {
  const number = typeof value === 'string' && value.trim() ? Number(value) : value
  return isFiniteNumber(number) ? number : fallback
}

export function clampFinite(value: unknown, lowest: number, highest: number): number {
  return Math.min(highest, Math.max(lowest, finiteOr(value, lowest)))
}
