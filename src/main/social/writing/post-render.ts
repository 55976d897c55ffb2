import type { SocialRenderRequest } from '#bridge/social-render.ts'
import { tryRenderSocialPng } from '#main/media/social-raster.ts'
import type { ChatAttachment } from '#main/spending/openrouter/chat-completion.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { socialReferenceWidth } from '#shared/social/social-canvas.ts'
import { socialRenderLookFor } from '#shared/social/social-look.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'

/** A layout that holds its own pictures, as the renderer wants it. */
export function renderRequest(
  template: SocialTemplate,
  { look }: Pick<SocialCreation, 'look'>,
  brand: Brand | null,
  width = socialReferenceWidth(template),
): SocialRenderRequest {
  return { template, pool: template.pool ?? [], look: socialRenderLookFor(brand, look), width }
}

/** The post as the user sees it, for a model. Null when it can't be drawn: the work then goes on without. */
export async function renderForModel(
  template: SocialTemplate,
  post: Pick<SocialCreation, 'look'>,
  brand: Brand | null,
  label: string,
): Promise<ChatAttachment | null> {
  const data = await tryRenderSocialPng(renderRequest(template, post, brand), label)
  return data && { kind: 'image-buffer', mimeType: 'image/png', data }
}
