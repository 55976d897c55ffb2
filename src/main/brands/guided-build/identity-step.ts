import { setBrandGuidedIdentityResult } from '../brand-status.ts'
import { requireApiKey } from '../generation/brand-balance.ts'
import { generateIdentityFoundation } from '../generation/identity.ts'
import { ensureBrandProductAnalyses } from '../product-shots.ts'
import { afterFailedIdentity, withPaletteProposal } from './build-state.ts'
import { runBuildStep } from './build-step.ts'

/** Proposes a palette with fonts and texts that differs from those before. */
export function runGuidedIdentity(id: string): Promise<void> {
  return runBuildStep(id, {
    fallbackError: 'Could not generate the brand identity.',
    failed: afterFailedIdentity,
    run: async ({ brand, state, live }) => {
      requireApiKey()
      // Only the board needs them: until then there is time.
      void ensureBrandProductAnalyses(id)
      const rejected = state.paletteProposals.map((proposal) => proposal.colors)
      const identity = await generateIdentityFoundation(brand, rejected)
      const current = live()
      if (current) setBrandGuidedIdentityResult(id, identity, withPaletteProposal(current, identity))
    },
  })
}
