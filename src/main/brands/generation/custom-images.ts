/*
 * Puts pictures made from a user's prompt on a brand's board and has them drawn. The request is
 * first checked and turned into an order with a fingerprint, so bad input throws before anything
 * is launched. The launched work then places one record for each picture on the board, resolves
 * the brand's style layer and runs the panels side by side. An error that reaches this work is
 * written to the pictures' records, not thrown on.
 */
import { DESK } from '#shared/brands/brand-plan.ts'
import { randomUUID } from 'node:crypto'
import type { BrandCustomImagesRequest } from '#bridge/brand-board.ts'
import { workErrorMessage } from '#main/core/channel-errors.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { customBrandTelemetryFeatures } from '#main/core/telemetry/telemetry-attribution.ts'
import { findRecentOrder, requestFingerprint } from '#main/spending/account/recent-orders.ts'
import type { Brand, MoodImage } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { MAX_GENERATION_COUNT, normalizeImageSettings } from '#shared/generation/generation-rules.ts'
import { textStart } from '#shared/records.ts'
import { prependBrandMoodImages, updateBrandMoodImage } from '../brand-board.ts'
import { moodboardBrandStyleLayer } from '../brand-essence.ts'
import { getBrand } from '../brand-store.ts'
import { assertBoardStays, launchBoardAddition } from './board-additions.ts'
import { requireBrandKey } from './brand-balance.ts'
import { drawnBy, enabledBrandImageModel, type PanelJob } from './brand-image-models.ts'
import { runImagePanel } from './image-panel.ts'

const TITLE_MAX_CHARS = 72

/** Adds pictures from the user's own prompt to the board. */
export function generateBrandCustomImages(brandId: string, request: BrandCustomImagesRequest): Brand | null {
  const brand = getBrand(brandId)
  if (!brand) return null
  const order = readOrder(brand, request)
  // A repeated order answers the brand as it stands and starts nothing. This comes before the key
  // and board checks, so a repeat doesn't fail on them.
  if (findRecentOrder(order.fingerprint)) return brand
  requireBrandKey()
  assertBoardStays(brandId)
  return launchBoardAddition(brandId, {
    fingerprint: order.fingerprint,
    draw: () => drawCustomImages(brand, order),
    logScope: '[brand-generate:custom]',
    fallbackError: 'Failed to generate custom brand images.',
  })
}

interface CustomOrder {
  count: number
  fingerprint: string
  /** What all its pictures have in common. */
  picture: Omit<PanelJob, 'id' | 'title'>
}

function readOrder(brand: Brand, request: BrandCustomImagesRequest): CustomOrder {
  const prompt = request.prompt.trim()
  if (!prompt) throw failure('errors.board.prompt')
  const count = Math.floor(request.generations)
  // Written as a negation so that NaN is refused too, since it fails both comparisons. A count of
  // 2.9 was floored to 2; 0.5 became 0 and is refused.
  if (!(count >= 1 && count <= MAX_GENERATION_COUNT)) throw failure('errors.board.count')
  const model = enabledBrandImageModel(request.modelId)
  if (!model) throw failure('errors.model.unavailable')
  // Settles the shape before the fingerprint is taken, so that it describes what will be drawn. A
  // model that declares 16:9 and 1:1 and is asked for 4:5 gets 1:1, the same order as asking for
  // 1:1 outright.
  const drawing = drawnBy(model, request.aspectRatio)
  // The logo is left out of the reference count for telemetry: the logo and two other files count
  // as 2.
  const { useLogo, referenceFileNames } = orderReferences(brand, request.referenceFileNames)
  const { resolution, quality } = normalizeImageSettings(request)
  return {
    count,
    fingerprint: requestFingerprint({
      modelId: model.id,
      prompt,
      count,
      aspectRatio: drawing.aspect,
      referenceFileNames,
      scope: ['brand-custom', brand.id, resolution ?? '', quality ?? '', request.repetition ?? ''].join(' '),
    }),
    picture: {
      ...drawing,
      prompt,
      telemetryFeatures: customBrandTelemetryFeatures(request, referenceFileNames.length - (useLogo ? 1 : 0)),
      kind: 'applied',
      referenceFileNames,
      useLogo,
      department: DESK.wildCard,
      type: 'custom',
      ...(resolution && { resolution }),
      ...(quality && { quality }),
    },
  }
}

/** The image models are told that the brand's logo comes first. */
function orderReferences(
  { logoFileName }: Brand,
  names: readonly string[],
): { useLogo: boolean; referenceFileNames: string[] } {
  // The set drops blanks and duplicates and keeps the order. `delete` answers whether the logo was
  // among the names and removes it in the same step, so it can be put first without appearing
  // twice. With the logo l.png, the names a.png, l.png, a.png become l.png, a.png.
  const given = new Set(names.map((name) => name.trim()).filter(Boolean))
  const useLogo = logoFileName !== null && given.delete(logoFileName)
  return { useLogo, referenceFileNames: useLogo ? [logoFileName, ...given] : [...given] }
}

function customImage({ count, picture }: CustomOrder, index: number): PanelJob {
  // Line breaks in the prompt become spaces before the cut. The number is added after it, so a
  // numbered title can be longer than the limit.
  const title = textStart(picture.prompt.replaceAll(/\s+/g, ' '), TITLE_MAX_CHARS)
  return {
    ...picture,
    id: randomUUID(),
    title: count > 1 ? `${title} · ${index + 1}` : title,
    hero: index === 0,
    slot: index + 1,
  }
}

async function drawCustomImages(brand: Brand, customOrder: CustomOrder): Promise<MoodImage[]> {
  const images = Array.from({ length: customOrder.count }, (_, index) => customImage(customOrder, index))
  // The records must be on the board before the style layer is awaited: the failure branch below
  // updates them by picture, and until then they show as processing.
  prependBrandMoodImages(brand.id, images)
  try {
    const styleLayer = await moodboardBrandStyleLayer(brand)
    const order = { id: brand.id, name: brand.name, styleLayer }
    await Promise.all(
      images.map((image) =>
        runImagePanel(order, { image, referenceFileNames: image.referenceFileNames ?? [] }),
      ),
    )
  } catch (error) {
    // One transaction marks the pictures as failed together. The error stops here, so the caller
    // still gets the list, whose entries stay as they were placed because the updates are copies.
    const message = workErrorMessage(error, 'Brand style resolution failed.', 'brand-custom')
    await patientTransaction(() => {
      for (const image of images) {
        updateBrandMoodImage(brand.id, { ...image, status: 'failed', error: message })
      }
    })
  }
  return images
}
