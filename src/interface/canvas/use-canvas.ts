import { inject, type InjectionKey, provide } from 'vue'
import type { LivingCanvas } from './living-canvas.ts'

const CANVAS_KEY: InjectionKey<LivingCanvas> = Symbol('canvas')

/** Gives the document to everything inside a page. */
export function provideCanvas(canvas: LivingCanvas): void {
  provide(CANVAS_KEY, canvas)
}

/** The document around a component. */
export function useCanvas(): LivingCanvas {
  const canvas = inject(CANVAS_KEY, null)
  if (!canvas) throw new Error('This component needs a canvas around it.')
  return canvas
}
