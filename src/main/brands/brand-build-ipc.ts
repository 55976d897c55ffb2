/*
 * Connects the screens of the guided build with the functions that carry out its steps, from the
 * start through palette, logo and patterns. Most entries pair an act with the check that must pass
 * first: buildAction asks for the cents of a step, paidAction for credit in general, and a plain
 * action for nothing. The check is awaited before the act, so a step that can't be paid for isn't
 * begun.
 */
import { brandBuildMembers } from '#bridge/brand-build.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { readId } from '#main/core/read-id.ts'
import { isRecord, textOrEmpty } from '#shared/records.ts'
import { type Brand, type BuildStep, stageAfterLogo, stageAfterPalette } from '#shared/brands/brands.ts'
import { sanitizePatternSelection } from '#shared/brands/patterns/pattern-selection.ts'
import { action, buildAction, paidAction } from './brand-actions.ts'
import { answerBrand, brandActionString } from './brand-requests.ts'
import { assertBrandBalance } from './generation/brand-balance.ts'
import { generateBrandLogoCandidate } from './guided-build/extra-logo.ts'
import {
  acceptGuidedBrandLogo,
  moreGuidedBrandLogos,
  retryGuidedBrandLogo,
  selectGuidedBrandLogo,
  setGuidedUploadedLogoCandidate,
} from './guided-build/logo-review.ts'
import {
  acceptGuidedBrandPalette,
  rerollGuidedBrandPalette,
  selectGuidedBrandPalette,
} from './guided-build/palette-review.ts'
import { generateBrandPatternShots } from './guided-build/pattern-packshots.ts'
import { acceptGuidedBrandPatterns, moreGuidedBrandPatterns } from './guided-build/pattern-review.ts'
import { retryBrandGeneration } from './guided-build/retry.ts'
import { startBrandGeneration, stopGuidedBrandBuild } from './guided-build/start-and-stop.ts'
import { buildStepCents, logoCents, packshotCents, retryCents } from './guided-build/step-prices.ts'
import { listBrandLogos } from './logo-list.ts'

export function registerBrandBuildIpc(handle: Handle): void {
  // Accepting a palette or a logo is priced by the step that follows it. stageAfterPalette and
  // stageAfterLogo work that out from the brand as it is stored before the act.
  registerHandlers(handle, brandBuildMembers, {
    generateBrand: (sent) =>
      answerBrand('Failed to start generation.', async () => {
        // The payload may be a record that holds the id or the bare id itself; readId gets either.
        const id = readId(isRecord(sent) ? brandActionString(sent, 'id') : sent)
        await assertBrandBalance()
        return startBrandGeneration(id)
      }),
    retryBrandGeneration: buildAction(({ id }) => retryBrandGeneration(id), retryCents),
    stopBrandBuild: action(({ id }) => stopGuidedBrandBuild(id)),
    rerollBrandPalette: buildAction(({ id }) => rerollGuidedBrandPalette(id), costOf('identity_generating')),
    selectBrandPalette: action(({ id, text }) => selectGuidedBrandPalette(id, text('proposalId'))),
    acceptBrandPalette: buildAction(
      ({ id }) => acceptGuidedBrandPalette(id),
      (brand) => buildStepCents(brand, stageAfterPalette(brand)),
    ),
    setBrandUploadedLogoCandidate: action(({ id, text }) =>
      setGuidedUploadedLogoCandidate(id, text('fileName'), text('svgFileName')),
    ),
    selectBrandLogoCandidate: action(({ id, text }) => selectGuidedBrandLogo(id, text('candidateId'))),
    retryBrandLogoCandidate: buildAction(
      ({ id, text }) => retryGuidedBrandLogo(id, text('candidateId')),
      logoCents,
    ),
    moreBrandLogos: buildAction(
      ({ id, sent }) => moreGuidedBrandLogos(id, textOrEmpty(sent['request'])),
      costOf('logos_generating'),
    ),
    acceptBrandLogo: buildAction(
      ({ id }) => acceptGuidedBrandLogo(id),
      (brand) => buildStepCents(brand, stageAfterLogo(brand)),
    ),
    acceptBrandPatterns: buildAction(
      ({ id, sent }) => acceptGuidedBrandPatterns(id, sent['selection']),
      (brand, { sent }) => {
        // The selection is still only in the request while the price is worked out, so it is read
        // here as well as in the act. With patterns a and b on the brand, the known ids are a and
        // b.
        const known = new Set(brand.patterns.map(({ id }) => id))
        const patternSelection = sanitizePatternSelection(sent['selection'], known)
        // A copy of the brand carries the selection into the price; nothing is stored until the
        // act runs.
        return buildStepCents({ ...brand, patternSelection }, 'moodboard_generating')
      },
    ),
    moreBrandPatterns: buildAction(({ id }) => moreGuidedBrandPatterns(id), costOf('patterns_generating')),
    generateBrandPatternShots: buildAction(({ id }) => generateBrandPatternShots(id), packshotCents),
    // Here the payload is the id itself, not a record, and no balance is needed to look.
    listBrandLogos: (id) =>
      tryAnswer('Failed to load brand.', async () => ({ logos: await listBrandLogos(readId(id)) })),
    generateBrandLogoCandidate: paidAction(({ id, sent }) =>
      generateBrandLogoCandidate(
        id,
        textOrEmpty(sent['request']),
        textOrEmpty(sent['baseCandidateId']) || null,
      ),
    ),
  })
}

/**
 * Fixes the step at registration but not the price: buildAction reads the brand at each request
 * and hands it in, so the cents follow its present state.
 */
function costOf(step: BuildStep) {
  return (brand: Brand) => buildStepCents(brand, step)
}
