/*
 * Finds out which stored files a post would show and which of them are gone. The visible layers
 * and the look give the list of files, and the caller's check says for each whether it is stored.
 * One function returns all the gaps, the other turns the first of them into a failure.
 */
import { chooseLogoFile } from '#shared/brands/logo-choice.ts'
import { failure } from '#shared/failures.ts'
import { resolveOpaqueSocialColor } from './social-colors.ts'
import type { SocialRenderLook } from './social-look.ts'
import { socialImageFileName, socialSlotFile } from './social-pictures.ts'
import type { SocialTemplate } from './social-template.ts'

/** A file that a drawn post shows. */
export interface SocialFile {
  kind: 'picture' | 'logo'
  name: string
}

type PostLook = SocialRenderLook & { pool: readonly string[] }
type IsStored = (file: SocialFile) => Promise<boolean>

/** What was deleted from the library: the drawn post has a gap there. */
export async function missingSocialFiles(
  template: SocialTemplate,
  look: PostLook,
  isStored: IsStored,
): Promise<SocialFile[]> {
  const files = shownFiles(template, look)
  // The checks run at once, but their answers keep the order of the files, which the filter by
  // index relies on. If one check rejects, the whole call rejects, and no file is reported as
  // missing.
  const stored = await Promise.all(files.map(isStored))
  return files.filter((_file, index) => !stored[index])
}

export async function requireSocialFiles(
  template: SocialTemplate,
  look: PostLook,
  isStored: IsStored,
): Promise<void> {
  // Only the first gap in the order of the layers is reported, even when several files are gone.
  const [missing] = await missingSocialFiles(template, look, isStored)
  if (!missing) return
  const { kind, name } = missing
  throw kind === 'logo' ? failure('errors.logo.fileGone') : failure('errors.referenceMissing', { name })
}

function shownFiles({ layers }: SocialTemplate, look: PostLook): SocialFile[] {
  return layers.flatMap((layer): SocialFile[] => {
    if (layer.hidden) return []
    if (layer.type === 'image') {
      const name = socialImageFileName(layer, (slot) => socialSlotFile(look.pool, slot))
      return name ? [{ kind: 'picture', name }] : []
    }
    if (layer.type !== 'logo') return []
    // The choice of the logo file also depends on the colour, so a role such as "paper" must
    // become a hex value first.
    const color = resolveOpaqueSocialColor(layer.color, look.colors)
    const logo = chooseLogoFile(look.logoSvgFileName, look.logoVariants, layer.variant, color)
    return logo ? [{ kind: 'logo', name: logo.file }] : []
  })
}
