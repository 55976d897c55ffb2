import { createHash } from 'node:crypto'
import type { BrandEssenceAnswer } from '#bridge/brands.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { errorText } from '#main/core/error-text.ts'
import { firstTierModelId } from '#main/core/maker/model-tiers.ts'
import { hasLogoPicture } from '#main/media/brand-logos.ts'
import { askLanguageModel } from '#main/spending/models/language-model.ts'
import { buildBrandFacts, buildBrandStyleLayer } from '#shared/brands/brand-prompts.ts'
import { BRAND_DIRECTION_MAX_CHARS, compactBrandText } from '#shared/brands/brand-text.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { OPENROUTER_EMPTY_RESPONSE } from '#shared/generation/generation-rules.ts'
import { readBrandEssenceCache, writeBrandEssenceCache } from './brand-caches.ts'
import { getBrand } from './brand-store.ts'
import { brandRecipeTitle } from './recipe-title.ts'

/** Raise it when the prompt changes: every stored essence is then written anew. */
const PROSE_PROMPT_VERSION = 7
const ESSENCE_MAX_CHARS = BRAND_DIRECTION_MAX_CHARS
const ESSENCE_TIMEOUT_MS = 60_000
const ESSENCE_MAX_TOKENS = 5_000

export interface EssenceOptions {
  /** Asks the model even when a current essence is stored. */
  force?: boolean
  /** For an earlier prompt that is rendered again in the brand's current style. */
  preferBrandStyle?: boolean
}

/** The hidden text that goes with every image made for the brand. It costs a model call when the brand has changed. */
export async function resolveBrandEssence(
  brand: Brand,
  { force = false, preferBrandStyle = false }: EssenceOptions = {},
): Promise<BrandEssenceAnswer> {
  try {
    const hash = brandEssenceProseHash(brand)
    const prose = (!force && cachedProse(brand.id, hash)) || (await resolveProse(brand, hash))
    const essence = composeBrandEssence(brand, prose, preferBrandStyle)
    // The image may be ordered with it.
    await hasLogoPicture(brand)
    return { ok: true, essence, logoFileName: brand.logoFileName }
  } catch (error) {
    return { ok: false, error: errorText(error) || 'Failed to build brand essence.' }
  }
}

/** The same for whoever can't go on without it: fails where the essence can't be written. */
export async function moodboardBrandStyleLayer(brand: Brand, options?: EssenceOptions): Promise<string> {
  const answer = await resolveBrandEssence(brand, options)
  if (!answer.ok) throw new Error(answer.error)
  return answer.essence.trim()
}

export function composeBrandEssence(brand: Brand, prose: string, preferBrandStyle = false): string {
  return buildBrandStyleLayer(brand, prose, preferBrandStyle)
}

/** The essence that was written for the brand as it is now; null when there is none. */
export function currentBrandEssence(brandId: string): string | null {
  const brand = getBrand(brandId)
  return brand && cachedProse(brandId, brandEssenceProseHash(brand))
}

function cachedProse(brandId: string, hash: string): string | null {
  const cache = readBrandEssenceCache(brandId)
  return cache?.hash === hash ? cache.essence || null : null
}

/** Changes with everything that the essence is written from. The name isn't part of it. */
export function brandEssenceProseHash(brand: Brand): string {
  const inputs = {
    v: PROSE_PROMPT_VERSION,
    industry: brand.industry,
    companyDescription: brand.companyDescription,
    brandContext: brand.brandContext,
    logoSummary: brand.logoSummary,
    description: brand.description,
    creativePlatform: brand.creativePlatform,
    sliders: brand.sliders,
    colors: brand.colors,
    preferredColors: brand.preferredColors,
    targetAudience: brand.targetAudience,
    ageRange: brand.ageRange,
    fonts: brand.fonts,
    archetype: brand.archetype,
    illustrationSystem: brand.illustrationSystem,
    typographyStyle: brand.typographyStyle,
    imageryStyle: brand.imageryStyle,
    illustrationLevel: brand.illustrationLevel,
    imageryNote: brand.imageryNote,
    avoidList: brand.avoidList,
  }
  return createHash('sha1').update(JSON.stringify(inputs)).digest('hex')
}

const running = new Map<string, Promise<string>>()
const latestHash = new Map<string, string>()
/** By the hash of a state that its brand isn't in: it may get there yet, or come back to it. */
const waiting = new Map<string, string>()

