/*
 * Has a logo drawn from an idea and files it with the brand. generateBrandLogo builds the prompt
 * and lets drawBrandLogo go through the vector models until one returns a picture; storing that
 * picture then runs the store and complete steps of logoPicture. Complete decides where the logo
 * ends up: with a candidate, as the brand's logo, or merely kept. The details passed along, above
 * all which logo the brand had when the order began, are what that decision rests on.
 */
import { randomUUID } from 'node:crypto'
import { listBrandLogoModels } from '#main/core/maker/model-tiers.ts'
import { completeGeneratedImageRow } from '#main/generation/generation-completions.ts'
import { definePictureUse, persistGeneratedImageFile } from '#main/generation/paid-pictures/paid-picture.ts'
import { saveBrandLogoUpload } from '#main/media/brand-logos.ts'
import { failureOf } from '#main/media/failure.ts'
import { settlePaidCall } from '#main/spending/account/paid-call.ts'
import { type BoughtImage, buyImage } from '#main/spending/models/paid-image.ts'
import {
  extractOpenRouterFailureReason,
  extractOpenRouterImage,
} from '#main/spending/openrouter/image-answers.ts'
import { isAccountFailure } from '#shared/account/openrouter-errors.ts'
import { buildBrandFacts } from '#shared/brands/brand-prompts.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { BRAND_LOGO_MODEL_ID } from '#shared/maker/admin-models.ts'
import { deliverLogoCandidate, keepLogo } from '../awaited-pictures.ts'
import { getBrand, updateBrand } from '../brand-store.ts'
import { brandRecipeTitle } from '../recipe-title.ts'

const TELEMETRY_SOURCE = 'brand_logo'

export interface LogoOrder {
  brandId: string
  brand: Brand
  /**
   * What the drawing model follows; logoSummary is carried along and stored with the result.
   */
  logoIdea: string
  logoSummary: string
  /** The drawing is for this candidate of the brand's build; without one it becomes the brand's logo. */
  candidateId?: string
}

export interface LogoPair {
  fileName: string
  svgFileName: string
}

/** Draws a logo and stores it. Fails with the reason that people read. */
export async function generateBrandLogo(order: LogoOrder): Promise<LogoPair> {
  // Puts the summary of this order on the brand in place of the stored one, so that title and
  // prompt are made from the new concept.
  const brand = { ...order.brand, logoSummary: order.logoSummary }
  const recipeTitle = brandRecipeTitle(brand, 'Brand logo')
  try {
    const prompt = buildLogoImagePrompt(brand, order.logoIdea)
    const { brandId, logoIdea, logoSummary, candidateId } = order
    // Read before the drawing starts, because drawing takes time and the brand's logo may change
    // meanwhile. Complete compares it with the logo present by then.
    const replaces = getBrand(brandId)?.logoFileName ?? null
    const drawing = await drawBrandLogo({ brandId, prompt, recipeTitle })
    const { fileName } = await persistGeneratedImageFile(drawing, {
      use: logoPicture,
      details: { brandId, logoIdea, logoSummary, candidateId, recipeTitle, replaces },
      namePrefix: 'brand-logo',
      fallbackExt: 'png',
    })
    return logoPair(fileName)
  } catch (error) {
    // Logged here and passed on unchanged, so the caller still has to handle the failure.
    console.error('[brand-logo]', order.brandId, failureOf(error).error)
    throw error
  }
}

/** Asks one vector model after the other until one draws. Each attempt is a paid call of the same order, the last still open. */
export async function drawBrandLogo(order: {
  brandId: string
  prompt: string
  recipeTitle: string
}): Promise<BoughtImage> {
  // The attempts share this id and are numbered by the position of their model, from 1.
  const orderId = randomUUID()
  let lastFailure = failure('errors.logo.failed')
  for (const [index, modelId] of logoModelIds().entries()) {
    const call = await buyImage(
      {
        modelId,
        source: 'brand',
        telemetrySource: TELEMETRY_SOURCE,
        brandIds: [order.brandId],
        prompt: order.prompt,
        recipeTitle: order.recipeTitle,
        orderId,
        attempt: index + 1,
      },
      // Vector models answer with SVG whatever they are asked for.
      { aspectRatio: '1:1', outputFormat: 'png' },
    )
    // A call can succeed and still hold no picture, so both are checked. The returned call isn't
    // settled here; that is left to the storing of the picture.
    if (call.ok && extractOpenRouterImage(call.data)) return call
    lastFailure = new Error(
      call.ok
        ? extractOpenRouterFailureReason(call.data) || failureSentence('errors.picture.noneReturned')
        : call.error,
    )
    console.error('[brand-logo]', modelId, lastFailure.message)
    // An answer without a picture is settled as failed before the next model is asked. A denial,
    // an account failure or a time-out ends the loop instead. If model 1 returns no image and
    // model 2 times out, model 3 isn't asked and the time-out is what gets thrown.
    if (call.ok) settlePaidCall(call.logRowId, { ok: false, error: lastFailure.message })
    else if (call.denial || isAccountFailure(call.errorCategory) || call.errorCategory === 'timeout') break
  }
  throw lastFailure
}

/** There is always one, the best first. */
export function logoModelIds(): string[] {
  try {
    const listed = listBrandLogoModels().map((model) => model.id)
    // An empty list falls through to the fixed model, just as an error does, so drawBrandLogo has
    // at least one round.
    if (listed.length > 0) return listed
  } catch (error) {
    console.error('[brand-generate] admin models unavailable:', error)
  }
  return [BRAND_LOGO_MODEL_ID]
}

