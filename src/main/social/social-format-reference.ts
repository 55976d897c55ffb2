/*
 * Checks a rendered picture of a post's first layout and turns it into a PNG attachment for a
 * model. Both exported functions go through readReference, which compares the picture's layout key
 * with one computed from the post passed in, so callers have to pass a freshly read post. Only the
 * preparing function decodes the image; the assertion stops at key and byte size.
 */
import sharp from 'sharp'
import type { SocialFormatReference } from '#bridge/social-render.ts'
import { toBuffer } from '#main/media/encode-for-library.ts'
import { failure } from '#shared/failures.ts'
import { socialCanvasOf } from '#shared/social/social-canvas.ts'
import { socialFormatReferenceKey, type SocialCreation } from '#shared/social/social-posts.ts'
import { SOCIAL_REFERENCE_LONG_EDGE, type SocialTemplate } from '#shared/social/social-template.ts'

const MIN_BYTES = 24
const MAX_BYTES = 8 * 1024 * 1024
const MAX_PIXELS = 4096 * 4096
const MAX_RATIO_DEVIATION = 0.02

type LaidOutPost = Pick<SocialCreation, 'formats' | 'layouts'>

/** A picture that goes along with a call to a model. */
export interface SocialReferenceAttachment {
  kind: 'image-buffer'
  mimeType: 'image/png'
  data: Buffer
}

/** Refuses a picture of anything but the first layout as it is stored now. Ask again after every wait. */
export function assertSocialFormatReference(reference: SocialFormatReference, post: LaidOutPost): void {
  readReference(reference, post)
}

/** Null without a reference: the formats are then adapted from the layout's description alone. */
export async function prepareSocialFormatReference(
  reference: SocialFormatReference | null | undefined,
  post: LaidOutPost,
): Promise<SocialReferenceAttachment | null> {
  if (!reference) return null
  const { layout, bytes } = readReference(reference, post)
  const picture = sharp(bytes, { failOn: 'warning', limitInputPixels: MAX_PIXELS })
  const { format, width, height } = await picture.metadata()
  const { ratio } = socialCanvasOf(layout)
  // The ratio is height over width. For a canvas of 1.25, a picture of 1000 × 1270 px deviates by
  // 0.016 and passes; 1000 × 1280 px gives 0.024 and is refused.
  const deviation = Math.abs(height / width / ratio - 1)
  // Written as a negation so that NaN is refused too; a plain "greater than" would let it through.
  if (format !== 'png' || !(deviation <= MAX_RATIO_DEVIATION)) {
    throw new Error('The post reference must be a PNG of the primary format.')
  }
  const data = await picture
    .resize({
      width: SOCIAL_REFERENCE_LONG_EDGE,
      height: SOCIAL_REFERENCE_LONG_EDGE,
      fit: 'inside',
      withoutEnlargement: true,
    })
    .png()
    .toBuffer()
  return { kind: 'image-buffer', mimeType: 'image/png', data }
}

function readReference(
  { format, layoutKey, data }: SocialFormatReference,
  { formats, layouts }: LaidOutPost,
): { layout: SocialTemplate; bytes: Buffer } {
  const [first = ''] = formats
  const layout = layouts[first]
  // The key catches a layout edited since the render, even when the format is still the same.
  if (!layout || format !== first || layoutKey !== socialFormatReferenceKey(layout)) {
    throw failure('errors.post.referenceChanged')
  }
  const isBinary = data instanceof ArrayBuffer || ArrayBuffer.isView(data)
  if (!isBinary || data.byteLength < MIN_BYTES || data.byteLength > MAX_BYTES) {
    throw new Error('Invalid post reference image.')
  }
  return { layout, bytes: toBuffer(data) }
}