/** Whoever asks for the same brand in the same state shares one call. */
export function resolveProse(brand: Brand, hash: string): Promise<string> {
  const key = `${brand.id}:${hash}`
  let task = running.get(key)
  if (!task) {
    latestHash.set(brand.id, hash)
    task = writeProse(brand, hash).finally(() => {
      running.delete(key)
      if (latestHash.get(brand.id) === hash) latestHash.delete(brand.id)
    })
    running.set(key, task)
  }
  return task
}

async function writeProse(brand: Brand, hash: string): Promise<string> {
  const { prose } = await generateBrandEssenceProse(brand)
  await patientTransaction(() => {
    // A slower call for an earlier state of the brand must not replace the newer essence.
    if (latestHash.get(brand.id) !== hash) return
    // The stored one still fits: the brand was given back what it had, or takes on its new direction only later.
    const stored = readBrandEssenceCache(brand.id)
    if (stored?.hash !== hash && currentBrandEssence(brand.id) !== null) return void waiting.set(hash, prose)
    if (stored?.essence && stored.hash) waiting.set(stored.hash, stored.essence)
    writeBrandEssenceCache(brand.id, prose, hash)
  })
  return prose
}

/** For whoever brings the brand into the state that it was written for, in the same transaction: it is paid for. */
export function keepEarlyEssence(brandId: string): void {
  const brand = getBrand(brandId)
  if (!brand) return
  const hash = brandEssenceProseHash(brand)
  const prose = waiting.get(hash)
  if (prose && !cachedProse(brandId, hash)) writeBrandEssenceCache(brandId, prose, hash)
}

export async function generateBrandEssenceProse(brand: Brand): Promise<{ prose: string; modelId: string }> {
  const modelId = firstTierModelId('tier_fast')
  const prose = await askLanguageModel(
    {
      kind: 'enrichment',
      modelId,
      source: 'brand',
      prompt: `Brand essence: ${brand.name}`,
      recipeTitle: brandRecipeTitle(brand, 'Brand essence'),
      taskLabel: 'Brand essence',
      forImage: true,
    },
    {
      system: ESSENCE_SYSTEM_PROMPT,
      user: buildBrandFacts(brand),
      maxTokens: ESSENCE_MAX_TOKENS,
      timeoutMs: ESSENCE_TIMEOUT_MS,
    },
    (reply) => {
      const text = compactBrandText((reply ?? '').replaceAll('```', ''))
      if (!text) throw new Error(OPENROUTER_EMPTY_RESPONSE)
      return text
    },
  )
  return { prose, modelId }
}

const ESSENCE_SYSTEM_PROMPT = `You are a senior brand director. You receive the internal specification of a brand and distil the quintessence of its visual identity into one tight directive that can be appended to any image prompt.

Rules:
- Preserve the saved creative platform: its signature device, its use of the palette, its human energy. Distil it, never propose anew. Invent no motifs, overlays, materials or camera rules that it doesn't contain.
- The "Mood" line is the user's latest direction: keep its specific decisions. The exact current palette, fonts, medium and imagery note override any outdated wording.
- Translate the archetype and the personality traits into one coherent visible treatment. Explicit decisions of the user and the creative platform outrank archetype stereotypes. Never write a list of contradictory traits.
- Capture mood, personality and aesthetic: how the images should feel.
- Describe one concrete, repeatable visual signature: colour hierarchy, direction and quality of light, shadow depth, contrast, texture and finish, framing distance or crop, materials, movement and human energy.
- Sterility is an option, never the default. Use the words "clean", "premium", "professional", "beautiful" and "modern" only when you translate them at once into visible decisions. Every directive needs an energy that can be felt.
- One colour role clearly dominates. Illustration-led work may repeat its inks coherently; photography and hybrid work keep natural material colour and limit the drawn layer to one or two inks of the palette.
- For an illustration-led medium, open with the medium and describe form, line, fill, finish and spatial logic. Use no photographic language, except for an application mockup that is asked for explicitly.
- For a photo-led hybrid, describe both a photographic signature and exactly how the drawn layer of few colours relates to the real subject in the same frame. Never alternate between separate photographs and separate illustrations.
- Write no hex codes and no font lists: they are appended separately. Turn archetypes and traits into visual decisions, never into names or lists.
- Make positive statements only. Write no negation, no exclusion and nothing from the "Avoid" line: exclusions are appended separately.
- This is a style layer: invent and name no subject, scene, product or logo.
- Write no company name, no audience demographics, no company history, and never the word "brand".
- Use concrete, comma-separated visual descriptors, not marketing copy.
- Answer with one paragraph of at most ${ESSENCE_MAX_CHARS} characters, in English only.`
