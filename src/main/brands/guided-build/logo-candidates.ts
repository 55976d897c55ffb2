/*
 * Works out the logo part of a build after a new round, a drawing, a failure or an upload. Nothing
 * is stored here: a state comes in and a changed copy goes out, which the logo step, the logo
 * review and the extra logo write. The copy carries over the rest of what it was given, so pass
 * the state as it is now, or changes made meanwhile are lost.
 */
import type { Brand, BrandBuildState, LogoCandidate } from '#shared/brands/brands.ts'
import type { LogoConcept } from '../generation/logo-concepts.ts'
import { currentLogo, newLogo } from '../logo-history.ts'
import { withBuildStage } from './build-state.ts'

/**
 * The highest round drawn so far plus one: rounds 1, 1 and 2 give 3. The 0 covers a build without
 * generated logos, which starts at round 1.
 */
export function nextLogoRound(state: BrandBuildState): number {
  const drawn = state.logoCandidates.filter((logo) => logo.source === 'generated')
  return Math.max(0, ...drawn.map(roundOf)) + 1
}

function roundOf(logo: LogoCandidate): number {
  return logo.round ?? 1
}

export function logosToDraw(concepts: readonly LogoConcept[], round: number): LogoCandidate[] {
  return concepts.map(({ logoIdea, logoSummary }) =>
    newLogo({ source: 'generated', round, logoIdea, logoSummary }),
  )
}

/** The logo that a brand had before the build stands for choice beside the new ones, unless the user uploaded one. */
export function existingLogo(brand: Brand, state: BrandBuildState): LogoCandidate | null {
  const { logoFileName, logoSvgFileName, logoSummary } = brand
  if (!logoFileName || !logoSvgFileName || state.logoCandidates.some(isUploaded)) return null
  return currentLogo({ ...brand, logoSummary: logoSummary || 'Existing logo.' })
}

function isUploaded(logo: LogoCandidate): boolean {
  return logo.source === 'uploaded'
}

/**
 * Replaces by id and keeps the order. A changed logo whose id isn't in the state is left out, so a
 * candidate must be listed before its drawing can be stored.
 */
export function withChangedLogos(state: BrandBuildState, changed: readonly LogoCandidate[]): BrandBuildState {
  const logoCandidates = state.logoCandidates.map(
    (logo) => changed.find((candidate) => candidate.id === logo.id) ?? logo,
  )
  return { ...state, logoCandidates, updatedAt: Date.now() }
}

/** A round that failed leaves those before it for choice. */
export function afterFailedLogoRound(state: BrandBuildState, round: number, error: string): BrandBuildState {
  // When round 2 fails, its logos go and those of round 1 stay. When round 1 fails nothing is
  // earlier, so its logos are kept and those still processing are marked as failed.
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
  // The new upload keeps the id and creation time of the last one, but moves to the end of the
  // list.
  const earlier = state.logoCandidates.find(isUploaded)
  const logo = newLogo({
    source: 'uploaded',
    logoSummary: 'Custom logo uploaded by the brand owner.',
    status: 'completed',
    ...files,
    ...(earlier && { id: earlier.id, createdAt: earlier.createdAt }),
  })
  return {
    ...state,
    logoCandidates: [...state.logoCandidates.filter((candidate) => !isUploaded(candidate)), logo],
    selectedLogoCandidateId: logo.id,
    updatedAt: Date.now(),
  }
}
