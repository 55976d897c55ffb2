import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import type { SocialRenderRequest } from '#bridge/social-render.ts'
import { socialPicturesMembers } from '#bridge/social.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { toBuffer } from '#main/media/encode-for-library.ts'
import { renderSocialImage, socialRenderSize } from '#main/media/social-raster.ts'
import { sanitizeBrandColors } from '#shared/brands/brand-colors.ts'
import { readTypeface, sanitizeBrandLogoVariants } from '#shared/brands/brand-fields.ts'
import { isFiniteNumber, isRecord, textOrEmpty, trimmedText } from '#shared/records.ts'
import type { SocialRenderLook } from '#shared/social/social-look.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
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
        if (typeof hash !== 'string' || !isBinary || !(await saveSocialThumb(hash, toBuffer(data)))) {
          throw new Error('Invalid thumbnail.')
        }
      }),
  })
}

function readRenderRequest(sent: unknown): SocialRenderRequest {
  if (!isRecord(sent) || !isRecord(sent['template']) || !isFiniteNumber(sent['width'])) {
    throw new Error('Invalid render request.')
  }
  const { template, pool, look, width, format, quality } = sent
  return {
    template: sanitizeSocialTemplate(template, '', false),
    pool: Array.isArray(pool) ? pool.filter((name) => typeof name === 'string') : [],
    look: readLook(look),
    width,
    format: format === 'jpeg' ? 'jpeg' : 'png',
    ...(isFiniteNumber(quality) && { quality }),
  }
}

function readLook(sent: unknown): SocialRenderLook {
  const look = isRecord(sent) ? sent : {}
  return {
    colors: sanitizeBrandColors(look['colors']),
    displayFont: readTypeface(look['displayFont']),
    bodyFont: readTypeface(look['bodyFont']),
    brandName: textOrEmpty(look['brandName']),
    logoSvgFileName: trimmedText(look['logoSvgFileName']),
    logoVariants: sanitizeBrandLogoVariants(look['logoVariants']),
  }
}
