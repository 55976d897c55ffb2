import type { ShaderParams } from '#shared/photo-edit/shader-effects.ts'
import type { SocialCustomFormat } from '#shared/social/social-formats.ts'
import type { SocialRenderLook } from '#shared/social/social-look.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'

/** Only the window can draw a grade: the main process sends it what to draw. */
export interface GradeRenderJob {
  requestId: string
  fileName: string
  params: ShaderParams
}

/** What the hidden page draws next, in exactly this size. */
export interface SocialRenderJob {
  id: string
  template: SocialTemplate
  /** Media files by picture slot. */
  pool: string[]
  look: SocialRenderLook
  /** In pixels, as is the height. */
  width: number
  height: number
  /** The user's own, one of which the post may have. */
  customFormats: SocialCustomFormat[]
}
