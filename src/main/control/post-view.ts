/*
 * Turns stored posts, formats and layouts into the plain objects that the routes answer with.
 * Descriptions are built from the post passed in, with folder, brand and format settings looked up
 * as needed. Gaps come out as null, false or an empty list, so a post without layouts can still be
 * described. Checks and preview are separate from the description, because they concern one layout
 * and the preview has to be drawn.
 */
import { getBrand } from '#main/brands/brand-store.ts'
import { getSocialFolder } from '#main/social/social-folders.ts'
import { getSocialFormatConfig } from '#main/social/social-formats.ts'
import { previewSocialCreationFormat } from '#main/social/writing/post-exports.ts'
import type { AgentFormat, AgentPost, AgentPostFormat } from '#shared/control/agent-posts.ts'
import { activeSocialFormats, type SocialFormat, socialFormat } from '#shared/social/social-formats.ts'
import { describeSocialLint, lintSocialTemplate } from '#shared/social/social-lint.ts'
import { socialRenderLookFor } from '#shared/social/social-look.ts'
import { socialTextLayers } from '#shared/social/social-pictures.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'

export function describeCreation(post: SocialCreation): AgentPost {
  const { id, name, folderId, approved, run, reply, formats, layouts } = post
  const [primary = null] = formats
  const folder = folderId ? getSocialFolder(folderId) : null
  // Texts are read from the first format alone; as long as it has no layout the list is empty,
  // even if another format has one.
  const design = primary ? layouts[primary] : undefined
  return {
    id,
    name,
    folder: folder && { id: folder.id, name: folder.name },
    approved,
    run,
    reply,
    primaryFormat: primary,
    formats: formats.map((format) => describePostFormat(format, layouts[format])),
    texts: design
      ? socialTextLayers(design).map(({ role, text, hidden }) => ({ role, text, ...(hidden && { hidden }) }))
      : [],
  }
}

function describePostFormat(format: string, layout: SocialTemplate | undefined): AgentPostFormat {
  // Also serves formats without a layout: `laidOut` is then false, with no pending slots, no error
  // and no model.
  return {
    ...describeFormat(socialFormat(format)),
    laidOut: Boolean(layout),
    pendingSlots: layout?.pendingSlots ?? [],
    pendingError: layout?.pendingError ?? null,
    modelId: layout?.modelId ?? null,
  }
}

export function describeFormat({ id, name, ratioLabel, px, group, platforms }: SocialFormat): AgentFormat {
  // An undefined name would vanish from the JSON, so it is sent as null.
  return { id, name: name ?? null, ratioLabel, px, group, platforms }
}

/** All formats that a post can have, and which of them the user has switched on. */
export function formatCatalogue() {
  // The stored list keeps deleted custom formats with a mark, which is why `custom` is filtered
  // before it goes out.
  const { enabled, custom } = getSocialFormatConfig()
  return {
    enabled,
    all: activeSocialFormats().map(describeFormat),
    custom: custom.filter(({ deleted }) => !deleted),
  }
}

/** What can be said against a layout without looking at it. */
export function layoutChecks(post: SocialCreation, layout: SocialTemplate | null): string[] {
  // An empty list therefore doesn't prove a good layout: it also stands for a format that has
  // none.
  if (!layout) return []
  // A post may have no brand; the look is then worked out from the post's own settings, with null
  // for the brand.
  const brand = post.brandId ? getBrand(post.brandId) : null
  // The layout is checked against the colors it is rendered with, which depend on both the brand
  // and the look chosen for the post.
  return describeSocialLint(lintSocialTemplate(layout, socialRenderLookFor(brand, post.look).colors))
}

/** The format as it looks. Null while pictures are missing, and when it can't be drawn. */
export async function creationPreview(
  post: SocialCreation,
  format: string,
): Promise<{ mimeType: string; base64: string } | null> {
  const preview = await previewSocialCreationFormat(post, format)
  // A null preview is passed on as it is; otherwise the bytes become base64 so that they fit into
  // JSON.
  return preview && { mimeType: preview.mimeType, base64: preview.data.toString('base64') }
}
