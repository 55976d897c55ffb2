/*
 * Answers the pattern review of a guided build: go on with a selection, or ask for one more round.
 * Both ways need the stage patterns_review.
 */
import type { Brand } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { assertNoBrandGeneration } from '../generation/brand-tasks.ts'
import { selectBrandPatterns } from '../generation/pattern-versions.ts'
import { guidedAction } from './guided-action.ts'
import { launchBuildStep } from './launch-step.ts'
import { proposeMorePatterns } from './pattern-step.ts'

/** Keeps the chosen patterns, which may be none, and goes on to the board. */
export function acceptGuidedBrandPatterns(id: string, selection: unknown): Brand | null {
  return guidedAction(id, ({ state }) => {
    if (state.stage !== 'patterns_review') throw failure('errors.pattern.notReadyToChoose')
    // Comes before the selection is written, so that a refusal leaves the stored choice as it was.
    assertNoBrandGeneration(id)
    selectBrandPatterns(id, selection)
    return launchBuildStep(id, state, 'moodboard_generating')
  })
}

export function moreGuidedBrandPatterns(id: string): Brand | null {
  return guidedAction(id, ({ state }) => {
    if (state.stage !== 'patterns_review') throw failure('errors.pattern.notReady')
    // Needs its own run: runPatternStep skips the proposals once this build has some.
    return launchBuildStep(id, state, 'patterns_generating', { run: proposeMorePatterns })
  })
}
