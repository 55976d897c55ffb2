/*
 * Answers the user while a guided build waits at its palette review: another round, a choice, or
 * the go-ahead. The work runs inside guidedAction, and a wrong stage throws before anything is
 * stored or launched. A choice only stores the proposal and its id; acceptance needs that id and
 * launches the next step.
 */
import { GUIDED_ROUND_LIMIT } from '#shared/brands/brand-fields.ts'
import { type Brand, stageAfterPalette } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { setBrandGuidedIdentityResult } from '../build-results.ts'
import { getBrand } from '../brand-store.ts'
import { guidedAction } from './guided-action.ts'
import { launchBuildStep } from './launch-step.ts'

export function rerollGuidedBrandPalette(id: string): Brand | null {
  return guidedAction(id, ({ state }) => {
    if (state.stage !== 'palette_review' && state.stage !== 'error') {
      throw failure('errors.palette.noReroll')
    }
    // One proposal below the limit still starts a round; at the limit it is refused, even after an
    // error.
    if (state.paletteProposals.length >= GUIDED_ROUND_LIMIT) {
      throw failure('errors.palette.rounds')
    }
    return launchBuildStep(id, state, 'identity_generating')
  })
}

/** The brand takes the proposal on at once, so that the user sees it at work. */
export function selectGuidedBrandPalette(id: string, proposalId: string): Brand | null {
  return guidedAction(id, ({ brand, state }) => {
    if (state.stage !== 'palette_review') throw failure('errors.palette.notReady')
    const proposal = state.paletteProposals.find((candidate) => candidate.id === proposalId)
    if (!proposal) throw failure('errors.missing.palette')
    // The stage stays palette_review, so another proposal can still be chosen. The brand's
    // language is set after the spread and wins over one in the proposal.
    setBrandGuidedIdentityResult(
      id,
      { ...proposal, language: brand.language },
      { ...state, selectedPaletteId: proposalId, updatedAt: Date.now() },
    )
    return getBrand(id)
  })
}

export function acceptGuidedBrandPalette(id: string): Brand | null {
  return guidedAction(id, ({ brand, state }) => {
    if (state.stage !== 'palette_review' || !state.selectedPaletteId) {
      throw failure('errors.palette.select')
    }
    return launchBuildStep(id, state, stageAfterPalette(brand))
  })
}
