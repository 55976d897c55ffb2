import type { SocialRenderLook } from '#shared/social/social-look.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { asIs, message, nothing, subscription } from './members.ts'

/** A post as a picture. */
export interface SocialRenderRequest {
  template: SocialTemplate
  /** Media files by picture slot. */
  pool: string[]
  look: SocialRenderLook
  /** In pixels. */
  width: number
  /** PNG unless it says otherwise. */
  format?: 'png' | 'jpeg'
  /** Of a JPEG, up to 100. */
  quality?: number
}

export const socialRenderMembers = {
  socialRenderMounted: message<[]>('social-render:mounted', nothing),
  socialRenderReady: message<[id: string]>('social-render:ready', asIs),
  socialRenderLogoResult: message<[id: string, mark: unknown]>('social-render:logo-result', (id, mark) => [
    id,
    mark,
  ]),
  onSocialRenderJob: subscription('social-render:job'),
  onSocialRenderLogoJob: subscription('social-render:logo-job'),
}
