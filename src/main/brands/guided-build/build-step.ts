import { workErrorMessage } from '#main/core/channel-errors.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import type { Brand, BrandBuildState } from '#shared/brands/brands.ts'
import { getBrand } from '../brand-store.ts'
import { setBrandBuildState } from '../brand-writers.ts'
import { withBuildStage } from './build-state.ts'

export interface RunningStep {
  brand: Brand
  /** As it was when the step began. */
  state: BrandBuildState
  /** As it is now; null once the user has stopped the build or started another: then nothing may be written. */
  live: () => BrandBuildState | null
  /**
   * Writes what came of the step, as soon as the disk takes it: it is paid for. False when the build isn't the current
   * one any more: then nothing is written.
   */
  store: (write: (current: BrandBuildState) => void) => Promise<boolean>
}

interface BuildStepWork {
  run: (step: RunningStep) => Promise<void>
  fallbackError: string
  /** Writes where a failure leaves the build, when that isn't just `error`. */
  failed?: (state: BrandBuildState, error: string) => void
}

/** Does one step of a guided build. What it fails with stays on the build, unless that is no longer the current one. */
export async function runBuildStep(
  id: string,
  {
    run,
    fallbackError,
    failed = (state, error) => setBrandBuildState(id, withBuildStage(state, 'error', error)),
  }: BuildStepWork,
): Promise<void> {
  const brand = getBrand(id)
  const state = guidedState(brand)
  if (!brand || !state) return
  const live = () => liveGuidedState(id, state.startedAt)
  const store: RunningStep['store'] = (write) =>
    patientTransaction(() => {
      // What arrives while the disk is full is part of it by then.
      const current = live()
      if (current) write(current)
      return current !== null
    })
  try {
    await run({ brand, state, live, store })
  } catch (error) {
    if (!live()) return
    const message = workErrorMessage(error, fallbackError, 'brand-build')
    await store((current) => failed(current, message))
    throw new Error(message, { cause: error })
  }
}

export function guidedState(brand: Brand | null): BrandBuildState | null {
  const state = brand?.buildState
  return state?.mode === 'guided' ? state : null
}

function liveGuidedState(id: string, startedAt: number): BrandBuildState | null {
  const state = guidedState(getBrand(id))
  return state?.startedAt === startedAt ? state : null
}
