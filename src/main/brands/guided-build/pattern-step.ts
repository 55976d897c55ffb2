import { workErrorMessage } from '#main/core/channel-errors.ts'
import type { BrandBuildState } from '#shared/brands/brands.ts'
import { setBrandReview } from '../build-results.ts'
import { suggestBrandPatterns } from '../generation/pattern-rounds.ts'
import { hasRoomForPatterns } from '../generation/pattern-versions.ts'
import { withBuildStage } from './build-state.ts'
import { runBuildStep } from './build-step.ts'

/** Proposes patterns, unless this build already has some: then only the choice is still open. */
export function runPatternStep(id: string): Promise<void> {
  return runBuildStep(id, {
    fallbackError: 'Could not propose patterns.',
    run: async ({ brand, state, live }) => {
      const proposed = brand.patterns.some(
        (pattern) => pattern.source === 'ai' && pattern.createdAt >= state.startedAt,
      )
      // A retry would find no room either: a brand full of patterns chooses among those it has.
      if (!proposed && hasRoomForPatterns(brand)) await suggestBrandPatterns(id)
      waitForChoice(id, live())
    },
  })
}

/** One more round. When it fails, the patterns that are there can still be chosen. */
export function proposeMorePatterns(id: string): Promise<void> {
  return runBuildStep(id, {
    fallbackError: 'Pattern proposals failed.',
    run: async ({ live }) => {
      let failure: string | null = null
      try {
        await suggestBrandPatterns(id)
      } catch (error) {
        failure = workErrorMessage(error, 'Could not propose more patterns.', 'brand-build')
        console.error('[brand-build:patterns]', id, failure)
      }
      waitForChoice(id, live(), failure)
    },
  })
}

function waitForChoice(id: string, state: BrandBuildState | null, failure: string | null = null): void {
  if (state) setBrandReview(id, withBuildStage(state, 'patterns_review', failure))
}
