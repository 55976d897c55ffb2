/*
 * Serves two channels for pictures of posts. One checks a sent post, draws it and answers the
 * bytes with their size; the other takes a thumbnail that is already drawn and stores it under its
 * hash.
 */
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import type { SocialRenderRequest } from '#bridge/social-render.ts'
import { socialPicturesMembers } from '#bridge/social.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { toBuffer } from '#main/media/encode-for-library.ts'
import { renderSocialImage, socialRenderSize } from '#main/media/social-raster.ts'
import { isFiniteNumber, isRecord } from '#shared/records.ts'
import { readDrawnPost } from './drawn-post.ts'
import { saveSocialThumb } from './social-thumbs.ts'

export function registerSocialPicturesIpc(handle: Handle): void {
  registerHandlers(handle, socialPicturesMembers, {
    socialRender: (sent) =>
      tryAnswer('The post could not be rendered.', async () => {
        const request = readRenderRequest(sent)
        const data = await renderSocialImage(request)
        return { data, ...socialRenderSize(request.template, request.width) }
      }),
    socialSaveThumb: (sent) =>
      tryAnswer('Failed to save the thumbnail.', async () => {
        const { hash, data } = isRecord(sent) ? sent : {}
        const isBinary = data instanceof ArrayBuffer || ArrayBuffer.isView(data)
        // The order matters: only a text hash and binary data reach toBuffer and the store. The
        // store answers false for a hash that isn't 32 to 64 lowercase hex digits or for too many
        // bytes, and that ends in the same error.
        if (typeof hash !== 'string' || !isBinary || !(await saveSocialThumb(hash, toBuffer(data)))) {
          throw new Error('Invalid thumbnail.')
        }
      }),
  })
}

/**
 * Only the post itself can make the request fail here. A format other than 'jpeg', or none,
 * becomes 'png', and a quality that is no finite number is left out.
 */
function readRenderRequest(sent: unknown): SocialRenderRequest {
  const post = readDrawnPost(sent)
  if (!post) throw new Error('Invalid render request.')
  const { format, quality } = sent as Record<string, unknown>
  return {
    ...post,
    format: format === 'jpeg' ? 'jpeg' : 'png',
    ...(isFiniteNumber(quality) && { quality }),
  }
}
