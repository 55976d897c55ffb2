import { workErrorMessage } from '#main/core/channel-errors.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { LOGO_REQUEST_MAX_CHARS } from '#shared/brands/brand-fields.ts'
import { type Brand, type BrandBuildState, BUSY_STATUSES, type LogoCandidate } from '#shared/brands/brands.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { getBrand } from '../brand-store.ts'
import { setBrandBuildState } from '../brand-writers.ts'
import { requireBrandKey } from '../generation/brand-balance.ts'
import {
  activeBrandLogoGenerations,
  GENERATION_RUNNING,
  isBrandGenerationActive,
} from '../generation/brand-tasks.ts'
import { craftLogoConcepts, type LogoConcept } from '../generation/logo-concepts.ts'
import { buildLogoImagePrompt, generateBrandLogo } from '../generation/logo-drawing.ts'
import { newLogo } from '../logo-history.ts'
import { findFinishedLogo, logoInUse } from '../logo-list.ts'
import { emptyBuild } from './build-state.ts'
import { withChangedLogos } from './logo-candidates.ts'

/**
 * One more logo for a finished brand; with a base, the request changes that one. Answers the brand at once, with a
 * candidate that is still being drawn. Null when there is no such brand.
 */
export function generateBrandLogoCandidate(
  id: string,
  request: string,
  baseCandidateId?: string | null,
): Brand | null {
  const brand = getBrand(id)
  if (!brand) return null
  const wish = request.trim()
  if ((baseCandidateId && !wish) || wish.length > LOGO_REQUEST_MAX_CHARS) {
    throw new Error('Invalid logo request.')
  }
  requireFinishedBrand(brand)

  // A brand may never have been built here: it may come from another installation.
  const build = brand.buildState ?? emptyBuild('automatic', 'complete')
  const state = withCurrentLogo(brand, build)
  const base = baseCandidateId ? findBase({ ...brand, buildState: state }, baseCandidateId) : null
  const candidate = newLogo({
    source: 'generated',
    ...(wish && { request: wish }),
    baseCandidateId: base?.id ?? null,
  })
  // "Try again" has been clicked there: nobody needs to read of that failure, or to pay for this logo twice.
  const others = state.logoCandidates.filter((logo) => !hasFailedAs(candidate, logo))
  const logoCandidates = [...others, candidate]
  setBrandBuildState(id, { ...state, logoCandidates, updatedAt: Date.now() })
  activeBrandLogoGenerations.add(id)
  void drawCandidate(brand, candidate, { base, shown: others })
  return getBrand(id)
}

function requireFinishedBrand({ id, status, buildState }: Brand): void {
  const isDrawing = buildState?.logoCandidates.some((candidate) => candidate.status === 'processing')
  if (isBrandGenerationActive(id) || BUSY_STATUSES.includes(status) || isDrawing) {
    throw new Error(GENERATION_RUNNING)
  }
  if (buildState && buildState.stage !== 'complete' && buildState.stage !== 'error') {
    throw failure('errors.logo.buildFirst')
  }
  requireBrandKey()
}

/** The logo that the brand has is a candidate too, so that it can be chosen again. */
function withCurrentLogo(brand: Brand, state: BrandBuildState): BrandBuildState {
  const { logoFileName } = brand
  const listed = state.logoCandidates.some((candidate) => candidate.fileName === logoFileName)
  if (!logoFileName || listed) return state
  return { ...state, logoCandidates: [...state.logoCandidates, logoInUse(brand)] }
}

function findBase(brand: Brand, wanted: string): LogoCandidate {
  const base = findFinishedLogo(brand, wanted)
  if (!base) throw failure('errors.logo.gone')
  return base
}

function hasFailedAs({ request, baseCandidateId }: LogoCandidate, logo: LogoCandidate): boolean {
  return logo.status === 'failed' && logo.request === request && logo.baseCandidateId === baseCandidateId
}

interface Precedents {
  base: LogoCandidate | null
  shown: readonly LogoCandidate[]
}

async function drawCandidate(brand: Brand, candidate: LogoCandidate, precedents: Precedents): Promise<void> {
  const change = (changes: Partial<LogoCandidate>) => changeCandidate(brand.id, candidate.id, changes)
  try {
    const concept = await findConcept(brand, candidate, precedents)
    const { logoIdea, logoSummary } = concept
    const intent = precedents.base ? concept.intent : 'replace'
    const changes = { logoIdea, logoSummary, ...(intent && { intent }) }
    if (!(await patientTransaction(() => change(changes)))) return
    // A logo that was drawn is stored with the candidate by then.
    await generateBrandLogo({
      brandId: brand.id,
      brand,
      logoIdea,
      logoSummary,
      candidateId: candidate.id,
    })
  } catch (error) {
    const reason = workErrorMessage(error, failureSentence('errors.logo.failed'), 'brand-logo')
    await patientTransaction(() => change({ status: 'failed', error: reason }))
  } finally {
    activeBrandLogoGenerations.delete(brand.id)
  }
}

async function findConcept(
  brand: Brand,
  { request }: LogoCandidate,
  { base, shown }: Precedents,
): Promise<LogoConcept> {
  const steer = base
    ? {
        request,
        current: { idea: base.logoIdea, fileName: base.fileName },
        currentPrompt: buildLogoImagePrompt(brand, base.logoIdea),
        interpretRequest: true,
      }
    : { request, rejected: shown.flatMap(({ logoIdea }) => logoIdea ?? []) }
  const [concept] = await craftLogoConcepts(brand, 1, steer)
  if (!concept) throw failure('errors.logo.conceptAndIntent')
  return concept
}

/** The rest of the build may have changed meanwhile. False when the candidate is gone. */
function changeCandidate(brandId: string, candidateId: string, changes: Partial<LogoCandidate>): boolean {
  const state = getBrand(brandId)?.buildState
  const candidate = state?.logoCandidates.find(({ id }) => id === candidateId)
  if (!state || !candidate) return false
  setBrandBuildState(brandId, withChangedLogos(state, [{ ...candidate, ...changes }]))
  return true
}
