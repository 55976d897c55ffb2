/*
 * Tests the pure steps that change the logo candidates of a guided build, without a database or a
 * model. Each function takes a state and returns the next one, so earlier states stay usable for
 * comparison.
 */
import assert from 'node:assert/strict'
import { test } from 'node:test'
import { freshGuidedState } from '#main/brands/guided-build/build-state.ts'
import {
  afterFailedLogoRound,
  logosToDraw,
  nextLogoRound,
  withChangedLogos,
  withUploadedLogo,
} from '#main/brands/guided-build/logo-candidates.ts'
import type { BrandBuildState, LogoCandidate } from '#shared/brands/brands.ts'

/**
 * Adds a round of three candidates to those already there and gives all three the same status, as
 * if drawing had got that far.
 */
function withLogoRound(
  state: BrandBuildState,
  round: number,
  status: LogoCandidate['status'],
): BrandBuildState {
  const concepts = ['A wave', 'A knot', 'A key'].map((logoIdea) => ({ logoIdea, logoSummary: logoIdea }))
  const logos = logosToDraw(concepts, round).map((logo) => ({ ...logo, status }))
  return { ...state, logoCandidates: [...state.logoCandidates, ...logos] }
}

test('a failed round of logos leaves the earlier ones for choice, and nothing that seems to be drawn', () => {
  // With nothing drawn there is nothing to choose, so the build ends in an error that can be
  // retried, and the candidates turn from processing to failed.
  const first = withLogoRound(freshGuidedState(false), 1, 'processing')
  const failed = afterFailedLogoRound(first, 1, 'No credit.')
  assert.deepEqual(
    [failed.stage, failed.retryStage, failed.error, failed.logoCandidates.map((logo) => logo.status)],
    ['error', 'identity_generating', 'No credit.', ['failed', 'failed', 'failed']],
  )

  const drawn = first.logoCandidates.map((logo) => ({ ...logo, status: 'completed' as const }))
  // Here round 1 has finished logos. The failed second round disappears, and the user returns to
  // the review with the error shown beside the earlier logos.
  const second = withLogoRound(withChangedLogos(first, drawn), 2, 'processing')
  const back = afterFailedLogoRound(second, 2, 'No credit.')
  assert.deepEqual([back.stage, back.error, back.logoCandidates], ['logo_review', 'No credit.', drawn])
})

test("the user's own logo is no round, and a second upload takes the place of the first", () => {
  const drawn = withLogoRound(freshGuidedState(false), 1, 'completed')
  const once = withUploadedLogo(drawn, { fileName: 'a.jpg', svgFileName: 'a.svg' })
  const twice = withUploadedLogo(once, { fileName: 'b.jpg', svgFileName: 'b.svg' })
  const [upload, ...others] = twice.logoCandidates.filter((logo) => logo.source === 'uploaded')
  assert.deepEqual([upload?.fileName, others, nextLogoRound(twice)], ['b.jpg', [], 2])
  // The second upload keeps the id of the first, so the selection stays valid. Uploads don't count
  // as rounds either: after round 1 the next is 2.
  assert.deepEqual([upload?.id, twice.selectedLogoCandidateId], [once.selectedLogoCandidateId, upload?.id])
})
