/*
 * Renders the layout of a post's first format as a PNG and returns it with the format's name and a
 * key made from that same layout, so picture and key belong together.
 */
import type { SocialFormatReference } from '#bridge/social-render.ts'
import { translate } from '#interface/messages.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { socialReferenceWidth } from '#shared/social/social-canvas.ts'
import { socialFormatReferenceKey, type SocialCreation } from '#shared/social/social-posts.ts'
import { renderSocialPng } from '../render-social-png.ts'
import { socialPostLook } from '../social-post-look.ts'

/** The approved design as whoever adapts it to other formats is shown it. */
export async function formatReference(
  post: SocialCreation,
  brand: Brand | null | undefined,
): Promise<SocialFormatReference> {
  const [format = ''] = post.formats
  const layout = post.layouts[format]
  // Stops before anything is rendered; the message is already translated, so a caller can show it
  // as it is.
  if (!layout) throw new Error(translate('social.referenceFailed'))
  const look = socialPostLook(brand, post.look, layout)
  // The width is worked out from the layout itself, not from the size at which an editor happens
  // to show it.
  const data = await renderSocialPng(layout, look, socialReferenceWidth(layout))
  return { format, layoutKey: socialFormatReferenceKey(layout), data }
}
