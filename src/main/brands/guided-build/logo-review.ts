/*
 * Carries out what the user decides about the logos while a guided build waits for the choice. The
 * actions go through guidedAction, which reads the brand anew and refuses a build that isn't
 * guided, and they check the stage before they write or launch. Uploading and choosing only change
 * the build state, while a redraw or another round starts work in the background. Accepting copies
 * the chosen files to the brand and launches the step that follows.
 */
import { GUIDED_ROUND_LIMIT, LOGO_REQUEST_MAX_CHARS } from '#shared/brands/brand-fields.ts'
import { clipText } from '#shared/brands/brand-text.ts'
import {
  type Brand,
  type BrandBuildState,
  type LogoCandidate,
  stageAfterLogo,
} from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { getBrand, updateBrand } from '../brand-store.ts'
import { setBrandBuildState } from '../brand-writers.ts'
import { assertNoBrandGeneration, launchBrandGeneration } from '../generation/brand-tasks.ts'
import { guidedState } from './build-step.ts'
import { guidedAction } from './guided-action.ts'
import { launchBuildStep } from './launch-step.ts'
import { nextLogoRound, withUploadedLogo } from './logo-candidates.ts'
import { redrawLogo, runGuidedLogos } from './logo-step.ts'

/** The user's own logo is one more to choose from, and chosen at once. */
export function setGuidedUploadedLogoCandidate(
  id: string,
  fileName: string,
  svgFileName: string,
): Brand | null {
  if (!fileName.trim() || !svgFileName.trim()) throw failure('errors.logo.uploadIncomplete')
  return guidedAction(id, ({ state }) => {
    requireLogoReview(state)
    setBrandBuildState(id, withUploadedLogo(state, { fileName, svgFileName }))
    return getBrand(id)
  })
}

/** The brand was given a logo while a build draws some, or waits for the choice: there it stands as an upload does. */
export function offerAttachedLogo(id: string, fileName: string, svgFileName: string): void {
  const state = guidedState(getBrand(id))
  // Without a guided build the stage is undefined, so this returns quietly as in any other stage.
  // While logos are being drawn the upload survives, because the running step changes the state
  // that it reads at each write.
  if (state?.stage !== 'logos_generating' && state?.stage !== 'logo_review') return
  setBrandBuildState(id, withUploadedLogo(state, { fileName, svgFileName }))
}

export function selectGuidedBrandLogo(id: string, candidateId: string): Brand | null {
  return guidedAction(id, ({ state }) => {
    requireLogoReview(state)
    // An unknown id finds nothing and fails here just like a logo that is still processing or has
    // failed.
    if (findLogo(state, candidateId)?.status !== 'completed') throw failure('errors.logo.unavailable')
    setBrandBuildState(id, { ...state, selectedLogoCandidateId: candidateId, updatedAt: Date.now() })
    return getBrand(id)
  })
}

/** Draws the same idea again. */
export function retryGuidedBrandLogo(id: string, candidateId: string): Brand | null {
  return guidedAction(id, ({ state }) => {
    requireLogoReview(state)
    const logo = findLogo(state, candidateId)
    if (logo?.source !== 'generated' || !logo.logoIdea) throw failure('errors.logo.noRetry')
    // Launched without launchBuildStep, so the stage stays at logo_review while this one logo is
    // drawn.
    return launchBrandGeneration(id, {
      run: () => redrawLogo(id, logo),
      logScope: '[brand-build:logo-retry]',
      fallbackError: 'Logo retry failed.',
      endsWithBuild: true,
    })
  })
}

export function moreGuidedBrandLogos(id: string, request: string | null): Brand | null {
  return guidedAction(id, ({ state }) => {
    requireLogoReview(state)
    // The limit itself is still allowed: if it were 3, a build with logos of round 2 gets one more
    // round, and one with logos of round 3 is refused.
    if (nextLogoRound(state) > GUIDED_ROUND_LIMIT) {
      throw failure('errors.logo.rounds', { count: GUIDED_ROUND_LIMIT })
    }
    return launchLogoRound(id, state, clipText(request ?? '', LOGO_REQUEST_MAX_CHARS) || null)
  })
}

export function launchLogoRound(id: string, state: BrandBuildState, request: string | null): Brand | null {
  // The step's usual work is given only the id, so the request needs a run of its own. The order
  // carries it as well.
  return launchBuildStep(id, state, 'logos_generating', {
    run: () => runGuidedLogos(id, request),
    order: { kind: 'logos', request },
  })
}

/** The brand takes the chosen logo on, and the build goes on. */
export function acceptGuidedBrandLogo(id: string): Brand | null {
  return guidedAction(id, ({ state }) => {
    const { selectedLogoCandidateId } = state
    if (state.stage !== 'logo_review' || !selectedLogoCandidateId) {
      throw failure('errors.logo.select')
    }
    const logo = findLogo(state, selectedLogoCandidateId)
    // The selection is only an id. A redraw after the choice empties the files of that same
    // candidate, so status and files are checked again.
    if (logo?.status !== 'completed' || !logo.fileName || !logo.svgFileName) {
      throw failure('errors.logo.selectedGone')
    }
    // Has to come before updateBrand: launchBuildStep changes nothing while other work runs, and
    // the brand would then have its new logo with the build still in review.
    assertNoBrandGeneration(id)
    const { fileName, svgFileName, logoIdea, logoSummary } = logo
    const brand = updateBrand(id, {
      logoFileName: fileName,
      logoSvgFileName: svgFileName,
      logoIdea,
      logoSummary,
    })
    return brand && launchBuildStep(id, state, stageAfterLogo(brand))
  })
}

function requireLogoReview(state: BrandBuildState): void {
  if (state.stage !== 'logo_review') throw failure('errors.logo.notReady')
}

function findLogo(state: BrandBuildState, id: string): LogoCandidate | undefined {
  return state.logoCandidates.find((logo) => logo.id === id)
}