interface LogoPlace extends Pick<LogoOrder, 'brandId' | 'logoIdea' | 'logoSummary' | 'candidateId'> {
  recipeTitle: string
  /** The logo that the brand had when this one was ordered. */
  replaces: string | null
}

export const logoPicture = definePictureUse<LogoPlace>({
  name: 'brand-logo',
  store: async ({ data, ext }, stem) => {
    // The logo has its own way of being saved, under the given stem; a refusal becomes an error,
    // so complete isn't reached with a missing file.
    const saved = await saveBrandLogoUpload(`generated-logo.${ext}`, data, stem)
    if (!saved.ok) throw new Error(saved.error)
    // The picture counts as a jpg whatever format the model delivered. logoPair depends on that
    // ending to find the drawing beside it.
    return { fileName: saved.fileName, ext: 'jpg' }
  },
  complete: ({ recordId, fileName, aspectRatio }, place) => {
    const { brandId, candidateId, logoIdea, logoSummary, recipeTitle, replaces } = place
    const telemetry = { source: TELEMETRY_SOURCE, features: 'brand' }
    completeGeneratedImageRow(recordId, { fileName, aspectRatio, recipeTitle, telemetry })
    const { svgFileName } = logoPair(fileName)
    const logo = { fileName, svgFileName, logoIdea, logoSummary }
    // A candidate takes precedence. Otherwise the logo is replaced only if it is still the one
    // from the time of the order: ordered over a.jpg, the drawing takes its place, but if b.jpg
    // has been set meanwhile, b.jpg stays and the drawing is kept aside. For a deleted brand the
    // left side is undefined, which never equals null, so that case also goes to keepLogo.
    if (candidateId) deliverLogoCandidate(brandId, candidateId, logo)
    else if (getBrand(brandId)?.logoFileName === replaces) {
      // File names, idea and summary change in one update, so the texts keep describing the logo
      // that is shown.
      updateBrand(brandId, { logoFileName: fileName, logoSvgFileName: svgFileName, logoIdea, logoSummary })
    } else keepLogo(brandId, logo)
  },
})

/** The drawing stands beside its picture, under the same name. */
function logoPair(fileName: string): LogoPair {
  // "mark.jpg" gives "mark.svg". A name with another ending would come back unchanged, and both
  // fields would then point to the same file.
  return { fileName, svgFileName: fileName.replace(/jpg$/, 'svg') }
}

/** What the vector model draws from: it knows nothing else of the brand. */
export function buildLogoImagePrompt(brand: Brand, logoIdea: string | null): string {
  const name = brand.name.trim() || 'the brand'
  // The lines are joined with line breaks, and the empty strings make blank lines between the
  // sections. Without an idea, null or empty, the model is told to invent a mark, and the flat
  // look applies.
  return [
    `Draw the final logo artwork for "${name}": the logo itself as a clean digital asset, flat on the canvas. Not a mockup, not a photograph, not a presentation board, not a logo sheet.`,
    'The output is a VECTOR file, so every shape must be a deliberate closed path: no raster texture, no blur, no soft edges, no halftone, no image trace of a photograph.',
    '',
    'THE BRAND — everything below is about the FEELING the mark must carry:',
    buildBrandFacts(brand),
    '',
    logoIdea
      ? `THE MARK TO DRAW — follow this concept exactly: ${logoIdea}`
      : "THE MARK TO DRAW: invent ONE simple, ownable mark for this brand — a geometric or line-drawn symbol, a monogram, or a distinctive wordmark lockup. Whatever a real studio would present as this brand's primary mark.",
    '',
    'STRICT RULES:',
    "- BLACK AND WHITE ONLY: pure black (#000000) artwork on a pure white (#FFFFFF) background, exactly those two values. White is only for the ground and for shapes knocked out of the mark. Ignore the brand's palette: no colour, no gradients, no shadows, no glow, no texture, no paper grain, no 3D, no bevel, no reflection, no partial opacity.",
    `- ${isHandDrawn(logoIdea ?? '') ? HAND_DRAWN_LOOK : FLAT_LOOK} It has to still read at 16 pixels, so keep the silhouette simple and the detail coarse.`,
    '- One logo, centred, with a generous even white margin on all four sides. Nothing else in the frame: no variations, no grid, no construction lines, no swatches, no annotations, no border, no watermark, no interface.',
    `- The only readable text allowed is the brand name, spelled exactly "${name}", and only when the concept is a wordmark or a mark with a wordmark lockup. No tagline, no descriptor, no placeholder lettering.`,
  ].join('\n')
}

/**
 * Takes the place of FLAT_LOOK in the strict rules. Both demand closed shapes, since the rest of
 * the prompt asks for a vector file.
 */
const HAND_DRAWN_LOOK =
  'HAND-DRAWN look: drawn, not constructed, with living line weight and the character of the tool that the concept names. Still one flat, solid-black mark of closed shapes: no sketch scribbles, no hatching, no shading, no pencil roughs.'
const FLAT_LOOK = 'Flat vector look: crisp closed shapes, even stroke weights, clean curves, print-ready.'

function isHandDrawn(idea: string): boolean {
  // Whole words count, in upper or lower case: "hand drawn" and "brush" match, "brushed" doesn't.
  // "wobbl" needs only a word's start, so "wobbly" and "wobbling" match too.
  return /\b(?:hand[- ]drawn|brush|marker|painted|inked)\b|\bwobbl/i.test(idea)
}
