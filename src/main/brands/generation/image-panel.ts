/*
 * Draws the pictures of a brand's mood board and settles each as delivered or failed. A job
 * becomes a panel with an ordered list of reference files; runImagePanel fits these to the model,
 * writes the picture's state to the board, buys the image through the queue and stores it, upon
 * which boardPicture delivers it to the board. Errors come in two kinds that steer the rest: a
 * ModelFailure lets a packshot try one other model, while a plain error is final. The references
 * must be settled before the prompt is built, because its instructions depend on what was really
 * attached.
 */
import { randomUUID } from 'node:crypto'
import { workErrorMessage } from '#main/core/channel-errors.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { getAdminModelById } from '#main/core/maker/admin-models.ts'
import { moodImageTelemetryFeatures } from '#main/core/telemetry/telemetry-attribution.ts'
import { completeGeneratedImageRow } from '#main/generation/generation-completions.ts'
import { definePictureUse, persistGeneratedImageFile } from '#main/generation/paid-pictures/paid-picture.ts'
import type { PaidCallResult } from '#main/spending/account/paid-call.ts'
import { type BoughtImage, buyImage, type ImageWishes } from '#main/spending/models/paid-image.ts'
import { isAccountFailure } from '#shared/account/openrouter-errors.ts'
import { brandMedium } from '#shared/brands/brand-medium.ts'
import type { Brand, MoodImage } from '#shared/brands/brands.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { referenceLimit } from '#shared/maker/admin-models.ts'
import { deliverBoardPicture } from '../awaited-pictures.ts'
import { tellOfBoardPicture } from '../board-news.ts'
import { failBrandMoodImage, updateBrandMoodImage } from '../brand-board.ts'
import { requireBrand } from '../brand-store.ts'
import { brandRecipeTitle } from '../recipe-title.ts'
import { brandImageModels, drawnBy, type PanelJob } from './brand-image-models.ts'
import { ensurePatternReference } from './packshots.ts'
import { sendBrandPanel } from './panel-queue.ts'
import {
  type AttachedFile,
  attachReferences,
  orderPanelReferences,
  type PanelReferences,
  referenceInstructions,
} from './panel-references.ts'

/** What all pictures of one order share. */
export interface PanelBrand {
  id: string
  name: string
  styleLayer: string
}

export interface Panel {
  image: PanelJob
  /** The logo, when the picture shows it, comes before the user's own references. */
  referenceFileNames: readonly string[]
}

/** Another model may do what this one could not. */
class ModelFailure extends Error {}

/** Never throws: a failure ends as a failed picture. Retryable means that another model may succeed. */
export async function runImagePanel(brand: PanelBrand, panel: Panel): Promise<{ retryable: boolean }> {
  // Reassigned as the run goes on, so that the catch block settles the picture with the latest
  // state reached.
  let { image } = panel
  try {
    const current = await withPatternReference(brand.id, panel)
    image = current.image
    const references = orderPanelReferences(image, current.referenceFileNames)
    // A model that isn't in the admin list gives undefined here, and referenceLimit decides what
    // that means.
    const limit = referenceLimit(getAdminModelById(image.model)?.supportedParameters)
    const attached = attachReferences(references.names, limit)
    image = withAttachedFiles(image, references, attached)
    // Checked before the purchase, so that no money goes into a picture that lacks its pattern or
    // product. It follows withAttachedFiles, so a failed picture too records what was attached.
    requireAttached(image, references, attached)
    // Written before buying: the board then shows the references and the pattern name that this
    // drawing uses.
    updateBrandMoodImage(brand.id, image)
    const isDrawn = brandMedium(requireBrand(brand.id)).mode === 'illustration-led'
    const prompt = panelPrompt(image, referenceInstructions(references, attached, isDrawn), brand.styleLayer)
    const picture = await buyPicture(brand, image, prompt, {
      aspectRatio: image.aspect,
      referenceImagePaths: attached.map(({ path }) => path),
    })
    // Storing the file ends in boardPicture's complete, which gets these details and puts the
    // picture on the board. Nothing more is written here on success.
    await persistGeneratedImageFile(picture, {
      use: boardPicture,
      details: {
        brandId: brand.id,
        imageId: image.id,
        recipeTitle: recipeTitle(brand),
        features: image.telemetryFeatures,
      },
      namePrefix: 'brand',
    })
    return { retryable: false }
  } catch (error) {
    await failPicture(brand.id, image, error)
    return { retryable: error instanceof ModelFailure }
  }
}

