import assert from 'node:assert/strict'
import { test } from 'node:test'
import { freshGuidedState, withBuildStage } from '#main/brands/guided-build/build-state.ts'
import { planRetry } from '#shared/brands/brand-retry.ts'
import {
  afterFailedLogoRound,
  logosToDraw,
  nextLogoRound,
  withChangedLogos,
  withUploadedLogo,
} from '#main/brands/guided-build/logo-candidates.ts'
import type { Brand, BrandBuildState, LogoCandidate } from '#shared/brands/brands.ts'
import { moodImage } from '../../../support/brands.ts'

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
  const first = withLogoRound(freshGuidedState(false), 1, 'processing')
  const failed = afterFailedLogoRound(first, 1, 'No credit.')
  assert.deepEqual(
    [failed.stage, failed.retryStage, failed.error, failed.logoCandidates.map((logo) => logo.status)],
    ['error', 'identity_generating', 'No credit.', ['failed', 'failed', 'failed']],
  )

  const drawn = first.logoCandidates.map((logo) => ({ ...logo, status: 'completed' as const }))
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
  assert.deepEqual([upload?.id, twice.selectedLogoCandidateId], [once.selectedLogoCandidateId, upload?.id])
})

test('a retry makes what is missing, and pictures of a planned board one by one', () => {
  const base: Partial<Brand> = {
    buildState: null,
    moodImages: null,
    logoFileName: null,
    patternMode: null,
    patternSelection: null,
    description: 'Calm',
    colors: [{ hex: '#14532d', name: 'Fern', role: 'dominant' }],
    fonts: [{ family: 'Lora', category: 'serif' }] as Brand['fonts'],
  }
  const failedBoard = [moodImage('a'), moodImage('b', { status: 'failed' })]
  const fresh = freshGuidedState(false)
  const atBoard = withBuildStage(fresh, 'moodboard_generating')
  const atPatterns = withBuildStage(fresh, 'patterns_generating')
  const cases: [string, Partial<Brand>, ReturnType<typeof planRetry>][] = [
    ['a brief without identity', { colors: null }, { step: 'identity_generating', onlyFailedImages: false }],
    ['an identity without logo', {}, { step: 'logos_generating', onlyFailedImages: false }],
    [
      'a logo without board',
      { logoFileName: 'a.jpg' },
      { step: 'moodboard_generating', onlyFailedImages: false },
    ],
    [
      'an imported board',
      { moodImages: failedBoard },
      { step: 'moodboard_generating', onlyFailedImages: true },
    ],
    [
      'a board that was never planned, over an older one',
      { buildState: atBoard, moodImages: failedBoard },
      { step: 'moodboard_generating', onlyFailedImages: false },
    ],
    [
      'pictures of the planned board',
      { buildState: { ...atBoard, moodboardPlanned: true }, moodImages: failedBoard },
      { step: 'moodboard_generating', onlyFailedImages: true },
    ],
    [
      'a planned board whose lost pictures were drawn one by one',
      { buildState: { ...atBoard, moodboardPlanned: true }, moodImages: [moodImage('a')] },
      { step: 'moodboard_generating', onlyFailedImages: true },
    ],
    [
      'logos for a brand with an older board',
      { buildState: withBuildStage(fresh, 'logos_generating'), moodImages: failedBoard },
      { step: 'logos_generating', onlyFailedImages: false },
    ],
    [
      'patterns that were to be proposed',
      { buildState: atPatterns, patternMode: 'suggest' },
      { step: 'patterns_generating', onlyFailedImages: false },
    ],
    [
      'patterns that were kept meanwhile',
      { buildState: atPatterns, patternMode: 'suggest', patternSelection: [] },
      { step: 'moodboard_generating', onlyFailedImages: false },
    ],
  ]
  for (const [what, changes, plan] of cases) {
    assert.deepEqual(planRetry({ ...base, ...changes } as Brand), plan, what)
  }
})
