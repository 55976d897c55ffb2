import { asIs, type BinaryData, message, nothing, subscription } from './members.ts'
import type { SocialRenderJob } from './render-jobs.ts'

/** A post as a picture. */
export interface SocialRenderRequest extends Pick<SocialRenderJob, 'template' | 'pool' | 'look' | 'width'> {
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
