import { statement } from '#main/core/database/database.ts'
import type { MoodImage, ProductShot } from '#shared/brands/brands.ts'
import type { FailedOrder } from '#shared/brands/failed-order.ts'
import { isRecord, parseListOrNull } from '#shared/records.ts'
import { parseMoodImages, writeBrandRow } from './brand-columns.ts'
import { productShotsFor } from './brand-record.ts'

/**
 * New pictures, still to be drawn, go to the head of the board. They take the place of failed ones that were asked for in
 * the same way: a retry would pay for them twice.
 */
export function prependBrandMoodImages(id: string, images: readonly MoodImage[]): void {
  const stored = readMoodImages(id)
  if (!stored) return
  const asked = new Set(images.map(askedFor))
  const kept = stored.filter((image) => image.status !== 'failed' || !asked.has(askedFor(image)))
  writeBrandRow(id, {
    mood_images: JSON.stringify([...images, ...kept]),
    status: 'images_pending',
    updated_at: Date.now(),
  })
}

/** The object that shows a pattern may be another one each time. */
function askedFor({ patternId, prompt }: MoodImage): string {
  return patternId ?? prompt
}

/** Replaces the picture with the same id. One that isn't on the board any more belongs to an earlier board. */
export function updateBrandMoodImage(id: string, image: MoodImage): void {
  const stored = readMoodImages(id)
  if (!stored?.some((one) => one.id === image.id)) return
  const images = stored.map((one) => (one.id === image.id ? image : one))
  writeBrandRow(id, { mood_images: JSON.stringify(images), updated_at: Date.now() })
}

/** The picture couldn't be drawn. What was thought of it meanwhile stays. */
export function failBrandMoodImage(id: string, image: MoodImage, error: string): void {
  const stored = readMoodImages(id) ?? []
  // It may have gone with its board, while it was being redone.
  if (!stored.some((one) => one.id === image.id)) return
  for (const one of takeMarks([image], stored)) updateBrandMoodImage(id, failedPicture(one, error))
}

/** What the board shows of a picture that couldn't be drawn: after a redo, the one that stood there before. */
export function failedPicture({ earlier, ...image }: MoodImage, error: string): MoodImage {
  if (!earlier) return { ...image, status: 'failed', fileName: null, error }
  const { disliked: _, ...shown } = earlier
  return { ...shown, ...(image.disliked && { disliked: true }), error, failedRedo: image }
}

/** Why one of the pictures is still the earlier one. Its tile doesn't say so, unlike that of a failed picture. */
export function redoFailure(images: readonly MoodImage[]): string | null {
  return images.find(({ status, error }) => status === 'completed' && error)?.error ?? null
}

/** The same pictures once more that couldn't be drawn, each with the model that it was to be drawn with. */
export function redoOrder(ordered: readonly MoodImage[]): FailedOrder | null {
  const images = ordered
    .filter(({ error }) => error)
    .map(({ id, model, failedRedo }) => ({ id, modelId: failedRedo?.model ?? model }))
  return images.length > 0 ? { kind: 'redo', images } : null
}

/** Why none of the ordered pictures came, or why one wasn't redone; null when all is well or shown by the tiles. */
export function orderFailure(id: string, ordered: readonly Pick<MoodImage, 'id'>[]): string | null {
  const images = orderedImages(id, ordered)
  const isLost = images.every((image) => image.status === 'failed')
  return isLost ? (images[0]?.error ?? null) : redoFailure(images)
}

/** As they are now. Some may have left the board since. */
export function orderedImages(id: string, ordered: readonly Pick<MoodImage, 'id'>[]): MoodImage[] {
  return readMoodImages(id)?.filter((image) => ordered.some((one) => one.id === image.id)) ?? []
}

/** Null when there is no such brand. */
function readMoodImages(id: string): MoodImage[] | null {
  const row = statement('SELECT mood_images FROM brands WHERE id = ?').get(id)
  return row ? parseMoodImages(row['mood_images']) : null
}

/** The photos that come next. */
export function peekBrandProductShots(id: string, count: number): ProductShot[] {
  return nextProductShots(id, count).shots
}

/** The photos that come next; whoever takes after that gets the ones behind them. */
export function takeBrandProductShots(id: string, count: number): ProductShot[] {
  const { shots, cursor } = nextProductShots(id, count)
  if (shots.length > 0) writeBrandRow(id, { product_cursor: cursor })
  return shots
}

function nextProductShots(id: string, count: number): { shots: ProductShot[]; cursor: number } {
  const row = statement('SELECT product_file_names, product_cursor FROM brands WHERE id = ?').get(id)
  const fileNames = (parseListOrNull(row?.['product_file_names']) ?? []) as string[]
  if (fileNames.length === 0 || count <= 0) return { shots: [], cursor: 0 }
  const start = Number(row?.['product_cursor'] ?? 0) % fileNames.length
  const next = Array.from({ length: count }, (_, step) => fileNames[(start + step) % fileNames.length] ?? '')
  return { shots: productShotsFor(next), cursor: (start + count) % fileNames.length }
}

/**
 * The stored pictures with the marks that the given ones have. Anything else of a screen's list may be outdated:
 * pictures have been ordered, drawn and redone since.
 */
export function takeMarks(stored: readonly MoodImage[], given: readonly unknown[]): MoodImage[] {
  const marks = new Map(given.filter(isRecord).map(({ id, disliked }) => [id, disliked === true]))
  return stored.map((image) => {
    const { disliked, ...picture } = image
    return (marks.get(image.id) ?? disliked) ? { ...picture, disliked: true } : picture
  })
}
