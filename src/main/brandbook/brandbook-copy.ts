/*
 * Has a model write the texts of a brandbook and keeps them with a hash of the brand facts they
 * rest on. Reading compares that hash with the brand of the moment, so a changed brand makes its
 * stored texts disappear without anything being deleted. A boost runs once per brand at a time:
 * later callers share its promise, and its end is broadcast whether it succeeded or not.
 */
import { hash } from 'node:crypto'
import { readBrandbookCopyCache, writeBrandbookCopyCache } from '#main/brands/brand-caches.ts'
import { getBrand } from '#main/brands/brand-store.ts'
import { brandRecipeTitle } from '#main/brands/recipe-title.ts'
import { broadcast } from '#main/core/broadcast.ts'
import { workErrorMessage } from '#main/core/channel-errors.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { runBrandTextCompletion } from '#main/spending/models/brand-text-completion.ts'
import {
  type BrandbookCopy,
  COPY_LIMITS,
  COPY_LOGO_RULES,
  COPY_VALUES,
  COPY_VOICE_RULES,
  readStoredCopy,
  sanitizeCopy,
} from '#shared/brandbook/brandbook-copy.ts'
import { selectedFontSet } from '#shared/brands/brand-fonts.ts'
import { buildBrandFacts } from '#shared/brands/brand-prompts.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { parseJsonOrNull } from '#shared/records.ts'

/** As shown to the user. */
export const BOOST_COST_CENTS = 7
/** A new one makes all stored texts stale. */
const COPY_VERSION = 2
const MAX_TOKENS = 6_000
/**
 * Two minutes.
 */
const TIMEOUT_MS = 120_000

/** One for each brand. */
const pendingBoosts = new Map<string, Promise<BrandbookCopy>>()

export function brandbookBoostCostCents(): number {
  return BOOST_COST_CENTS
}

/**
 * Turns false just before the end of the boost is broadcast, so a window that asks on hearing the
 * news sees it finished.
 */
export function isBrandbookBoosting(brandId: string): boolean {
  return pendingBoosts.has(brandId)
}

/** The written texts, as long as the brand is what they were written for. */
export function cachedBrandbookCopy(brand: Brand): BrandbookCopy | null {
  // A missing entry and one with another hash both give null, so the caller can't tell stale texts
  // from texts never written.
  const cached = readBrandbookCopyCache(brand.id)
  return cached?.hash === brandbookCopyHash(brand) ? readStoredCopy(cached.copy) : null
}

/**
 * Covers the facts that make texts stale when they change. A fact that the prompt starts to use
 * must be added here too, or old texts would outlive a change of it.
 */
export function brandbookCopyHash(brand: Brand): string {
  const {
    name,
    language,
    industry,
    companyDescription,
    brandContext,
    brandSummary,
    description,
    creativePlatform,
    archetype,
    sliders,
    targetAudience,
    ageRange,
    colors,
    logoSummary,
    imageryStyle,
  } = brand
  // The order of these keys is part of the hash: moving one changes the JSON and makes the stored
  // texts stale. A field that is undefined drops out of the JSON while null stays, so the two hash
  // differently. Of the fonts, only the selected set counts.
  const facts = {
    v: COPY_VERSION,
    name,
    language,
    industry,
    companyDescription,
    brandContext,
    brandSummary,
    description,
    creativePlatform,
    archetype,
    sliders,
    targetAudience,
    ageRange,
    colors,
    font: selectedFontSet(brand.fonts),
    logoSummary,
    imageryStyle,
  }
  return hash('sha1', JSON.stringify(facts))
}

/** Has the book's texts written. Closing the book stops nothing: every window hears how it ended. */
export function boostBrandbookCopy(brand: Brand): Promise<BrandbookCopy> {
  // Joins the running boost even when the brand was edited since it began. The texts are then
  // those for the earlier brand, which the check for outdated texts reports at the end.
  const running = pendingBoosts.get(brand.id)
  if (running) return running
  const boost = writeBrandbookCopy(brand)
  pendingBoosts.set(brand.id, boost)
  // The entry goes first, so that whoever reacts to the broadcast can start a new boost instead of
  // joining the finished one.
  const end = (error: string | null) => {
    pendingBoosts.delete(brand.id)
    broadcast('brandbook:boosted', {
      brandId: brand.id,
      name: brand.name,
      ok: error === null,
      isOutdated: error === null && isOutdated(brand.id),
      error,
    })
  }
  // Both outcomes are handled here, so this branch doesn't reject when a boost fails. The promise
  // returned below is the original one, and its callers still get the error themselves. This
  // handler was attached before theirs and runs first.
  boost.then(
    () => end(null),
    (error: unknown) => end(workErrorMessage(error, 'Failed to write brandbook copy.', 'brandbook')),
  )
  return boost
}

