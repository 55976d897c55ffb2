/*
 * Has a model describe the product photos of a brand and stores one description for each file. A
 * few workers share a queue of file names, skip files that are absent or already described, and
 * hand the rest to a single run per file, which other callers can join. Two maps in memory hold
 * the state between calls: the runs in progress and the time of each file's last failure. Failures
 * of a run are logged and end there, so callers learn of them only by the description that is
 * still missing.
 */
import { patientTransaction, statement } from '#main/core/database/database.ts'
import { failureOf } from '#main/media/failure.ts'
import { mediaFileExists } from '#main/media/media-folder.ts'
import { runBrandTextCompletion } from '#main/spending/models/brand-text-completion.ts'
import { BRAND_TEXT_MAX_CHARS, clipText } from '#shared/brands/brand-text.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { isRecord, textOrEmpty, textStart, trimmedText } from '#shared/records.ts'
import { getBrand } from './brand-store.ts'
import { brandRecipeTitle } from './recipe-title.ts'

/**
 * It holds for one call: two brands with different photos can have six analyses running at once.
 */
const ANALYSIS_CONCURRENCY = 3
const ANALYSIS_MAX_TOKENS = 4_000
const ANALYSIS_TIMEOUT_MS = 90_000
const ANALYSIS_IMAGE_SIDE = 1536
const PRODUCT_NAME_MAX_CHARS = 80
/** Raise it when the prompt changes: every photo is then described anew. */
const PRODUCT_ANALYSIS_VERSION = 2
/**
 * 30 * 60,000 ms is 1,800,000 ms, or half an hour, in which a failed photo isn't tried again.
 */
const FAILURE_COOLDOWN_MS = 30 * 60_000

/** By file, for all brands that share a photo. */
const running = new Map<string, Promise<void>>()
/**
 * Kept in memory only, so a restart ends the wait early.
 */
const failedAt = new Map<string, number>()

/** Sees to it that every product photo of the brand is described, as far as the models can. Never fails. */
export async function ensureBrandProductAnalyses(brandId: string): Promise<void> {
  const brand = getBrand(brandId)
  if (!brand) return
  const queue = brand.productShots.map((shot) => shot.fileName)
  const work = async () => {
    // Taking a name has no await in it, so two workers can't get the same entry.
    for (let fileName = queue.shift(); fileName; fileName = queue.shift()) {
      // An absent file isn't noted as a failure, so the next call looks for it again.
      const present = await mediaFileExists(fileName)
      // Asked only now: another brand with the same photo may have had it described meanwhile.
      if (present && needsAnalysis(fileName)) await analyzeOnce(fileName, brand)
    }
  }
  // The length is worked out before the first worker takes a name. Five photos give three workers,
  // two give two, and none gives none.
  await Promise.all(Array.from({ length: Math.min(ANALYSIS_CONCURRENCY, queue.length) }, work))
}

function needsAnalysis(fileName: string): boolean {
  // Without an earlier failure the difference is Infinity, which is never below the cooldown.
  if (Date.now() - (failedAt.get(fileName) ?? Number.NEGATIVE_INFINITY) < FAILURE_COOLDOWN_MS) return false
  const current = statement(
    `SELECT 1 FROM brand_product_analyses
     WHERE file_name = ? AND description IS NOT NULL AND prompt_version >= ?`,
  ).get(fileName, PRODUCT_ANALYSIS_VERSION)
  // A row counts only with a description and at least the current version, so an older one leads
  // to a new analysis.
  return current === undefined
}

/**
 * Whoever asks while a run is in progress gets the same promise, and so a description made with
 * the first caller's brand name and industry. The catch makes that promise resolve even after a
 * failure, so a worker goes on to its next photo.
 */
