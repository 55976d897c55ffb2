import { GUIDED_ROUND_LIMIT, LOGO_REQUEST_MAX_CHARS } from '#shared/brands/brand-fields.ts'
import { clipText } from '#shared/brands/brand-text.ts'
import {
  type Brand,
  type BrandBuildState,
  type LogoCandidate,
  stageAfterLogo,
} from '#shared/brands/brands.ts'
import { getBrand, updateBrand } from '../brand-store.ts'
import { setBrandBuildState } from '../brand-writers.ts'
import { assertNoBrandGeneration, launchBrandGeneration } from '../generation/brand-tasks.ts'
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
  if (!fileName.trim() || !svgFileName.trim()) throw new Error('The uploaded logo is incomplete.')
  return guidedAction(id, ({ state }) => {
    requireLogoReview(state)
    setBrandBuildState(id, withUploadedLogo(state, { fileName, svgFileName }))
    return getBrand(id)
  })
}

export function selectGuidedBrandLogo(id: string, candidateId: string): Brand | null {
  return guidedAction(id, ({ state }) => {
    requireLogoReview(state)
    if (findLogo(state, candidateId)?.status !== 'completed') throw new Error('That logo is not available.')
    setBrandBuildState(id, { ...state, selectedLogoCandidateId: candidateId, updatedAt: Date.now() })
    return getBrand(id)
  })
}

/** Draws the same idea again. */
export function retryGuidedBrandLogo(id: string, candidateId: string): Brand | null {
  return guidedAction(id, ({ state }) => {
    requireLogoReview(state)
    const logo = findLogo(state, candidateId)
    if (logo?.source !== 'generated' || !logo.logoIdea) throw new Error('That logo cannot be retried.')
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
    if (nextLogoRound(state) > GUIDED_ROUND_LIMIT) {
      throw new Error(
        `${GUIDED_ROUND_LIMIT} rounds of logos have already been generated. Pick one or upload your own.`,
      )
    }
    const wish = clipText(request ?? '', LOGO_REQUEST_MAX_CHARS) || null
    return launchBuildStep(id, state, 'logos_generating', { run: () => runGuidedLogos(id, wish) })
  })
}

/** The brand takes the chosen logo on, and the build goes on. */
export function acceptGuidedBrandLogo(id: string): Brand | null {
  return guidedAction(id, ({ state }) => {
    const { selectedLogoCandidateId } = state
    if (state.stage !== 'logo_review' || !selectedLogoCandidateId) {
      throw new Error('Select a logo before continuing.')
    }
    const logo = findLogo(state, selectedLogoCandidateId)
    if (logo?.status !== 'completed' || !logo.fileName || !logo.svgFileName) {
      throw new Error('The selected logo is not available.')
    }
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
  if (state.stage !== 'logo_review') throw new Error('Logo selection is not ready.')
}

function findLogo(state: BrandBuildState, id: string): LogoCandidate | undefined {
  return state.logoCandidates.find((logo) => logo.id === id)
}
