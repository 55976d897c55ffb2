import type { SocialTemplate } from '#shared/social/social-template.ts'
import { bridge } from '../bridge.ts'
import type { SocialPostLook } from './social-post-look.ts'

/** The post as the main process draws it for every purpose. `width` is in pixels. */
export async function renderSocialPng(
  template: SocialTemplate,
  { pool, ...look }: SocialPostLook,
  width: number,
): Promise<Uint8Array> {
  const request = { template, pool, look, width }
  // Reactive objects can't leave the page.
  const answer = await bridge.socialRender(JSON.parse(JSON.stringify(request)))
  if (!answer.ok) throw new Error(answer.error)
  return answer.data
}
