import { isFiniteNumber, isRecord } from '../records.ts'
import { socialCanvasOf } from './social-canvas.ts'
import { isSocialFormatId } from './social-formats.ts'

interface StoredLayout {
  layers?: unknown
  format?: unknown
}

/**
 * Corner radii used to be shares of the canvas width; now they are shares of the layer's shorter side. Null when the
 * layout has nothing to convert. It may be in any state: it is sanitized afterwards.
 */
export function socialRadiusToShorterSide(
  layout: StoredLayout,
  format: unknown = layout.format,
): (StoredLayout & { layers: unknown[] }) | null {
  const { layers: stored } = layout
  if (!Array.isArray(stored)) return null
  const { ratio } = socialCanvasOf(isSocialFormatId(format) ? { format } : null)
  const layers = stored.map((layer: unknown) => withNewRadius(layer, ratio))
  return layers.some((layer, index) => layer !== stored[index]) ? { ...layout, layers } : null
}

const ROUNDED_TYPES: readonly unknown[] = ['image', 'shape', 'pattern']

function withNewRadius(layer: unknown, ratio: number): unknown {
  if (!isRecord(layer) || !ROUNDED_TYPES.includes(layer['type']) || !isRecord(layer['frame'])) return layer
  const { radius } = layer
  const { w, h = w } = layer['frame']
  if (!isFiniteNumber(radius) || radius <= 0 || !isFiniteNumber(w) || !isFiniteNumber(h)) return layer
  const shorterSide = Math.min(w, h * ratio)
  return shorterSide > 0 ? { ...layer, radius: Math.min(0.5, radius / shorterSide) } : layer
}
