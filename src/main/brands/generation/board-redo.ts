import { workErrorMessage } from '#main/core/channel-errors.ts'
import { inTransaction, patientTransaction } from '#main/core/database/database.ts'
import { getAdminModelById } from '#main/core/maker/admin-models.ts'
import { earlierPicturesFinished } from '#main/generation/paid-pictures/take-up.ts'
import { aspectForSlot } from '#shared/brands/board/mood-slots.ts'
import { redoReferences } from '#shared/brands/board/redo-references.ts'
import type { Brand, MoodImage } from '#shared/brands/brands.ts'
import type { FailedOrder } from '#shared/brands/failed-order.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { picturePriceCents } from '#shared/generation/picture-price.ts'
import {
  failBrandMoodImage,
  orderedImages,
  orderFailure,
  redoFailure,
  redoOrder,
  updateBrandMoodImage,
} from '../brand-board.ts'
import { moodboardBrandStyleLayer } from '../brand-essence.ts'
import { noteBrandError, setBrandStatus, settleBrand } from '../brand-status.ts'
import { getBrand } from '../brand-store.ts'
import { assertBoardStays } from './board-additions.ts'
import { requireBrandKey } from './brand-balance.ts'
import {
  adminBrandImageModel,
  type BrandImageModel,
  brandImageModels,
  drawnBy,
  enabledBrandImageModel,
} from './brand-image-models.ts'
import { finalizeLaunchedBrandStatus, isBrandGenerationActive, launchBrandGeneration } from './brand-tasks.ts'
import { boardPicture, type Panel, runImagePanel, runPanel } from './image-panel.ts'

const MODEL_GONE = failureSentence('errors.model.gone')

/** Draws one picture of the board again: on the given model, or on its own. */
export function regenerateBrandMoodImage(
  brandId: string,
  imageId: string,
  modelId: string | null = null,
): Brand | null {
  const brand = getBrand(brandId)
  if (!brand) return null
  const image = findMoodImage(brand, imageId)
  if (!image) throw failure('errors.missing.boardImage')
  assertBoardStays(brandId)
  if (image.status === 'processing') throw failure('errors.board.imageBusy')
  requireBrandKey()
  const panel = prepareMoodImageRedo(brand, image, resolveRedoModel(image, modelId))
  inTransaction(() => {
    updateBrandMoodImage(brandId, panel.image)
    // The page tells of a failure that it didn't know of before.
    if (brand.status !== 'error') setBrandStatus(brandId, brand.status)
  })
  void redoOneImage(brand, panel)
  return getBrand(brandId)
}

async function redoOneImage(brand: Brand, panel: Panel): Promise<void> {
  try {
    const [awaited] = await notBroughtBack(brand.id, [panel.image])
    if (awaited) {
      const styleLayer = await moodboardBrandStyleLayer(brand, { preferBrandStyle: true })
      await runImagePanel({ id: brand.id, name: brand.name, styleLayer }, panel)
    }
  } catch (error) {
    console.error('[brand-image:regen-one]', brand.id, panel.image.id, error)
    const message = workErrorMessage(error, failureSentence('errors.post.pictureFailed'), 'brand-image')
    await patientTransaction(() => failBrandMoodImage(brand.id, panel.image, message))
  }
  await patientTransaction(() => settleRedo(brand.id, panel.image.id))
}

function settleRedo(id: string, imageId: string): void {
  const brand = getBrand(id)
  if (!brand) return
  const image = findMoodImage(brand, imageId)
  const ordered = image ? [image] : []
  const error = redoFailure(ordered)
  const order = withEarlierRedos(redoOrder(ordered), brand.failedOrder)
  if (!isBrandGenerationActive(id)) settleBrand(id, { error, order })
  else if (error) noteBrandError(id, error, order)
}

/** Redone side by side, several can fail: one retry is for all of them. */
function withEarlierRedos(order: FailedOrder | null, earlier: FailedOrder | null): FailedOrder | null {
  if (order?.kind !== 'redo' || earlier?.kind !== 'redo') return order
  const others = earlier.images.filter(({ id }) => order.images.every((image) => image.id !== id))
  return { kind: 'redo', images: [...others, ...order.images] }
}

/** Draws every picture of the board again, each on its own model. */
export function regenerateBrandImages(brandId: string): Brand | null {
  const brand = getBrand(brandId)
  if (!brand) return null
  const images = brand.moodImages ?? []
  return redoBoardImages(
    brand,
    images.map((image) => ({ id: image.id, modelId: resolveRedoModel(image).id })),
  )
}

