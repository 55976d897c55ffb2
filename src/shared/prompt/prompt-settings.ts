import { ASPECT_RATIO_CHOICES } from '#shared/generation/aspect-ratios.ts'
import { isRecord } from '../records.ts'

export const MAX_CANVAS_RUNS = 4

/** The value as text; a menu's item counts as its `value`. */
export function stringValue(value: unknown): string {
  const plain = plainValue(value)
  return typeof plain === 'string' ? plain : ''
}

export function normalizeAspectRatio(value: unknown): string {
  const wanted = stringValue(value)
  return ASPECT_RATIO_CHOICES.find(({ id }) => id === wanted)?.id ?? '1:1'
}

/** How often a canvas node runs its prompt. */
export function normalizeRunCount(value: unknown): number {
  const count = Number(plainValue(value))
  return Number.isFinite(count) ? Math.min(MAX_CANVAS_RUNS, Math.max(1, Math.floor(count))) : 1
}

function plainValue(value: unknown): unknown {
  return isRecord(value) && 'value' in value ? value['value'] : value
}
