import { giveBackBrand, putIdentityAside, putPatternsAside } from '../before-build.ts'
import { getBrand } from '../brand-store.ts'
import { setBrandBuildState } from '../brand-writers.ts'
import { setBrandGuidedIdentityResult } from '../build-results.ts'
import { requireBrandKey } from '../generation/brand-balance.ts'
import { generateIdentityFoundation } from '../generation/identity.ts'
import { settleInspirationMashup } from '../inspiration/inspiration-mashup.ts'
import { ensureBrandProductAnalyses } from '../product-shots.ts'
import { afterFailedIdentity, withPaletteProposal } from './build-state.ts'
import { runBuildStep, type RunningStep } from './build-step.ts'

/** Proposes a palette with fonts and texts that differs from those before. */
export function runGuidedIdentity(id: string): Promise<void> {
  return runBuildStep(id, {
    fallbackError: 'Could not generate the brand identity.',
    failed: (state, error) => {
      setBrandBuildState(id, afterFailedIdentity(state, error))
      // Without any palette nothing else has changed yet.
      if (state.paletteProposals.length === 0) giveBackBrand(id)
    },
    run: proposeIdentity,
  })
}

async function proposeIdentity({ brand: { id }, state, live, store }: RunningStep): Promise<void> {
  requireBrandKey()
  await settleInspirationMashup(id)
  // The user may have stopped the build while the sheet was drawn.
  const brand = live() && getBrand(id)
  if (!brand) return
  // Only the board needs them: until then there is time.
  void ensureBrandProductAnalyses(id)
  const rejected = state.paletteProposals.map((proposal) => proposal.colors)
  const identity = await generateIdentityFoundation(brand, rejected)
  await store((current) => {
    const { patternMode, patternSelection } = brand
    const isFirst = current.paletteProposals.length === 0
    if (isFirst && patternMode === 'suggest' && patternSelection) putPatternsAside(id)
    putIdentityAside(id)
    setBrandGuidedIdentityResult(id, identity, withPaletteProposal(current, identity))
  })
}
