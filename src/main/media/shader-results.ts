/*
 * Checks bytes of unknown type and passes them on unchanged, to be written under a generated name.
 * The byte count is tested first, then the format and sides found in the image itself, and nothing
 * is written before all of them pass.
 */
import sharp from 'sharp'
import { failureSentence } from '#shared/failures.ts'
import { SHADER_FILE_PREFIX, SHADER_MAX_BYTES, SHADER_MAX_SIDE } from '#shared/photo-edit/shader-effects.ts'
import { PICTURE_INPUT } from './encode-for-library.ts'
import { failureOf } from './failure.ts'
import { writeGeneratedMediaFile, type MediaWriteResult } from './media-folder.ts'
import { shortMediaId } from './media-names.ts'

/** Stores a picture that the interface's shader renderer has drawn. */
export async function writeShaderResult(
  data: unknown,
  prefix: string = SHADER_FILE_PREFIX,
): Promise<MediaWriteResult> {
  if (!(data instanceof ArrayBuffer) || data.byteLength === 0 || data.byteLength > SHADER_MAX_BYTES) {
    return { ok: false, error: 'Invalid image data.' }
  }
  try {
    const bytes = Buffer.from(data)
    const { format, width, height } = await sharp(bytes, PICTURE_INPUT).metadata()
    // The extension follows the content, not a claim of the sender: `jpeg` becomes `jpg`, `png`
    // stays, and a WebP is refused even though sharp can read it.
    const extension = format === 'jpeg' ? 'jpg' : format
    if ((extension !== 'png' && extension !== 'jpg') || !width || !height) {
      return { ok: false, error: 'Invalid image data.' }
    }
    if (Math.max(width, height) > SHADER_MAX_SIDE)
      return { ok: false, error: failureSentence('errors.effect.tooLarge') }
    return await writeGeneratedMediaFile(`${prefix}${shortMediaId()}.${extension}`, bytes)
  } catch (error) {
    return failureOf(error)
  }
}
