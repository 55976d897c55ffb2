import { randomUUID } from 'node:crypto'
import {
  type BrandBuildStage,
  type BrandBuildState,
  isBuildStep,
  type PaletteProposal,
} from '#shared/brands/brands.ts'
import type { GuidedIdentity } from '../build-results.ts'

export function freshGuidedState(hadPosts: boolean): BrandBuildState {
  return {
    ...emptyBuild('guided', 'identity_generating'),
    retryStage: 'identity_generating',
    moodboardPlanned: false,
    hadPosts,
  }
}

/** Nothing has been proposed in it. */
export function emptyBuild(mode: BrandBuildState['mode'], stage: BrandBuildStage): BrandBuildState {
  const now = Date.now()
  return {
    mode,
    stage,
    paletteProposals: [],
    selectedPaletteId: null,
    logoCandidates: [],
    selectedLogoCandidateId: null,
    error: null,
    startedAt: now,
    updatedAt: now,
  }
}

export function withBuildStage(
  state: BrandBuildState,
  stage: BrandBuildStage,
  error: string | null = null,
): BrandBuildState {
  return { ...state, stage, error, updatedAt: Date.now(), ...(isBuildStep(stage) && { retryStage: stage }) }
}

/** The newest proposal is the one that the brand shows. */
export function withPaletteProposal(state: BrandBuildState, identity: GuidedIdentity): BrandBuildState {
  const { colors, fonts, brandContext, description, brandSummary } = identity
  const proposal: PaletteProposal = {
    id: randomUUID(),
    attempt: state.paletteProposals.length + 1,
    colors,
    fonts,
    brandContext,
    description,
    brandSummary,
    createdAt: Date.now(),
  }
  const paletteProposals = [...state.paletteProposals, proposal]
  return { ...withBuildStage(state, 'palette_review'), paletteProposals, selectedPaletteId: proposal.id }
}

/** Earlier proposals can still be chosen. */
export function afterFailedIdentity(state: BrandBuildState, error: string): BrandBuildState {
  return withBuildStage(state, state.paletteProposals.length > 0 ? 'palette_review' : 'error', error)
}

/** The user has gone on with it: colours that were only shown are no wish of theirs. */
export function isPaletteAccepted({ stage, retryStage }: BrandBuildState): boolean {
  // In its reviews a build remembers the step before.
  const step = isBuildStep(stage) ? stage : retryStage
  return step !== undefined && step !== 'identity_generating'
}
