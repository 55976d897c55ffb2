/*
 * Carries a brand from its first name through the discovery texts to a build, as the assistant
 * asks for it, and lets the assistant read and list brands. Requests are checked step by step, and
 * a failed check throws a refusal that the wrappers from answers.ts turn into a reply. Steps that
 * change or show a brand also move the app's window to the matching view, so the user sees what
 * the assistant is doing. The lookups and the handing back of a choice to the user serve the other
 * brand routes as well.
 */
import { computeBrandCompleteness, markBrandDiscoveryPart } from '#main/brands/brand-completeness.ts'
import { createBrand, getBrand, listBrands, updateBrand } from '#main/brands/brand-store.ts'
import { isBrandGenerationActive } from '#main/brands/generation/brand-tasks.ts'
import { retryBrandGeneration } from '#main/brands/guided-build/retry.ts'
import { startBrandGeneration } from '#main/brands/guided-build/start-and-stop.ts'
import { retryCents } from '#main/brands/guided-build/step-prices.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { countSocialCreationsByBrand } from '#main/social/social-creations.ts'
import { recordMcpRequest } from '#main/spending/account/spend-guard.ts'
import { BRAND_MIN_BALANCE_CENTS } from '#shared/account/spend-limits.ts'
import { IMAGERY_NOTE_MAX_CHARS } from '#shared/brands/brand-fields.ts'
import { retryOf } from '#shared/brands/brand-retry.ts'
import { isDefaultBrandName } from '#shared/brands/brand-text.ts'
import { type Brand, isBrandReady, isBuildReview } from '#shared/brands/brands.ts'
import {
  BRAND_TEXTS,
  BRAND_VIEWS,
  DISCOVERY_FIELDS,
  DISCOVERY_PARTS,
  type DiscoveryPart,
} from '#shared/control/brand-discovery.ts'
import { BRAND_DISCOVERY_TEXT_MAX_CHARS } from '#shared/control/request-limits.ts'
import { plainLetters } from '#shared/plain-letters.ts'
import { isRecord } from '#shared/records.ts'
import {
  answering,
  answeringBody,
  type Fields,
  orRefuse,
  Refusal,
  refuseOverMcpRate,
  refuseOverTextLimit,
  str3,
} from './answers.ts'
import { refuseLowBalance } from './brand-balance.ts'
import { openBrandInApp } from './window-follows.ts'

const BRAND_NOT_FOUND = 'Brand not found.'
const UNTITLED_BRAND = 'Untitled brand'
/** Where the conversation goes on once a part is saved. */
const NEXT_DISCOVERY_PART: Record<DiscoveryPart, DiscoveryPart> = {
  brief: 'personality',
  personality: 'direction',
  direction: 'direction',
}

export const routeBrandStart = answeringBody((body) => {
  // A name that is missing or blank after trimming falls back to the default one, so a brand can
  // be started before the user has settled on a name.
  const brand = createBrand({ name: str3(body, 'name') || UNTITLED_BRAND })
  trackTelemetry('create', { kind: 'brand' })
  openBrandInApp(brand.id, 'brief')
  return { brand, completeness: computeBrandCompleteness(brand.id) }
})

export const routeBrandPart = answeringBody(async (body, { response }) => {
  const id = requireBrandId(body)
  const part = DISCOVERY_PARTS.find((known) => known === str3(body, 'part'))
  if (!part) throw new Refusal(400, `part must be one of: ${DISCOVERY_PARTS.join(', ')}.`)
  const brand = requireBrand(id)
  const fields = discoveryFields(part, body['fields'])
  // The imagery note has a length limit of its own, so it is taken out of the texts and checked
  // separately. Both checks write their own answer, hence the bare returns.
  const { imageryNote, ...texts } = fields
  if (refuseOverTextLimit(response, texts, Object.keys(texts), BRAND_DISCOVERY_TEXT_MAX_CHARS)) return
  if (refuseOverTextLimit(response, { imageryNote }, ['imageryNote'], IMAGERY_NOTE_MAX_CHARS)) return
  // Has to run before the save. Nothing is awaited between reading the brand above and calling
  // updateBrand, so the words compared here are those the save would replace.
  keepUnseenWords(brand, fields, body['seen'])
  if (!(await orRefuse('Failed to save brand part.', () => updateBrand(id, fields)))) {
    throw new Refusal(404, BRAND_NOT_FOUND)
  }
  // Marked after the save, so a part that couldn't be stored doesn't count as discussed.
  markBrandDiscoveryPart(id, part)
  openBrandInApp(id, NEXT_DISCOVERY_PART[part])
  return { brand: getBrand(id), completeness: computeBrandCompleteness(id) }
})

function discoveryFields(part: DiscoveryPart, given: unknown): Fields {
  const allowed: readonly string[] = DISCOVERY_FIELDS[part]
  // Keys that don't belong to the part are dropped without a word. The request is refused only
  // when none is left, and the refusal lists the allowed ones.
  const entries = Object.entries(isRecord(given) ? given : {}).filter(([key]) => allowed.includes(key))
  if (entries.length === 0) {
    throw new Refusal(400, `fields must contain at least one allowed key for ${part}: ${allowed.join(', ')}.`)
  }
  return Object.fromEntries(entries)
}

