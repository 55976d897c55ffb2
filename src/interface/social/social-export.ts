import { ref } from 'vue'
import { useNotify } from '#interface/base/use-notify.ts'
import { chooseLogoFile } from '#interface/brands/brand-logo-display.ts'
import { mediaUrl } from '#interface/media/media-urls.ts'
import { useExportOptions } from '#interface/media/use-export-options.ts'
import { useMediaFiles } from '#interface/media/use-media-files.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failure } from '#shared/failures.ts'
import { slugify } from '#shared/slugify.ts'
import { socialExportWidth } from '#shared/social/social-canvas.ts'
import { resolveOpaqueSocialColor } from '#shared/social/social-colors.ts'
import { socialImageFileName, socialSlotFile } from '#shared/social/social-pictures.ts'
import { socialCreationFormats, type SocialCreation } from '#shared/social/social-posts.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { renderSocialPng } from './render-social-png.ts'
import { type SocialPostLook, socialPostLook } from './social-post-look.ts'

interface ExportedFile {
  data: Uint8Array
  name: string
}

/** Saves all laid-out formats of a post: one as a picture, several as a ZIP. */
export function socialExport() {
  const { exportOptions } = useExportOptions()
  const media = useMediaFiles()
  const { notifyError } = useNotify()
  const exportingId = ref<string | null>(null)

  async function exportCreation(post: SocialCreation, brand: Brand | null | undefined): Promise<void> {
    const formats = socialCreationFormats(post)
    if (exportingId.value || formats.length === 0) return
    exportingId.value = post.id
    try {
      const files: ExportedFile[] = []
      for (const format of formats) files.push(await renderFormat(post, post.layouts[format]!, brand))
      const options = { ...exportOptions.value, telemetryKind: 'social' as const }
      const [first] = files
      if (files.length === 1 && first) await media.exportImageBufferWithToast(first.data, first.name, options)
      else await media.exportImagesZipWithToast(files, slugify(post.name, 'post'), options)
    } catch (cause) {
      notifyError(cause)
    } finally {
      exportingId.value = null
    }
  }

  return { exportCreation, exportingId }
}

async function renderFormat(
  post: SocialCreation,
  template: SocialTemplate,
  brand: Brand | null | undefined,
): Promise<ExportedFile> {
  const look = socialPostLook(brand, post.look, template)
  await requireFiles(template, look)
  const data = await renderSocialPng(template, look, socialExportWidth(template))
  const format = template.format ? `-${template.format}` : ''
  return { data, name: `${slugify(look.brandName, 'post')}-${post.id}${format}` }
}

/** What was deleted from the library would be a gap in the file, while lists still show the post with it. */
async function requireFiles(template: SocialTemplate, look: SocialPostLook): Promise<void> {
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

async function isStored(host: 'media' | 'svg-master', name: string): Promise<boolean> {
  return (await fetch(mediaUrl(host, name), { method: 'HEAD' })).ok
}