function analyzeOnce(fileName: string, brand: Brand): Promise<void> {
  let analysis = running.get(fileName)
  if (!analysis) {
    analysis = analyze(fileName, brand)
      .then(() => void failedAt.delete(fileName))
      .catch((error: unknown) => {
        failedAt.set(fileName, Date.now())
        console.error('[brand-products]', fileName, failureOf(error).error)
      })
      .finally(() => running.delete(fileName))
    // The finally above can't run before this line, as promise callbacks wait for the current code
    // to end. The entry is thus set first and removed later.
    running.set(fileName, analysis)
  }
  return analysis
}

async function analyze(fileName: string, brand: Brand): Promise<void> {
  const { content, modelId } = await runBrandTextCompletion({
    system: ANALYSIS_SYSTEM_PROMPT,
    user: [
      `Brand: ${brand.name || 'untitled'}`,
      ...(brand.industry ? [`Industry: ${brand.industry}`] : []),
      'Describe the product in the attached photograph.',
    ].join('\n'),
    attachments: [{ kind: 'image', fileName, maxDimension: ANALYSIS_IMAGE_SIDE }],
    responseFormat: { type: 'json_object' },
    maxTokens: ANALYSIS_MAX_TOKENS,
    timeoutMs: ANALYSIS_TIMEOUT_MS,
    preferWeb: false,
    tier: 'tier_fast',
    logPrompt: `Product shot analysis: ${fileName}`,
    recipeTitle: brandRecipeTitle(brand, 'Brand products'),
    taskLabel: 'Product shot analysis',
    forImage: true,
  })
  // An answer that isn't JSON throws here and so starts the cooldown like any other failure.
  const answer: unknown = JSON.parse(content)
  const { name, description } = isRecord(answer) ? answer : {}
  const text = clipText(textOrEmpty(description), BRAND_TEXT_MAX_CHARS)
  // An empty description must not be stored: needsAnalysis asks only that it isn't NULL and would
  // take the photo as done.
  if (!text) throw failure('errors.brand.productDescription')
  // A missing name is no failure and is stored as empty text.
  await patientTransaction(() =>
    writeProductAnalysis(fileName, {
      name: textStart(trimmedText(name) ?? '', PRODUCT_NAME_MAX_CHARS),
      description: text,
      modelId,
      version: PRODUCT_ANALYSIS_VERSION,
    }),
  )
}

export interface ProductAnalysis {
  name: string
  description: string
  modelId: string
  version: number
}

/**
 * One row per file: a new analysis replaces the whole row, its creation time included. A version
 * below PRODUCT_ANALYSIS_VERSION leaves the photo due for another analysis.
 */
export function writeProductAnalysis(fileName: string, analysis: ProductAnalysis): void {
  statement(
    `INSERT OR REPLACE INTO brand_product_analyses
       (file_name, name, description, model_id, created_at, prompt_version)
     VALUES (?, ?, ?, ?, ?, ?)`,
  ).run(fileName, analysis.name, analysis.description, analysis.modelId, Date.now(), analysis.version)
}

/**
 * The keys in the last line are the ones that analyze reads, so both have to change together.
 */
const ANALYSIS_SYSTEM_PROMPT = `You are a product photographer and art director preparing a brief for an image model.

You receive ONE photograph of a real product (a packshot). Describe what is visible so that a prompt writer who cannot see the photo can stage the product in a new scene without changing it.

Cover, concretely and briefly:
- what the product is and its category;
- silhouette and proportions as they appear (tall and narrow, flat and wide, rounded…);
- materials, surface finish, colours and any transparency or reflections;
- the label or printed branding: where it sits, its colours, and any clearly readable text quoted exactly;
- the parts or details that make it recognisable;
- how the product is naturally used: held, worn, poured, applied, eaten, carried, placed on a surface, operated…

Describe only what the photo shows. Never guess measurements, weights, volumes or any other number that is not printed on the product, and never invent text you cannot read. Ignore the background, the props and the lighting of this photo.

Return ONLY valid minified JSON, no markdown, exactly:
{"name":"<short English product name, max 6 words>","description":"<English description, 60-110 words>"}`
