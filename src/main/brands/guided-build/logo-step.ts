/*
 * Draws logos for a guided build, either a round of new ideas or a known logo once more. Both run
 * inside runBuildStep, whose `store` writes only while the build is the current one. A round gets
 * its concepts, lists them as candidates, draws them side by side and then opens the review. A
 * drawing that fails is noted on its own candidate; what fails outside the drawings ends the step.
 */
import { workErrorMessage } from '#main/core/channel-errors.ts'
import { earlierPicturesFinished } from '#main/generation/paid-pictures/take-up.ts'
import { LOGOS_A_ROUND } from '#shared/brands/brand-prices.ts'
import type { Brand, LogoCandidate } from '#shared/brands/brands.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { setBrandBuildState } from '../brand-writers.ts'
import { setBrandReview } from '../build-results.ts'
import { requireBrandKey } from '../generation/brand-balance.ts'
import { craftLogoConcepts } from '../generation/logo-concepts.ts'
import { generateBrandLogo, logoPicture } from '../generation/logo-drawing.ts'
import { withBuildStage } from './build-state.ts'
import { runBuildStep, type RunningStep } from './build-step.ts'
import {
  afterFailedLogoRound,
  existingLogo,
  logosToDraw,
  nextLogoRound,
  withChangedLogos,
} from './logo-candidates.ts'

/** Draws a round of logos, which differ from those before. */
export async function runGuidedLogos(id: string, request: string | null = null): Promise<void> {
  // Shared with `failed` below. It stays 1 until the new round is known, so a failure before that
  // finds no earlier round and removes no logo.
  let round = 1
  await runBuildStep(id, {
    fallbackError: 'Could not generate logo concepts.',
    failed: (state, error) => setBrandBuildState(id, afterFailedLogoRound(state, round, error)),
    run: async ({ brand, state, live, store }) => {
      const missing = state.logoCandidates.filter(({ fileName }) => !fileName)
      // Without a request, logos that lack a file may come from a run that was cut short; if one
      // of them turns up drawn, the build goes to review and no new round is bought. On a first
      // run nothing is missing and the drawing goes ahead. A request always means new ideas.
      if (!request && !(await needsDrawing(missing, live))) {
        await store((current) => setBrandReview(id, withBuildStage(current, 'logo_review')))
        return
      }
      round = nextLogoRound(state)
      requireBrandKey()
      const shown = state.logoCandidates.filter((logo) => logo.source === 'generated')
      const rejected = shown.flatMap((logo) => logo.logoIdea ?? [])
      const concepts = await craftLogoConcepts(brand, LOGOS_A_ROUND, { request, rejected })
      if (concepts.length !== LOGOS_A_ROUND) {
        throw failure('errors.logo.threeConcepts')
      }

      const logos = logosToDraw(concepts, round)
      // Listed before they are drawn, because withChangedLogos can only fill in candidates that
      // are there. If the build is no longer current, the step ends before any drawing.
      const isPlanned = await store((current) => {
        const logoCandidates = [...current.logoCandidates, ...logos]
        setBrandBuildState(id, { ...current, logoCandidates, updatedAt: Date.now() })
      })
      if (!isPlanned) return
      // If this throws, the round fails once as a whole; in drawnLogo the same check would fail
      // each logo separately.
      requireBrandKey()
      await Promise.all(logos.map((logo) => drawLogo(brand, logo, store)))

      await store((current) => {
        const existing = existingLogo(brand, current)
        setBrandReview(id, {
          ...withBuildStage(current, 'logo_review'),
          logoCandidates: [...current.logoCandidates, ...(existing ? [existing] : [])],
        })
      })
    },
  })
}

/** Draws one of the logos again. */
export function redrawLogo(id: string, known: LogoCandidate): Promise<void> {
  return runBuildStep(id, {
    fallbackError: 'Logo retry failed.',
    run: async ({ brand, state, live, store }) => {
      // The file name must be emptied: needsDrawing takes a file on the candidate as proof that it
      // has been drawn, and the old one would prevent the redraw.
      const logo: LogoCandidate = {
        ...known,
        status: 'processing',
        fileName: null,
        svgFileName: null,
        error: null,
      }
      // Can do without `store`: nothing has been awaited since the step read `state`, so it is
      // still current.
      setBrandBuildState(id, withChangedLogos(state, [logo]))
      if (await needsDrawing([logo], live)) await drawLogo(brand, logo, store)
      await store((current) => setBrandReview(id, current))
    },
  })
}

/** What an earlier run has paid for may still be on its way: once one of them is found, none is bought again. */
async function needsDrawing(missing: readonly LogoCandidate[], live: RunningStep['live']): Promise<boolean> {
  await earlierPicturesFinished(logoPicture)
  // Read after the wait, so that files stored during it are seen. If A, B and C were missing and
  // only B has a file now, the answer is false for all three. It is also false when the build is
  // gone.
  const current = live()
  const isFound = ({ id, fileName }: LogoCandidate) => fileName && missing.some((logo) => logo.id === id)
  return current !== null && !current.logoCandidates.some(isFound)
}

/**
 * A failure is the logo's own, the others go on. Each is stored as soon as it is drawn: it is paid for, and the studio
 * may end before the others are done.
 */
async function drawLogo(brand: Brand, logo: LogoCandidate, store: RunningStep['store']): Promise<void> {
  const drawn = await drawnLogo(brand, logo)
  await store((current) => setBrandBuildState(brand.id, withChangedLogos(current, [drawn])))
}

/**
 * Turns an error into a failed candidate with the same id instead of throwing, so Promise.all in
 * the round still waits for the other logos.
 */
async function drawnLogo(brand: Brand, logo: LogoCandidate): Promise<LogoCandidate> {
  const failed = (error: string) => ({ ...logo, status: 'failed' as const, error })
  try {
    requireBrandKey()
    const files = await generateBrandLogo({
      brandId: brand.id,
      brand,
      logoIdea: logo.logoIdea ?? '',
      logoSummary: logo.logoSummary ?? '',
      candidateId: logo.id,
    })
    return { ...logo, ...files, status: 'completed', error: null }
  } catch (error) {
    return failed(workErrorMessage(error, failureSentence('errors.logo.failed'), 'brand-logo'))
  }
}
