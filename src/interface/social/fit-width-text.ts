import { shallowReadonly, shallowRef } from 'vue'
import type { SocialTextLayer } from '#shared/social/social-template.ts'

/** In cqw, hundredths of the canvas width. */
const SMALLEST = 1.2
const LARGEST = 80
/** The pill's padding at both sides, in em. */
const PILL_ROOM = 2.4
const MEASURED_PX = 100

const surface = typeof document === 'undefined' ? null : document.createElement('canvas').getContext('2d')

/** The size at which the text's one line is as wide as its frame. */
export function fitWidthTextSize(layer: SocialTextLayer, fontFamily: string): number {
  const { size, frame, weight = 400, tracking = 0 } = layer
  const family = fontFamily === 'inherit' ? stageFont() : fontFamily
  const runEm = surface ? measureRun(surface, layer, `${weight} ${MEASURED_PX}px ${family}`) - tracking : 0
  if (runEm <= 0) return size * 100
  return Math.min(LARGEST, Math.max(SMALLEST, (frame.w * 100) / (runEm + (layer.fill ? PILL_ROOM : 0))))
}

/** A canvas has nothing to inherit from, and would go on measuring in the font before. */
function stageFont(): string {
  return getComputedStyle(document.documentElement).getPropertyValue('--font-sans') || 'sans-serif'
}

/** In em. The space behind the last letter counts. */
function measureRun(context: CanvasRenderingContext2D, layer: SocialTextLayer, font: string): number {
  const [line = ''] = layer.text.split('\n')
  context.font = layer.italic ? `italic ${font}` : font
  context.letterSpacing = `${(layer.tracking ?? 0) * MEASURED_PX}px`
  context.textRendering = 'geometricPrecision'
  return context.measureText(line.trim().replaceAll(/\s+/g, ' ')).width / MEASURED_PX
}

const loads = shallowRef(0)
globalThis.document?.fonts.addEventListener('loadingdone', () => (loads.value += 1))

/** Changes whenever a face has arrived: what was measured before is measured again. */
export const fontLoads = shallowReadonly(loads)
