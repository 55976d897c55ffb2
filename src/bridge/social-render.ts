import type { SocialCustomFormat } from '#shared/social/social-formats.ts'
import type { SocialRenderLook } from '#shared/social/social-look.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { asIs, type BinaryData, message, nothing, subscription } from './members.ts'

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

/** The post's first layout as the user saw it, for whoever adapts it to other formats. */
export interface SocialFormatReference {
  /** The post's first format. */
  format: string
  /** Of the layout that the picture was drawn from (`socialFormatReferenceKey`). */
  layoutKey: string
  /** A PNG. */
  data: BinaryData
}

/** What the hidden page draws next, in exactly this size. */
export interface SocialRenderJob extends Pick<SocialRenderRequest, 'template' | 'pool' | 'look' | 'width'> {
  id: string
  height: number
  /** The user's own, one of which the post may have. */
  customFormats: SocialCustomFormat[]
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
