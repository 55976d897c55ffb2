import { chooseLogoFile } from '#interface/brands/brand-logo-display.ts'
import { mediaUrl } from '#interface/media/media-urls.ts'
import { failure } from '#shared/failures.ts'
import { resolveOpaqueSocialColor } from '#shared/social/social-colors.ts'
import { socialImageFileName, socialSlotFile } from '#shared/social/social-pictures.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import type { SocialPostLook } from './social-post-look.ts'

/** Throws when a picture or the logo was deleted from the library: the drawn post would have a gap there. */
export async function requirePostFiles(template: SocialTemplate, look: SocialPostLook): Promise<void> {
  for (const layer of template.layers) {
    if (layer.hidden) continue
    if (layer.type === 'image') {
      const name = socialImageFileName(layer, (slot) => socialSlotFile(look.pool, slot))
      if (name && !(await isStored('media', name))) throw failure('errors.referenceMissing', { name })
    }
    if (layer.type === 'logo') {
      const color = resolveOpaqueSocialColor(layer.color, look.colors)
      const logo = chooseLogoFile(look.logoSvgFileName, look.logoVariants, layer.variant, color)
      if (logo && !(await isStored('svg-master', logo.file))) throw failure('errors.logo.fileGone')
    }
  }
}

function isStored(host: 'media' | 'svg-master', name: string): Promise<boolean> {
  const answer = fetch(mediaUrl(host, name), { method: 'HEAD' })
  // Where there is no page, nobody can tell.
  return answer.then(
    ({ ok }) => ok,
    () => true,
  )
}
