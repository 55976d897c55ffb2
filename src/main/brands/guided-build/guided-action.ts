import type { Brand, BrandBuildState } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { getBrand } from '../brand-store.ts'
import { guidedState } from './build-step.ts'

/** What the user does to a running build. Null when there is no such brand. */
export function guidedAction(
  id: string,
  act: (build: { brand: Brand; state: BrandBuildState }) => Brand | null,
): Brand | null {
  const brand = getBrand(id)
  if (!brand) return null
  const state = guidedState(brand)
  if (!state) throw failure('errors.brand.notGuided')
  return act({ brand, state })
}
