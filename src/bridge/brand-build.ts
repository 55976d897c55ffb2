/*
 * Declares the calls that start, steer and stop the build of a brand, and those that add logos and
 * pattern pictures. A plain run goes from `generateBrand` through accepting the palette, selecting
 * and accepting a logo, to accepting patterns; rerolls, retries and requests for more come in
 * between. Nearly all answer with a `BrandAnswer`. Separate arguments are packed into one object,
 * sometimes under another name: a wish is sent as `request`, pattern ids as `selection`. A logo
 * request without a base candidate sends null for it.
 */
import type { LogoCandidate } from '#shared/brands/brands.ts'
import type { BrandAnswer } from './brands.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, request } from './members.ts'

/** One of the logos that a build proposes. */
interface LogoChoice {
  /**
   * The brand's id, not the logo's.
   */
  id: string
  /**
   * One of the ids in the `logoCandidates` of the brand's build state.
   */
  candidateId: string
}

/** The steps of a build, each moved on by the user. */
export const brandBuildMembers = {
  generateBrand: request<[brand: string | { id: string }], BrandAnswer>('brands:generate', asIs),
  retryBrandGeneration: request<[id: string], BrandAnswer>('brands:retry', (id) => [{ id }]),
  stopBrandBuild: request<[id: string], BrandAnswer>('brands:guided-stop', (id) => [{ id }]),
  rerollBrandPalette: request<[id: string], BrandAnswer>('brands:guided-palette-reroll', (id) => [{ id }]),
  selectBrandPalette: request<[choice: { id: string; proposalId: string }], BrandAnswer>(
    'brands:guided-palette-select',
    asIs,
  ),
  acceptBrandPalette: request<[id: string], BrandAnswer>('brands:guided-palette-accept', (id) => [{ id }]),
  setBrandUploadedLogoCandidate: request<
    [logo: { id: string; fileName: string; svgFileName: string }],
    BrandAnswer
  >('brands:guided-logo-upload', asIs),
  selectBrandLogoCandidate: request<[choice: LogoChoice], BrandAnswer>('brands:guided-logo-select', asIs),
  retryBrandLogoCandidate: request<[choice: LogoChoice], BrandAnswer>('brands:guided-logo-retry', asIs),
  moreBrandLogos: request<[id: string, request: string], BrandAnswer>(
    'brands:guided-logo-more',
    (id, wish) => [{ id, request: wish }],
  ),
  acceptBrandLogo: request<[id: string], BrandAnswer>('brands:guided-logo-accept', (id) => [{ id }]),
  acceptBrandPatterns: request<[id: string, patternIds: string[]], BrandAnswer>(
    'brands:guided-patterns-accept',
    (id, selection) => [{ id, selection }],
  ),
  moreBrandPatterns: request<[id: string], BrandAnswer>('brands:guided-patterns-more', (id) => [{ id }]),
  generateBrandPatternShots: request<[id: string], BrandAnswer>('brands:pattern-shots', (id) => [{ id }]),
  /** Every logo that the brand has had. */
  listBrandLogos: request<[id: string], IpcResult<{ logos: LogoCandidate[] }>>('brands:logos', asIs),
  generateBrandLogoCandidate: request<
    [id: string, request: string, baseCandidateId?: string | null],
    BrandAnswer
  >('brands:logo-generate', (id, wish, baseCandidateId) => [
    { id, request: wish, baseCandidateId: baseCandidateId ?? null },
  ]),
}
