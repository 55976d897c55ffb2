/*
 * Starts a guided build from the brand's brief, and ends one that hasn't reached its board. A
 * start passes its checks before it launches identity_generating with a fresh state. A stop undoes
 * the build in a transaction and can carry an accepted palette over as preferred colours.
 */
import { inTransaction } from '#main/core/database/database.ts'
import { type PreferredColor, preferredFromPalette } from '#shared/brands/brand-colors.ts'
import { BRAND_MIN_DESCRIPTION_LEN, type BriefBlocker, briefBlockers } from '#shared/brands/brand-text.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { putBuildAside } from '../before-build.ts'
import { writeBrandEssenceCache } from '../brand-caches.ts'
import { brandEssenceProseHash, currentBrandEssence } from '../brand-essence.ts'
import { getBrand, updateBrand } from '../brand-store.ts'
import { stopBrandBuild } from '../build-results.ts'
import { assertNoBrandGeneration, leaveStoppedBuild } from '../generation/brand-tasks.ts'
import { requireAcceptedInspiration } from '../inspiration/inspiration-record.ts'
import { freshGuidedState, isPaletteAccepted } from './build-state.ts'
import { guidedAction } from './guided-action.ts'
import { launchBuildStep } from './launch-step.ts'

const BLOCKER_TEXTS: Record<BriefBlocker, string> = {
  name: failureSentence('errors.brand.realName'),
  description: failureSentence('errors.brand.description', { min: BRAND_MIN_DESCRIPTION_LEN }),
}

/** Builds the brand from its brief. It stops at every review and waits for the user. */
export function startBrandGeneration(id: string): Brand | null {
  const brand = getBrand(id)
  if (!brand) return null
  const blockers = briefBlockers(brand)
  // Names all blockers in one message: if both name and description fall short, the user reads
  // both sentences.
  if (blockers.length > 0) throw new Error(blockers.map((blocker) => BLOCKER_TEXTS[blocker]).join(' '))
  requireAcceptedInspiration(brand)
  assertNoBrandGeneration(id)
  // Pictures on the board are enough: a brand with one of them is put aside even when its status
  // isn't 'done'.
  const isFinished = brand.status === 'done' || (brand.moodImages ?? []).length > 0
  return launchBuildStep(id, freshGuidedState(brand.socialFreeUsed), 'identity_generating', {
    before: () => isFinished && putBuildAside(id),
  })
}

/** Ends the build before its board. What a model still answers for it is dropped. */
export function stopGuidedBrandBuild(id: string): Brand | null {
  return guidedAction(id, ({ brand, state }) => {
    if (state.stage === 'moodboard_generating' || state.stage === 'complete') {
      throw failure('errors.board.started')
    }
    // Taken from the brand as it was before the stop. Without an accepted palette the list is
    // empty, and no colours are wished for.
    const palette = isPaletteAccepted(state) ? preferredFromPalette(brand.colors ?? []) : []
    // Both writes hold or neither does, so the build can't be gone while its accepted colours are
    // lost.
    inTransaction(() => {
      stopBrandBuild(id, brand.preferredColors)
      if (palette.length > 0) wishForColors(id, palette)
    })
    leaveStoppedBuild(id)
    return getBrand(id)
  })
}

/** For the next build. What is known of a brand that has colours speaks of those, and stays true. */
function wishForColors(id: string, preferredColors: PreferredColor[]): void {
  // Read afresh, because stopBrandBuild has already written to the brand, and before the update
  // below. The essence is then stored again under the hash of the updated brand.
  const essence = getBrand(id)?.colors?.length ? currentBrandEssence(id) : null
  const brand = updateBrand(id, { preferredColors })
  if (brand && essence) writeBrandEssenceCache(id, essence, brandEssenceProseHash(brand))
}
