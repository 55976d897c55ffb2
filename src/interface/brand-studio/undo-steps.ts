import { shallowReactive } from 'vue'
import { type BrandChange, fieldsToUndo } from '#shared/brands/brand-undo.ts'

/** What was done to each brand, to be undone until the window closes. */
export function undoSteps<Step extends { change: BrandChange }>() {
  const steps = shallowReactive(new Map<string, Step[]>())
  const stepsOf = (brandId: string): Step[] => steps.get(brandId) ?? []
  return {
    add: (brandId: string, step: Step) => void steps.set(brandId, [...stepsOf(brandId), step]),
    last: (brandId: string) => stepsOf(brandId).at(-1),
    /** The last one of which the brand still has something. */
    undoable: (brandId: string, brand: BrandChange['after']) =>
      stepsOf(brandId).findLast(({ change }) => Object.keys(fieldsToUndo(change, brand)).length > 0),
    remove: (brandId: string, step: Step) =>
      void steps.set(
        brandId,
        stepsOf(brandId).filter((other) => other !== step),
      ),
  }
}
