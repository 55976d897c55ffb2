import { GUIDED_ROUND_LIMIT } from '#shared/brands/brand-fields.ts'
import { type Brand, stageAfterPalette } from '#shared/brands/brands.ts'
import { setBrandGuidedIdentityResult } from '../build-results.ts'
import { getBrand } from '../brand-store.ts'
import { guidedAction } from './guided-action.ts'
import { launchBuildStep } from './launch-step.ts'

export function rerollGuidedBrandPalette(id: string): Brand | null {
  return guidedAction(id, ({ state }) => {
    if (state.stage !== 'palette_review' && state.stage !== 'error') {
      throw new Error('The palette is not ready to reroll.')
    }
    if (state.paletteProposals.length >= GUIDED_ROUND_LIMIT) {
      throw new Error('Four palette proposals have already been generated. Edit the brief or accept one.')
    }
    return launchBuildStep(id, state, 'identity_generating')
  })
}

/** The brand takes the proposal on at once, so that the user sees it at work. */
export function selectGuidedBrandPalette(id: string, proposalId: string): Brand | null {
  return guidedAction(id, ({ brand, state }) => {
    if (state.stage !== 'palette_review') throw new Error('The palette is not ready for selection.')
    const proposal = state.paletteProposals.find((candidate) => candidate.id === proposalId)
    if (!proposal) throw new Error('Palette proposal not found.')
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
      throw new Error('Select a palette before continuing.')
    }
    return launchBuildStep(id, state, stageAfterPalette(brand))
  })
}
