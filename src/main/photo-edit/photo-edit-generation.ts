/*
 * Runs a reserved photo edit from the stored parent photo to the delivered version.
 * generatePhotoEditVersion reads the base, picks a shape that the model can draw, writes the
 * uploads, has them analysed, buys the picture and saves it. Saving goes through editedPhoto,
 * which blends the picture into the base and completes the version. The base is shared through the
 * bases map for the length of a run; without an entry there, it is built again from the parent.
 * Errors on the way end as a message on the version.
 */
import { workErrorMessage } from '#main/core/channel-errors.ts'
import { captureHandled } from '#main/core/crash-reports/capture-handled.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { listAdminModels } from '#main/core/maker/admin-models.ts'
import { readTierModelIds } from '#main/core/maker/model-tiers.ts'
import { completeGeneratedImageRow } from '#main/generation/generation-completions.ts'
import { definePictureUse, persistGeneratedImageFile } from '#main/generation/paid-pictures/paid-picture.ts'
import { type BoughtImage, buyImage } from '#main/spending/models/paid-image.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import {
  ASPECT_RATIO_CHOICES,
  modelAspectRatios,
  nearestAspectRatio,
  ratioValue,
} from '#shared/generation/aspect-ratios.ts'
import { type AdminModel, parameterValues } from '#shared/maker/admin-models.ts'
import type { PhotoEditVersion } from '#shared/photo-edit/photo-edit-history.ts'
import { type PhotoEditOrder, photoEditOrder } from '#shared/photo-edit/photo-edit-order.ts'
import {
  PHOTO_EDIT_INTERNAL_PREFIX,
  PHOTO_EDIT_MODEL_TIER,
  PHOTO_EDIT_TASK_KEY,
  photoEditModelAllowed,
  photoEditReferences,
} from '#shared/photo-edit/photo-edit.ts'
import { ASPECT_DRIFT_TOLERANCE, type ShownAs } from './compositing/photo-edit-pixels.ts'
import { analyzePhotoEdit } from './photo-edit-analysis.ts'
import {
  type EditBase,
  expandPhotoEditBase,
  fitPhotoEditUpload,
  type GroundColor,
  GROUNDS,
  isCutOut,
  keepUnblended,
  persistPhotoEditResult,
  photoEditCanvasUpload,
  photoEditMediaPath,
  readPhotoEditBase,
  readPhotoEditReferences,
  putOnGround,
  reshapeUpload,
  removePhotoEditReferences,
  type StoredResult,
  writePhotoEditImage,
} from './photo-edit-media.ts'
import { photoEditPrompt } from './photo-edit-prompt.ts'
import {
  deliverPhotoEditVersion,
  finishPhotoEditVersion,
  getPhotoEditVersion,
  UNNAMED_FAILURE,
} from './photo-edit-store.ts'
import { photoEditRegionMap } from './region-map.ts'

/** The models that can edit a photo, in the order of their tier where the catalogue has one. */
export function photoEditModels(): AdminModel[] {
  // When the tier names models, its order decides, and those that cannot edit drop out. The full
  // list stands in for an empty tier, but not for one whose models have all dropped out.
  const able = listAdminModels().filter((model) => photoEditModelAllowed(model))
  const tier = readTierModelIds(PHOTO_EDIT_MODEL_TIER)
  return tier.length > 0 ? tier.flatMap((id) => able.find((model) => model.id === id) ?? []) : able
}

/** The photos under work: a picture that arrives is blended into just what the model was shown. */
const bases = new Map<string, Buffer>()

/** Carries out a reserved edit. Never fails: the version says how it ended. */
export async function generatePhotoEditVersion(
  version: PhotoEditVersion,
  parentFileName: string,
  model: AdminModel,
): Promise<void> {
  const { id } = version
  // Handed in and filled as the names are settled, not returned, so that the cleanup below knows
  // them even when the preparation throws halfway.
  const workingFiles: string[] = []
  try {
    const base = await readRunBase(version, parentFileName)
    // This is the base in its own size and shape; the reshaped and fitted copies are for the
    // model.
    bases.set(id, base.buffer)
    const { aspectRatio, ratio } = chooseShape(base, model)
    const { shown, ...prepared } = await prepareImages(version, base, ratio, workingFiles)
    const wishes = { aspectRatio, ...photoEditOrder(model, base) }
    const call = await requestEdit(version, parentFileName, model, wishes, prepared)
    // Success needs no further step here, as editedPhoto completes the version.
    await saveResponse(call, version, shown)
  } catch (error) {
    // A refusal skips the report but still ends the version with its message.
    if (!(error instanceof RefusedCall)) captureHandled(error, 'photo-edit')
    const message = workErrorMessage(error, UNNAMED_FAILURE, 'photo-edit')
    await patientTransaction(() => finishPhotoEditVersion(id, { error: message }))
  } finally {
    // The map holds whole photos in memory, so an entry goes when its run ends.
    bases.delete(id)
    // The record of the call names the map: it stays until the history goes.
    await removePhotoEditReferences(workingFiles)
  }
}