/** Texts that were just written don't count any more when the brand has changed meanwhile. */
function isOutdated(brandId: string): boolean {
  // Reads the brand anew, because the one given to the boost is as old as its start. A brand
  // deleted meanwhile counts as not outdated.
  const brand = getBrand(brandId)
  return brand !== null && cachedBrandbookCopy(brand) === null
}

async function writeBrandbookCopy(brand: Brand): Promise<BrandbookCopy> {
  // Taken before the request, not after it. If the brand changes while the model writes, the texts
  // are stored under the old hash and `cachedBrandbookCopy` doesn't return them.
  const writtenFor = brandbookCopyHash(brand)
  const { brandSummary, description, language, name } = brand
  // Empty facts leave no line behind. Without a `Language` line the system prompt tells the model
  // to follow the language of the brief.
  const { content } = await runBrandTextCompletion({
    tier: 'tier_concept',
    system: BOOST_SYSTEM_PROMPT,
    user: [
      buildBrandFacts(brand),
      brandSummary && `Public summary: ${brandSummary}`,
      description && `Creative direction: ${description}`,
      language && `Language: ${language}`,
    ]
      .filter(Boolean)
      .join('\n'),
    responseFormat: { type: 'json_object' },
    maxTokens: MAX_TOKENS,
    timeoutMs: TIMEOUT_MS,
    preferWeb: false,
    logPrompt: `Brandbook copy: ${name || 'untitled'}`,
    recipeTitle: brandRecipeTitle(brand, 'Brandbook'),
    taskLabel: 'Brandbook copy',
  })
  // Two ways to fail: the answer isn't JSON, or it is but no usable copy comes out of it. Both
  // throw before the write, so texts stored earlier stay as they were.
  const answer = parseJsonOrNull(content)
  if (answer === null) throw failure('errors.brandbook.unreadable')
  const copy = sanitizeCopy(answer)
  if (!copy) throw failure('errors.brandbook.incomplete')
  await patientTransaction(() => writeBrandbookCopyCache(brand.id, JSON.stringify(copy), writtenFor))
  return copy
}

/**
 * The prompt takes its limits from the shared constants, so a change there reaches the model
 * without an edit here.
 */
const L = COPY_LIMITS

/**
 * The `Language` line named in the rules is the one that `writeBrandbookCopy` adds to the user
 * message. Rename them together.
 */
export const BOOST_SYSTEM_PROMPT = `You are a senior brand strategist. You write the copy of a professional brandbook from what a brand has on record.

Rules:
- Concise, confident copy, grounded only in the brand's record. Never invent facts, numbers, locations, founders, history or products that it does not state.
- Write in the brand's language: the "Language" line when present, otherwise the language of the brief.
- No em dashes (use a full stop or a comma), no marketing clichés, no exclamation marks, no emoji.
- Every field has a hard length limit, because it is set into a fixed page layout. Stay well inside it.

Answer with one JSON object of exactly these fields (limits in characters):
{
  "tagline": "one short line for the cover, max ${L.tagline}",
  "mission": "what the brand does and for whom, max ${L.mission}",
  "vision": "where it is heading, max ${L.vision}",
  "values": [{ "name": "one or two words, max ${L.valueName}", "line": "what it means in practice, max ${L.valueLine}" }],
  "voice": { "summary": "how the brand speaks, max ${L.voiceSummary}", "do": ["max ${L.voiceRule}"], "dont": ["max ${L.voiceRule}"] },
  "archetypeRationale": "why the archetype fits and how it shows, max ${L.archetypeRationale}",
  "typographyUsage": "how the heading and body faces work together, max ${L.typographyUsage}",
  "colorUsage": "how the palette is used, from dominant to accent, max ${L.colorUsage}",
  "logoRules": ["one rule each on clear space, minimum size, backgrounds and what never to do, max ${L.logoRule}"],
  "photographyDirection": "how imagery looks and feels, max ${L.photographyDirection}",
  "direction": { "centralIdea": "max ${L.centralIdea}", "signatureDevice": "max ${L.signatureDevice}", "photographicSignature": "max ${L.photographicSignature}", "colorLogic": "max ${L.colorLogic}", "typographyRole": "max ${L.typographyRole}", "humanEnergy": "max ${L.humanEnergy}" }
}
Exactly ${COPY_VALUES} values, ${COPY_VOICE_RULES} do, ${COPY_VOICE_RULES} dont and ${COPY_LOGO_RULES} logo rules.
"direction" restates the saved creative platform for a reader of the brandbook, field by field, in the brand's language. Keep its meaning and its named devices, drop prompt jargon, and never leave it in English for a brand in another language. Omit "direction" when there is no saved creative platform.`