/** Those of the given pictures that are still on the board. */
export function redoBoardImages(brand: Brand, wanted: readonly WantedRedo[]): Brand | null {
  const images = wanted.filter(({ id }) => findMoodImage(brand, id))
  if (images.length === 0) throw failure('errors.board.nothingToRedo')
  if (brand.moodImages?.some(({ status }) => status === 'processing')) {
    throw failure('errors.board.waitForImages')
  }
  requireBrandKey()
  return launchBrandGeneration(brand.id, {
    run: async () => {
      await redoMoodImages(brand, images)
      const redone = orderedImages(brand.id, images)
      finalizeLaunchedBrandStatus(brand.id, orderFailure(brand.id, images), redoOrder(redone))
    },
    logScope: '[brand-generate:regen]',
    fallbackError: 'Failed to redo images.',
    order: { kind: 'redo', images },
  })
}

interface WantedRedo {
  id: string
  modelId: string
}

/** Draws the given pictures of the board again, with their own settings, and their own model where none is named. */
export async function redoMoodImages(
  { id }: Brand,
  wanted: readonly (MoodImage | WantedRedo)[],
): Promise<void> {
  const images = await notBroughtBack(id, wanted)
  const ordered = getBrand(id)
  if (!ordered || images.length === 0) return
  requireBrandKey()
  const styleLayer = await moodboardBrandStyleLayer(ordered, { preferBrandStyle: true })
  // While the style was written, the user may have taken pictures off the board.
  const brand = getBrand(id)
  if (!brand) return
  const panels = images.flatMap((image) => {
    const shown = findMoodImage(brand, image.id)
    // The model that was chosen for it may have been switched off since the order failed.
    const chosen = 'modelId' in image ? enabledBrandImageModel(image.modelId) : null
    return shown ? [prepareMoodImageRedo(brand, shown, chosen ?? resolveRedoModel(shown))] : []
  })
  // All or none: a picture that was only marked would look as if it were being drawn for ever.
  await patientTransaction(() => {
    for (const { image } of panels) updateBrandMoodImage(id, image)
    setBrandStatus(id, 'images_pending')
  })
  const order = { id, name: brand.name, styleLayer }
  await Promise.all(panels.map((panel) => runPanel(order, panel)))
}

/** What an earlier run has paid for may still be on its way to the board: the pictures that don't come with it. */
async function notBroughtBack<Image extends { id: string }>(
  brandId: string,
  images: readonly Image[],
): Promise<Image[]> {
  const fileNames = () => new Map(getBrand(brandId)?.moodImages?.map(({ id, fileName }) => [id, fileName]))
  const before = fileNames()
  await earlierPicturesFinished(boardPicture)
  const now = fileNames()
  return images.filter(({ id }) => now.get(id) === before.get(id))
}

/** What the redo of one picture costs in cents; null when that isn't known. */
export function brandMoodImageRedoPriceCents(
  brandId: string,
  imageId: string,
  modelId: string | null = null,
): number | null {
  const brand = getBrand(brandId)
  const image = brand && findMoodImage(brand, imageId)
  const model = image && findRedoModel(image, modelId)
  return model ? picturePriceCents(getAdminModelById(model.id), image.resolution) : null
}

function findMoodImage({ moodImages }: Brand, imageId: string): MoodImage | null {
  return moodImages?.find(({ id }) => id === imageId) ?? null
}

function resolveRedoModel(image: MoodImage, modelId: string | null = null): BrandImageModel {
  const model = findRedoModel(image, modelId)
  if (!model) throw new Error(MODEL_GONE)
  return model
}

/** A picture's own model may be asked for although it was switched off since: the paid call then says so. */
function findRedoModel(image: MoodImage, modelId: string | null): BrandImageModel | null {
  if (modelId === image.model) return adminBrandImageModel(modelId)
  if (modelId !== null) return enabledBrandImageModel(modelId)
  const pool = brandImageModels()
  return pool.find(({ id }) => id === image.model) ?? enabledBrandImageModel(image.model) ?? pool[0]
}

/** The same picture once more, with the brand's logo and the references as they are now. */
function prepareMoodImageRedo(brand: Brand, shown: MoodImage, model: BrandImageModel): Panel {
  const { failedRedo: _, ...image } = shown
  const { logoFileName, fileNames: referenceFileNames } = redoReferences(brand, image)
  return {
    image: {
      ...image,
      ...drawnBy(model, image.aspect ?? aspectForSlot(1)),
      ...(image.status === 'completed' && { earlier: { ...image, error: null } }),
      useLogo: logoFileName !== null,
      referenceFileNames,
      logoReferenceFileName: logoFileName,
    },
    referenceFileNames,
  }
}