/**
 * Models draw a few shapes only, and a canvas can be pulled into any. They get to see it in the nearest shape they
 * know: otherwise their picture couldn't be laid over the photo.
 */
function chooseShape(
  { width, height }: EditBase,
  model: AdminModel,
): { aspectRatio: string; ratio: number | null } {
  // A model that lists no ratios is asked for the nearest general one, and its upload keeps the
  // shape it has.
  const listed = modelAspectRatios(model)
  const ratios = listed ?? ASPECT_RATIO_CHOICES.map((choice) => choice.id)
  const aspectRatio = nearestAspectRatio(`${width}:${height}`, ratios) ?? '1:1'
  const ratio = ratioValue(aspectRatio) ?? width / height
  // The drift is relative: for a photo of 1500 x 1000 and a ratio of 4:3 it is |1.333 / 1.5 - 1| =
  // 0.11. If that is above the tolerance, the upload is pulled to 4:3; otherwise null leaves it as
  // it is.
  const isAlike = Math.abs(ratio / (width / height) - 1) <= ASPECT_DRIFT_TOLERANCE
  return { aspectRatio, ratio: listed && !isAlike ? ratio : null }
}

async function readRunBase(
  { frame }: Pick<PhotoEditVersion, 'frame'>,
  parentFileName: string,
): Promise<EditBase> {
  const base = await readPhotoEditBase(parentFileName)
  // With a frame the base is the enlarged canvas, and the shape, the uploads and the blending all
  // refer to that.
  return frame ? expandPhotoEditBase(base, frame) : base
}

interface Prepared {
  /** In the order in which the prompt numbers them. */
  images: string[]
  prompt: string
}

/** Writes down what the model is to see, and finds the words for it. */
async function prepareImages(
  version: PhotoEditVersion,
  base: EditBase,
  ratio: number | null,
  workingFiles: string[],
): Promise<Prepared & { shown: ShownAs }> {
  const { id, regions, frame } = version
  const stem = `${PHOTO_EDIT_INTERNAL_PREFIX}${id}`
  const found = await readPhotoEditReferences(regions)
  const references = await Promise.all(found.map((reference) => fitPhotoEditUpload(reference)))
  const copies = references.map((_, index) => `${stem}-ref-${index}.png`)
  // Noted before the files exist, so that a write that fails midway is cleaned up as well.
  workingFiles.push(`${stem}-base.png`, ...copies)
  for (const [index, copy] of copies.entries()) {
    await writePhotoEditImage(copy, references[index]?.buffer ?? Buffer.alloc(0))
  }
  // Grey is provisional: the analysis has to see the subject on some ground before it can name a
  // better one. An edit with a frame gets none, as its canvas brings its own grey.
  let ground: GroundColor | null = !frame && (await isCutOut(base)) ? 'grey' : null
  const { buffer, map, width, height } = await writeUploads(version, stem, base, ratio, ground)
  const analysis = await analyzePhotoEdit(buffer, map, width, height, regions, references, frame, ground)
  // The uploads are written again under the same names with the chosen ground. The analysis isn't
  // repeated, because it was told to leave the ground out of its descriptions.
  if (ground && analysis?.ground && analysis.ground !== ground) {
    ground = analysis.ground
    await writeUploads(version, stem, base, ratio, ground)
  }
  // Base, map, then references: requestEdit takes the map from the second place. The ground counts
  // as unsure when no analysis named one, for then grey may also occur in the subject.
  return {
    images: [`${stem}-base.png`, `${stem}-map.png`, ...copies],
    prompt: photoEditPrompt(regions, analysis, frame, ground),
    shown: { ratio, ground: ground && GROUNDS[ground], isGroundUnsure: ground !== null && !analysis?.ground },
  }
}

/** The photo and its map, as models get to see them. */
async function writeUploads(
  { regions, frame }: PhotoEditVersion,
  stem: string,
  base: EditBase,
  ratio: number | null,
  ground: GroundColor | null,
): Promise<EditBase & { map: Buffer }> {
  // The order of these steps matters. Canvas and ground settle what fills the picture, reshaping
  // changes its proportions, and fitting comes last so that the limits apply to the final size.
  let sent = frame ? await photoEditCanvasUpload(base) : base
  if (ground) sent = await putOnGround(sent, ground)
  if (ratio !== null) sent = await reshapeUpload(sent, ratio)
  sent = await fitPhotoEditUpload(sent)
  const { buffer, width, height } = sent
  await writePhotoEditImage(`${stem}-base.png`, buffer, true)
  // Drawn on the picture in its final shape, which works because regions are shares of its sides
  // and not pixels.
  const map = await photoEditRegionMap(buffer, width, height, regions)
  // Its marks can make it larger than the photo, which just fitted.
  const fittedMap = await fitPhotoEditUpload({ buffer: map, width, height })
  await writePhotoEditImage(`${stem}-map.png`, fittedMap.buffer, true)
  // The map goes back as drawn, not as fitted, since closeUp cuts it with this width and height.
  return { buffer, map, width, height }
}