/** A packshot that failed gets a second chance on another model. */
export async function runPackshotPanel(brand: PanelBrand, panel: Panel): Promise<void> {
  const { retryable } = await runImagePanel(brand, panel)
  // False when the failure was final, undefined when no other model is listed; both end the
  // attempt, and the picture stays failed. Otherwise the first model other than the failed one is
  // taken.
  const model = retryable && brandImageModels().find(({ id }) => id !== panel.image.model)
  if (!model) return
  // Starts from the original job, not from the references fitted to the first model, because the
  // second may accept a different number of files. Its own result is ignored, so there are at most
  // two rounds.
  const image = { ...panel.image, ...drawnBy(model, '1:1') }
  updateBrandMoodImage(brand.id, image)
  await runImagePanel(brand, { ...panel, image })
}

export async function runPanelJob(
  brand: PanelBrand,
  image: PanelJob,
  logoFileName: string | null,
): Promise<void> {
  const { patternReferenceFileName, useLogo, productFileName } = image
  // Pattern, logo, product is the order handed on. A job without pattern and with useLogo off
  // keeps just its product.
  const references = [patternReferenceFileName, useLogo ? logoFileName : null, productFileName]
  await runPanel(brand, { image, referenceFileNames: references.filter((name) => name != null) })
}

export async function runPanel(brand: PanelBrand, panel: Panel): Promise<void> {
  // A packshot is recognised by its purpose 'pattern'; other pictures get a single round.
  await (panel.image.purpose === 'pattern' ? runPackshotPanel(brand, panel) : runImagePanel(brand, panel))
}

/** Draws the pictures of a batch. */
export async function runPanelJobs(
  { id, name, logoFileName }: Pick<Brand, 'id' | 'name' | 'logoFileName'>,
  jobs: readonly PanelJob[],
  styleLayer: string,
): Promise<void> {
  // The pictures run side by side. Promise.all would reject at the first error, so the batch
  // relies on runImagePanel turning errors into failed pictures.
  await Promise.all(jobs.map((job) => runPanelJob({ id, name, styleLayer }, job, logoFileName)))
}

/** The pattern of a packshot may have to be drawn anew, under another name. */
async function withPatternReference(brandId: string, panel: Panel): Promise<Panel> {
  const { image, referenceFileNames } = panel
  if (image.purpose !== 'pattern') return panel
  const fileName = await ensurePatternReference(brandId, image)
  if (!fileName) throw failure('errors.board.patternGone')
  // The new name has to replace the earlier one in both places. With 'p1.jpg' redrawn as 'p2.jpg',
  // the list ['p1.jpg', 'logo.png'] becomes ['p2.jpg', 'logo.png']; without the filter the old
  // pattern would be sent along as well.
  const earlier = image.patternReferenceFileName
  if (fileName === earlier) return panel
  return {
    ...panel,
    image: { ...image, patternReferenceFileName: fileName },
    referenceFileNames: [fileName, ...referenceFileNames.filter((name) => name !== earlier)],
  }
}

function withAttachedFiles(
  image: PanelJob,
  { pattern, logo }: PanelReferences,
  attached: readonly AttachedFile[],
): PanelJob {
  const referenceFileNames = attached.map(({ name }) => name)
  // What is neither pattern nor logo counts as material for the telemetry: pattern, logo and
  // product attached give 1.
  const material = referenceFileNames.filter((name) => name !== pattern && name !== logo)
  const telemetryFeatures = moodImageTelemetryFeatures(image, material.length)
  // Null when the logo was left out, so the picture doesn't claim a logo that the model was never
  // given.
  const logoReferenceFileName = referenceFileNames.find((name) => name === logo) ?? null
  return { ...image, referenceFileNames, logoReferenceFileName, telemetryFeatures }
}

