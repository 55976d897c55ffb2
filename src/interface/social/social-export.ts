/*
 * Exports posts one after another through a chain of promises, while `exportingIds` tells which
 * are underway or waiting. Each post has its laid-out formats drawn as PNG in turn and is handed
 * to the media export only when all of them are there. A failure is reported and ends that post
 * alone; the queue goes on.
 */
import { ref } from 'vue'
import { useNotify } from '#interface/base/use-notify.ts'
import { useExportOptions } from '#interface/media/use-export-options.ts'
import { useMediaFiles } from '#interface/media/use-media-files.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { slugify } from '#shared/slugify.ts'
import { socialExportWidth } from '#shared/social/social-canvas.ts'
import { socialCreationFormats, type SocialCreation } from '#shared/social/social-posts.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { renderSocialPng } from './render-social-png.ts'
import { requirePostFiles } from './required-files.ts'
import { socialPostLook } from './social-post-look.ts'

interface ExportedFile {
  data: Uint8Array
  name: string
}

/** Saves all laid-out formats of a post: one as a picture, several as a ZIP. */
export function socialExport() {
  const { exportOptions } = useExportOptions()
  const media = useMediaFiles()
  const { notifyError } = useNotify()
  /** The first is being exported, the others wait for it. */
  const exportingIds = ref<readonly string[]>([])
  // The end of the queue. Each new export waits for this promise and then takes its place.
  let last = Promise.resolve()

  // A post that is already queued isn't added twice, and one without formats isn't added at all.
  // Both get the end of the queue, which may belong to a later post: with A and B queued, asking
  // for A again resolves after B.
  function exportCreation(post: SocialCreation, brand: Brand | null | undefined): Promise<void> {
    const isWaiting = exportingIds.value.includes(post.id)
    if (isWaiting || socialCreationFormats(post).length === 0) return last
    exportingIds.value = [...exportingIds.value, post.id]
    last = exportAfter(last, post, brand)
    return last
  }

  async function exportAfter(
    earlier: Promise<void>,
    post: SocialCreation,
    brand: Brand | null | undefined,
  ): Promise<void> {
    await earlier
    // Caught here so that the id is removed below and the next post, which awaits this promise,
    // still gets its turn.
    await saveFormats(post, brand).catch(notifyError)
    exportingIds.value = exportingIds.value.filter((id) => id !== post.id)
  }

  async function saveFormats(post: SocialCreation, brand: Brand | null | undefined): Promise<void> {
    const files: ExportedFile[] = []
    // Drawn one at a time. If one format fails, the loop throws before anything is saved, so a
    // post is never exported with only some of its formats.
    for (const format of socialCreationFormats(post)) {
      files.push(await renderFormat(post, post.layouts[format]!, brand))
    }
    const options = { ...exportOptions.value, telemetryKind: 'social' as const }
    const [first] = files
    // The single picture is named by `renderFormat`, while a ZIP takes the post's own name, or
    // "post" as the fallback.
    if (files.length === 1 && first) await media.exportImageBufferWithToast(first.data, first.name, options)
    else await media.exportImagesZipWithToast(files, slugify(post.name, 'post'), options)
  }

  return { exportCreation, exportingIds }
}

/**
 * Draws one layout at its export width and names the file after brand, post id and format. The
 * format keeps the names within a ZIP apart; a layout without one gets no suffix.
 */
async function renderFormat(
  post: SocialCreation,
  template: SocialTemplate,
  brand: Brand | null | undefined,
): Promise<ExportedFile> {
  const look = socialPostLook(brand, post.look, template)
  // Lists may still show the post with what has been deleted since.
  await requirePostFiles(template, look)
  const data = await renderSocialPng(template, look, socialExportWidth(template))
  const format = template.format ? `-${template.format}` : ''
  return { data, name: `${slugify(look.brandName, 'post')}-${post.id}${format}` }
}
