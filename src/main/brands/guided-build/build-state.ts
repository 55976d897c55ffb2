import { randomUUID } from 'node:crypto'
import type { GuidedIdentity } from '../brand-status.ts'
import type { LogoConcept } from '../generation/logo-concepts.ts'
import {
  type Brand,
  type BrandBuildStage,
  type BrandBuildState,
  type BuildStep,
  isBuildStep,
  type LogoCandidate,
  type PaletteProposal,
  stageAfterLogo,
} from '#shared/brands.ts'

export function freshGuidedState(hadPosts: boolean): BrandBuildState {
  return {
    ...emptyBuild('guided', 'identity_generating'),
    retryStage: 'identity_generating',
    moodboardPlanned: false,
    hadPosts,
  }
}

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

export function nextLogoRound(state: BrandBuildState): number {
  const drawn = state.logoCandidates.filter((logo) => logo.source === 'generated')
  return Math.max(0, ...drawn.map(roundOf)) + 1
}

function roundOf(logo: LogoCandidate): number {
  return logo.round ?? 1
}

export function logosToDraw(concepts: readonly LogoConcept[], round: number): LogoCandidate[] {
  return concepts.map(({ logoIdea, logoSummary }) => ({
    id: randomUUID(),
    source: 'generated',
    round,
    logoIdea,
    logoSummary,
    status: 'processing',
    fileName: null,
    svgFileName: null,
    error: null,
    createdAt: Date.now(),
  }))
}

/** The logo that a brand had before the build stands for choice beside the new ones, unless the user uploaded one. */
export function existingLogo(brand: BrandLogo, state: BrandBuildState): LogoCandidate | null {
  if (!brand.logoFileName || !brand.logoSvgFileName || state.logoCandidates.some(isUploaded)) return null
  return brandLogoCandidate({ ...brand, logoSummary: brand.logoSummary || 'Existing logo.' })
}

type BrandLogo = Pick<Brand, 'logoFileName' | 'logoSvgFileName' | 'logoIdea' | 'logoSummary'>

/** The logo that the brand has, as one to choose again. */
export function brandLogoCandidate(brand: BrandLogo): LogoCandidate {
  return {
    id: randomUUID(),
    source: 'uploaded',
    logoIdea: brand.logoIdea,
    logoSummary: brand.logoSummary,
    status: 'completed',
    fileName: brand.logoFileName,
    svgFileName: brand.logoSvgFileName,
    error: null,
    createdAt: Date.now(),
  }
}

function isUploaded(logo: LogoCandidate): boolean {
  return logo.source === 'uploaded'
}

export function withChangedLogos(state: BrandBuildState, changed: readonly LogoCandidate[]): BrandBuildState {
  const logoCandidates = state.logoCandidates.map(
    (logo) => changed.find((candidate) => candidate.id === logo.id) ?? logo,
  )
  return { ...state, logoCandidates, updatedAt: Date.now() }
}

/** A round that failed leaves those before it for choice. */
export function afterFailedLogoRound(state: BrandBuildState, round: number, error: string): BrandBuildState {
  const earlier = state.logoCandidates.filter((logo) => roundOf(logo) < round)
  const logoCandidates = earlier.length > 0 ? earlier : state.logoCandidates.map((logo) => lost(logo, error))
  const usable = logoCandidates.some((logo) => logo.status === 'completed')
  return { ...withBuildStage(state, usable ? 'logo_review' : 'error', error), logoCandidates }
}

/** Nobody draws it any more. */
function lost(logo: LogoCandidate, error: string): LogoCandidate {
  return logo.status === 'processing' ? { ...logo, status: 'failed', error } : logo
}

/** A build offers one logo of the user's own: a new upload takes the place of the last. */
export function withUploadedLogo(
  state: BrandBuildState,
  files: { fileName: string; svgFileName: string },
): BrandBuildState {
  const earlier = state.logoCandidates.find(isUploaded)
  const logo: LogoCandidate = {
    id: earlier?.id ?? randomUUID(),
    source: 'uploaded',
    logoIdea: null,
    logoSummary: 'Custom logo uploaded by the brand owner.',
    status: 'completed',
    ...files,
    error: null,
    createdAt: earlier?.createdAt ?? Date.now(),
  }
  return {
    ...state,
    logoCandidates: [...state.logoCandidates.filter((candidate) => !isUploaded(candidate)), logo],
    selectedLogoCandidateId: logo.id,
    updatedAt: Date.now(),
  }
}

/** What a retry makes again: one step of the build, or only the pictures of the board that failed. */
export function planRetry(brand: Brand): { step: BuildStep; onlyFailedImages: boolean } {
  const { buildState, moodImages } = brand
  const interrupted = buildState?.retryStage ?? firstMissingStep(brand)
  const step = interrupted === 'patterns_generating' ? stageAfterLogo(brand) : interrupted
  const hasFailedImages = moodImages?.some((image) => image.status === 'failed') ?? false
  const onlyFailedImages =
    hasFailedImages &&
    (!buildState ||
      (buildState.moodboardPlanned !== false &&
        (interrupted === 'moodboard_generating' || buildState.stage === 'complete')))
  return { step: onlyFailedImages ? 'moodboard_generating' : step, onlyFailedImages }
}

/** For builds that don't say where they stopped. */
function firstMissingStep(brand: Brand): BuildStep {
  const hasIdentity =
    brand.buildState?.mode === 'guided'
      ? brand.buildState.selectedPaletteId !== null
      : Boolean(brand.description && brand.colors?.length && brand.fonts?.length)
  if (!hasIdentity) return 'identity_generating'
  return brand.logoFileName ? 'moodboard_generating' : 'logos_generating'
}