/** Without its pattern or its product the picture would be worthless; a logo may be missing. */
function requireAttached(
  { purpose }: MoodImage,
  { pattern, product }: PanelReferences,
  attached: readonly AttachedFile[],
): void {
  const isAttached = (fileName: string) => attached.some(({ name }) => name === fileName)
  // A plain failure, since no other model can make up for a pattern that isn't there.
  if (purpose === 'pattern' && !pattern) throw failure('errors.board.noPattern')
  if (pattern && !isAttached(pattern)) {
    throw new ModelFailure(failureSentence('errors.board.patternUnfit'))
  }
  if (!product || isAttached(product)) return
  // Tries the product alone with room for one file. If even that attaches nothing, the file itself
  // is the trouble and the failure is final. If it works, this model had no place for it beside
  // the others, and another model may have.
  if (attachReferences([product], 1).length === 0) {
    throw failure('errors.board.productGone')
  }
  throw new ModelFailure(failureSentence('errors.board.productUnfit'))
}

function panelPrompt({ prompt }: MoodImage, instructions: readonly string[], styleLayer: string): string {
  // Without instructions this is false, and the filter below drops it, so no empty heading reaches
  // the model.
  const mandatory =
    instructions.length > 0 && ['REFERENCE INSTRUCTIONS — mandatory:', ...instructions].join('\n')
  return [prompt, mandatory, styleLayer].filter(Boolean).join('\n\n')
}

interface BoardPlace {
  brandId: string
  imageId: string
  recipeTitle: string
  /** For the statistics. */
  features: string | undefined
}

export const boardPicture = definePictureUse<BoardPlace>({
  name: 'brand-board',
  noImage: failureSentence('errors.picture.noneReturned'),
  complete: ({ recordId, fileName, aspectRatio }, { brandId, imageId, recipeTitle: title, features }) => {
    const telemetry = { source: 'brand_moodboard', features }
    // The image record is completed before the board learns the file name.
    completeGeneratedImageRow(recordId, { fileName, aspectRatio, recipeTitle: title, telemetry })
    deliverBoardPicture(brandId, imageId, fileName)
  },
})

async function buyPicture(
  brand: PanelBrand,
  image: MoodImage,
  fullPrompt: string,
  wishes: Pick<ImageWishes, 'aspectRatio' | 'referenceImagePaths'>,
): Promise<BoughtImage> {
  // One order id covers whatever number of times the queue calls the function below. The counter
  // rises inside it, so a second sending is attempt 2 of the same order.
  const orderId = randomUUID()
  let attempt = 0
  const call = await sendBrandPanel(async () => {
    // While the picture waited for its turn, the user may have deleted the brand.
    requireBrand(brand.id)
    attempt += 1
    return buyImage(
      {
        modelId: image.model,
        source: 'brand',
        brandIds: [brand.id],
        prompt: image.prompt,
        fullPrompt,
        referenceFileNames: image.referenceFileNames,
        recipeTitle: recipeTitle(brand),
        orderId,
        attempt,
      },
      { ...wishes, resolution: image.resolution, quality: image.quality, outputFormat: 'jpg' },
    )
  })
  if (call.ok) return call
  throw callFailure(call)
}

function callFailure({ error, errorCategory }: Extract<PaidCallResult, { ok: false }>): Error {
  // After a time-out the picture may already have been paid for.
  const final = errorCategory === 'timeout' || isAccountFailure(errorCategory)
  // A time-out or an account failure becomes a plain Error, which stops runPackshotPanel from
  // buying again. Other failures become a ModelFailure and allow the second model.
  return final ? new Error(error) : new ModelFailure(error)
}

function recipeTitle(brand: PanelBrand): string {
  return brandRecipeTitle(brand, 'Brand mood board')
}

async function failPicture(brandId: string, image: MoodImage, error: unknown): Promise<void> {
  const message = workErrorMessage(error, failureSentence('errors.post.pictureFailed'), 'brand-image')
  console.error('[brand-image]', brandId, image.id, message)
  try {
    await patientTransaction(() => failBrandMoodImage(brandId, image, message))
    // Sent only once the failure is written, so that whoever reacts to the news finds it on the
    // board.
    tellOfBoardPicture(brandId)
  } catch (unwritten) {
    // The other pictures of the batch go on; this one is settled at the next start.
    console.error('[brand-image]', brandId, image.id, unwritten)
  }
}
