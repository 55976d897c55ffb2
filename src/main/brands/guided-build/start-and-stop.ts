import { preferredFromPalette } from '#shared/brands/brand-colors.ts'
import { BRAND_MIN_DESCRIPTION_LEN, type BriefBlocker, briefBlockers } from '#shared/brands/brand-text.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { stopBrandBuild } from '../build-results.ts'
import { getBrand } from '../brand-store.ts'
import { assertNoBrandGeneration } from '../generation/brand-tasks.ts'
import { requireAcceptedInspiration } from '../inspiration/inspiration-record.ts'
import { freshGuidedState } from './build-state.ts'
import { guidedAction } from './guided-action.ts'
import { launchBuildStep } from './launch-step.ts'
import { giveBackPatterns } from './patterns-aside.ts'

const BLOCKER_TEXTS: Record<BriefBlocker, string> = {
  name: 'Give the brand a real name.',
  description: `The company description needs at least ${BRAND_MIN_DESCRIPTION_LEN} characters.`,
}

/** Builds the brand from its brief. It stops at every review and waits for the user. */
export function startBrandGeneration(id: string): Brand | null {
  const brand = getBrand(id)
  if (!brand) return null
  const blockers = briefBlockers(brand)
  if (blockers.length > 0) throw new Error(blockers.map((blocker) => BLOCKER_TEXTS[blocker]).join(' '))
  requireAcceptedInspiration(brand)
  assertNoBrandGeneration(id)
  return launchBuildStep(id, freshGuidedState(brand.socialFreeUsed), 'identity_generating')
}

/** Ends the build before its board. What a model still answers for it is dropped. */
export function stopGuidedBrandBuild(id: string): Brand | null {
  return guidedAction(id, ({ brand, state }) => {
    if (state.stage === 'moodboard_generating' || state.stage === 'complete') {
      throw new Error('The moodboard is already being made.')
    }
    const palette = preferredFromPalette(brand.colors ?? [])
    stopBrandBuild(id, palette.length > 0 ? palette : brand.preferredColors)
    giveBackPatterns(id)
    return getBrand(id)
  })
}