/** Refused before it was sent: nothing that a crash report could help with. */
class RefusedCall extends Error {}

export async function requestEdit(
  { id, regions }: PhotoEditVersion,
  parentFileName: string,
  model: AdminModel,
  { aspectRatio, resolution }: Pick<PhotoEditOrder, 'resolution'> & { aspectRatio: string },
  { images, prompt }: Prepared,
): Promise<BoughtImage> {
  const [, map = ''] = images
  const references = photoEditReferences(regions).map(({ fileName }) => fileName)
  // The record names the files that last, such as the parent photo and the references, while the
  // paths below lead to the prepared images that are sent. Of those, the base and the copies of
  // the references are removed after the run.
  const call = await buyImage(
    {
      modelId: model.id,
      source: 'ui',
      prompt,
      referenceFileNames: [parentFileName, map, ...references],
      taskKey: PHOTO_EDIT_TASK_KEY,
      taskLabel: 'Photo edit',
      orderId: id,
    },
    {
      aspectRatio,
      resolution,
      outputFormat: outputFormat(model),
      referenceImagePaths: await Promise.all(images.map(photoEditMediaPath)),
    },
  )
  if (call.ok) return call
  throw call.denial ? new RefusedCall(call.error) : new Error(call.error)
}

function outputFormat({ supportedParameters }: AdminModel): 'png' | 'jpg' {
  // PNG is the choice unless the model lists its formats without it: no list gives png, a list of
  // jpg and webp gives jpg.
  const formats = parameterValues(supportedParameters, 'output_format')
  return formats.length > 0 && !formats.includes('png') ? 'jpg' : 'png'
}

export async function saveResponse(
  call: BoughtImage,
  { id }: Pick<PhotoEditVersion, 'id'>,
  shown: ShownAs,
): Promise<void> {
  // The details carry the id of the version and no pixels, so the picture can also be stored in a
  // later run, which looks the photo up again.
  await persistGeneratedImageFile(call, {
    use: editedPhoto,
    details: { versionId: id, shown },
    namePrefix: 'edit',
  })
}

interface OrderedEdit {
  versionId: string
  shown: ShownAs
}

export const editedPhoto = definePictureUse<OrderedEdit, StoredResult & { ext: string }>({
  name: 'photo-edit',
  noImage: failureSentence('errors.picture.noneReturned'),
  // When the version or its photo can no longer be found, the picture is kept unblended instead of
  // being lost, as it is already paid for.
  store: async ({ data, ext }, stem, { versionId, shown }) => {
    if (ext === 'svg') throw failure('errors.photo.vector')
    const version = getPhotoEditVersion(versionId)
    // During the run that bought the picture, the map has the base. After a restart the map is
    // empty, and the base is built again from the parent.
    const base = version && (bases.get(versionId) ?? (await findRunBase(version)))
    const stored = base
      ? await persistPhotoEditResult(version, base, data, ext, stem, shown)
      : await keepUnblended(data, ext, stem)
    // The stored file can have another format than the picture that arrived, so its own format
    // becomes the extension.
    return { ...stored, ext: stored.outputFormat }
  },
  complete: (picture, { versionId }) => completeVersion(versionId, picture),
})

/** For a picture that an earlier run has paid for. Null when its photo has gone since: then it is kept as it came. */
async function findRunBase(version: PhotoEditVersion): Promise<Buffer | null> {
  const parent = version.parentVersionId ? getPhotoEditVersion(version.parentVersionId) : null
  // Covers a version without a parent, a parent that is gone and a parent without a file.
  if (!parent?.fileName) return null
  // A photo that cannot be read becomes null too, which leads to an unblended picture instead of
  // an error.
  return readRunBase(version, parent.fileName).then(
    ({ buffer }) => buffer,
    () => null,
  )
}

export function completeVersion(
  versionId: string,
  picture: StoredResult & { recordId: string; aspectRatio: string },
): void {
  const { recordId, fileName, rawFileName, drift, aspectRatio, outputFormat: format } = picture
  // The row of the picture is completed first; the version then refers to it by the same record
  // id.
  completeGeneratedImageRow(recordId, {
    fileName,
    aspectRatio,
    outputFormat: format,
    internal: true,
    telemetry: { source: 'photo_edit', features: '' },
  })
  deliverPhotoEditVersion(versionId, { fileName, rawFileName, drift, generatedImageId: recordId })
}
