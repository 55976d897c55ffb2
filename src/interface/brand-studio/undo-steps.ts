import { shallowReactive } from 'vue'
import { type BrandChange, fieldsToUndo, withoutStep } from '#shared/brands/brand-undo.ts'

interface Step {
  kind: symbol
  change: BrandChange
}

/** By brand, what was done to it. The order counts: each step builds on those before it. */
const steps = shallowReactive(new Map<string, Step[]>())

/** One kind of step, each with what is known of it. It can be undone until the window closes. */
export function undoSteps<Details extends object>() {
  const kind = Symbol('kind of step')
  const stepsOf = (brandId: string) =>
    (steps.get(brandId) ?? []).filter((step): step is Step & Details => step.kind === kind)
  return {
    add(brandId: string, change: BrandChange, details: Details): void {
      steps.set(brandId, [...(steps.get(brandId) ?? []), { ...details, kind, change }])
    },
    last: (brandId: string) => stepsOf(brandId).at(-1),
    /** The last one of which the brand still has something. */
    undoable: (brandId: string, brand: Parameters<typeof fieldsToUndo>[1]) =>
      stepsOf(brandId).findLast(({ change }) => Object.keys(fieldsToUndo(change, brand)).length > 0),
    remove(brandId: string, undone: Step): void {
      const all = steps.get(brandId) ?? []
      const index = all.indexOf(undone)
      if (index === -1) return
      const later = all
        .slice(index + 1)
        .map((step) => ({ ...step, change: withoutStep(step.change, undone.change) }))
      steps.set(brandId, [...all.slice(0, index), ...later])
    },
  }
}