/** `seen` holds the texts as the assistant knows them: what the user has made of them since isn't replaced. */
function keepUnseenWords(brand: Brand, fields: Fields, seen: unknown): void {
  // Without `seen` there is nothing to compare with, and the save goes ahead.
  if (!isRecord(seen)) return
  // A text is in conflict when it is about to be replaced, holds words, and differs both from what
  // the assistant saw and from what it sends. If the brand says "Alder", the assistant saw "Birch"
  // and sends "Cedar", the save is refused; if it sends "Alder", nothing would be lost. A default
  // name doesn't count as the user's words.
  const unseen = BRAND_TEXTS.filter((key) => {
    const words = brand[key]
    const isWritten = words !== '' && !(key === 'name' && isDefaultBrandName(words))
    return key in fields && isWritten && words !== seen[key] && words !== fields[key]
  })
  if (unseen.length === 0) return
  throw new Refusal(
    409,
    `The user has written something here that you have not seen: ${unseen.join(', ')}. Nothing was saved. get_brand shows it; keep their words in what you send.`,
  )
}

export const routeBrandFocus = answeringBody((body) => {
  const id = requireBrandId(body)
  requireBrand(id)
  const wanted = str3(body, 'part')
  // An unknown or missing view opens the brief instead of being refused.
  openBrandInApp(id, BRAND_VIEWS.find((view) => view === wanted) ?? 'brief')
  return { completeness: computeBrandCompleteness(id) }
})

export const routeBrandBuild = answeringBody(async (body, { response }) => {
  const id = requireBrandId(body)
  // An empty result here means that there is no such brand, which is why it leads to a 404.
  const completeness = computeBrandCompleteness(id)
  if (!completeness) throw new Refusal(404, BRAND_NOT_FOUND)
  if (!completeness.ready) throw new Refusal(400, 'Brand is not ready to build yet.', { completeness })
  if (isBrandGenerationActive(id)) throw new Refusal(409, 'Brand generation is already in progress.')
  const stored = requireBrand(id)
  const { buildState } = stored
  // A new build would throw away what the user has paid for and is just looking at.
  if (buildState?.mode === 'guided' && isBuildReview(buildState.stage)) leaveChoiceToUser(id)
  // What a failed build has made is paid for: it goes on from there, as with "Try again" in the window.
  const goesOn = stored.status === 'error' && retryOf(stored) !== null
  // Going on costs what is still to be made, rounded up to whole cents: 41.2 becomes 42. A new
  // build names the minimum balance instead.
  const cents = goesOn ? Math.ceil(retryCents(stored)) : BRAND_MIN_BALANCE_CENTS
  // The price is passed on only for a build that goes on. For a new one it is left out, which
  // selects the check for a whole brand build.
  await refuseLowBalance(
    `The OpenRouter balance is below the ${cents} tokens a brand build needs. Ask the user to top up their OpenRouter credits.`,
    goesOn ? cents : undefined,
  )
  if (await refuseOverMcpRate(response)) return
  const build = goesOn ? retryBrandGeneration : startBrandGeneration
  const brand = await orRefuse('Failed to start generation.', () => build(id))
  // Recorded only when the start gave back a brand, so a refused or failed start isn't recorded.
  if (brand) recordMcpRequest()
  openBrandInApp(id)
  return { brand, status: 'generating' }
})

/**
 * The lookup comes first and throws for an unknown id, so completeness is computed only for a
 * brand that exists.
 */
export const routeBrandGet = answering(({ param }) => ({
  brand: requireBrand(param),
  completeness: computeBrandCompleteness(param),
}))

export const routeBrandList = answering(({ url }) => {
  // The search text and the names go through the same simplification before they are compared.
  // Without a search text the wanted string is empty, which each name includes, so the whole list
  // comes back.
  const wanted = plainLetters((url.searchParams.get('q') ?? '').trim())
  const posts = countSocialCreationsByBrand()
  // For `ready`, a finished brand counts even while a generation is running on it; with another
  // status it counts only when none is active. In both cases isBrandReady has to hold as well.
  return {
    brands: listBrands()
      .filter(({ name }) => plainLetters(name).includes(wanted))
      .map((brand) => ({
        id: brand.id,
        name: brand.name,
        status: brand.status,
        industry: brand.industry,
        updatedAt: brand.updatedAt,
        hasPalette: (brand.colors?.length ?? 0) > 0,
        pictureCount: brand.moodImages?.filter(({ status }) => status === 'completed').length ?? 0,
        postCount: posts.get(brand.id) ?? 0,
        ready: isBrandReady(brand) && (brand.status === 'done' || !isBrandGenerationActive(brand.id)),
      })),
  }
})

/** Shows the user what is theirs to decide. */
export function leaveChoiceToUser(brandId: string): never {
  // The window is moved before the throw, because the refusal tells the assistant that the app
  // already shows the choice. Callers need no return after this call, as it doesn't come back.
  openBrandInApp(brandId)
  throw new Refusal(
    409,
    'The user makes this choice in the Corvane app. The app now shows it; tell them to pick there, then check back with get_brand.',
  )
}

/**
 * Checks only that an id was given. Whether the brand exists is left to requireBrand.
 */
export function requireBrandId(body: Fields): string {
  const id = str3(body, 'brandId')
  if (!id) throw new Refusal(400, 'brandId is required.')
  return id
}

/**
 * Reads the store at each call, so calling it again after a wait gives the brand as it is then, or
 * a 404 if it has been deleted meanwhile.
 */
export function requireBrand(id: string): Brand {
  const brand = getBrand(id)
  if (!brand) throw new Refusal(404, BRAND_NOT_FOUND)
  return brand
}
