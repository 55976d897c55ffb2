/*
 * Tells an assistant what it needs to design a post, and stores the layout that it sends back, as
 * a new post or as one format of an existing one. Layers refer to pictures by slot, so the file
 * names that come with the brief have to return with the layout of a new post. Both ways of
 * storing run the written layout through readWrittenLayout, check its slots and add the studio's
 * own fields before anything is written. Both then announce the post and report what the sanitizer
 * changed.
 */
import { randomUUID } from 'node:crypto'
import { getBrand } from '#main/brands/brand-store.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { textStart } from '#shared/records.ts'
import { isActiveSocialFormatId } from '#shared/social/social-formats.ts'
import { describeSanitizerNotes } from '#shared/social/social-notes.ts'
import { socialImageLayers, usableBrandImages } from '#shared/social/social-pictures.ts'
import { isSocialPostBusy, isWaitingForPictures, type SocialCreation } from '#shared/social/social-posts.ts'
import { SOCIAL_BRIEF_MAX, SOCIAL_POOL_MAX, type SocialTemplate } from '#shared/social/social-template.ts'
import { socialCompositionShortlist } from '../prompts/compositions.ts'
import { socialSystemPrompt } from '../prompts/system-prompts.ts'
import { announcePost, isSocialCreationRunning } from '../creation-runs.ts'
import {
  insertSocialCreation,
  listSocialCreations,
  updateSocialCreation,
  writeSocialCreationLayout,
} from '../social-creations.ts'
import { requirePost } from '../social-requests.ts'
import { NOT_WRITTEN_YET } from './adaptation-brief.ts'
import { readBrandLogoAspect } from './brand-mark.ts'
import { presentNames, requireBrandFolder, requireBuiltBrand } from './create-post.ts'
import { materializeSocialCutouts } from './cut-outs.ts'
import { layoutVersion } from './layout-identity.ts'
import { buildNewPostPrompt } from './new-post-prompt.ts'
import { describeChosenPictures, describePoolEntries } from './pool-entries.ts'
import { readPostType } from './post-plan.ts'
import { readWrittenLayout, type WrittenLayout } from './written-layouts.ts'

export const UNSEEN_LAYOUT =
  'You have not seen this layout as it is now: the user or a review may already have changed it. Nothing was saved. get_format_brief shows it; make your change in that one.'
const EMPTY = failureSentence('errors.post.layoutEmpty')

/** What an assistant gets back for a layout that it wrote. */
export interface WriteResult {
  creation: SocialCreation
  layout: SocialTemplate
  /** What the studio changed about it. */
  notes: string[]
}

export interface NewPostRequest {
  brandId: string
  format: string
  brief: string
  postType: string | null
  /**
   * A layer's slot is an index into the pool made from these names.
   */
  fileNames: readonly string[]
}

/** What the studio's own designer would be told of a new post, for an assistant that designs it itself. */
export async function buildNewSocialCreationBrief(
  request: NewPostRequest,
): Promise<{ system: string; user: string; format: string; fileNames: string[] }> {
  const { format } = request
  const brand = requireBuiltBrand(request.brandId)
  requireActiveFormat(format)
  const pool = await describeChosenPictures(brand, presentNames(request.fileNames, SOCIAL_POOL_MAX))
  // Only posts of this brand count, both for the shortlist and for the prompt.
  const earlierPosts = listSocialCreations().filter(({ brandId }) => brandId === brand.id)
  const compositions = socialCompositionShortlist(pool.length, earlierPosts.length, 3)
  const plan = { compositions, postType: readPostType(request.postType), visualDirection: null }
  const brief = readBrief(request.brief)
  const logoAspect = await readBrandLogoAspect(brand)
  // The names come from the pool that the prompt describes, not from the request, so slots chosen
  // from the brief fit when the same list is handed back.
  return {
    system: socialSystemPrompt(format),
    user: buildNewPostPrompt({ brand, logoAspect, format, pool, plan, brief, earlierPosts }),
    format,
    fileNames: pool.map(({ fileName }) => fileName),
  }
}

export interface WrittenPost extends NewPostRequest {
  /**
   * Unchecked until readWrittenLayout has been through it.
   */
  template: WrittenLayout
  folderId: string | null
  /** Names the assistant. */
  writtenBy: string
}

/** Stores an assistant's layout as a new post. */
export async function insertWrittenSocialCreation(written: WrittenPost): Promise<WriteResult> {
  const { format, template, writtenBy } = written
  const brand = requireBuiltBrand(written.brandId)
  requireActiveFormat(format)
  const folderId = requireBrandFolder(written.folderId, brand)
  const fileNames = presentNames(written.fileNames, SOCIAL_POOL_MAX)
  const pool = await describePoolEntries(brand, fileNames)
  // A missing picture would shift those behind it: if the second of three were left out, the third
  // would move from slot 2 to slot 1 and layers would show the wrong one.
  if (pool.length < fileNames.length) {
    throw new Error('A picture could not be read. Pass the fileNames the brief came back with.')
  }
  const logoAspect = await readBrandLogoAspect(brand)
  const design = readWrittenLayout(template, { format, brand, logoAspect, whenEmpty: EMPTY })
  assertSlots(design, pool.length)
  // Cut-outs are made only after the layout has passed its checks, so a refused one leaves none
  // behind. They are looked up in the template as it was written, not in the sanitized design.
  const pictures = (await materializeSocialCutouts(template, pool)).map(({ fileName }) => fileName)
  // Made here because the layout and the post both carry it.
  const id = randomUUID()
  const layout = complete(design, {
    id,
    pool: pictures,
    brief: readBrief(written.brief),
    postType: readPostType(written.postType) ?? undefined,
    modelId: writtenBy,
  })
  // The brand is required once more, since it may have gone during the awaits above.
  const creation = insertSocialCreation({
    id,
    folderId,
    brandId: requireBuiltBrand(brand.id).id,
    name: layout.name,
    formats: [format],
    layouts: { [format]: layout },
    approved: true,
    look: null,
    run: null,
    reply: null,
    sourcePostId: null,
  })
  announcePost(id)
  return describeResult(creation, format, template)
}

export interface WrittenFormat {
  id: string
  /**
   * May be one that the post does not have yet; it is then added.
   */
  format: string
  template: WrittenLayout
  writtenBy: string
  /** That of the layout which the assistant knows: what somebody has made of it since is not replaced. */
  knownVersion?: string | null
}

/** Stores an assistant's layout as one format of a post, with the post's own pictures. */
export async function writeSocialCreationFormat(written: WrittenFormat): Promise<WriteResult> {
  const { id, format, template, writtenBy, knownVersion = null } = written
  // Read only for the brand, which the await below needs. The checks use the post as it is read
  // after that.
  const { brandId } = requirePost(id)
  requireActiveFormat(format)
  const brand = brandId ? getBrand(brandId) : null
  const logoAspect = await readBrandLogoAspect(brand)
  // Somebody may have changed the post meanwhile.
  const post = requirePost(id)
  // From the second requirePost on nothing is awaited, so no other work can come between these
  // checks and the write. An await added further down would break that.
  if (isSocialCreationRunning(id) || isSocialPostBusy(post)) {
    throw failure('errors.post.wait')
  }
  // The layout of the first format lends the others its brief and post type and, where they have
  // none, its pictures and grid.
  const primary = post.layouts[post.formats[0] ?? '']
  if (!primary) throw new Error(NOT_WRITTEN_YET)
  // A layout kept under a format that is no longer in post.formats counts as absent: neither its
  // version nor its pool is looked at.
  const existing = post.formats.includes(format) ? post.layouts[format] : undefined
  // Both are asked, as either may supply the pool below.
  if (isWaitingForPictures(primary) || (existing && isWaitingForPictures(existing))) {
    throw failure('errors.post.waitForPictures')
  }
  // Without a knownVersion the check is skipped and the existing layout is replaced; a format that
  // is new to the post has nothing to compare.
  if (existing && knownVersion !== null && knownVersion !== layoutVersion(existing)) {
    throw new Error(UNSEEN_LAYOUT)
  }
  // An empty pool counts as none: if the existing layout has [] and the first format has three
  // files, slots 0 to 2 are open to the assistant.
  const pool = existing?.pool?.length ? existing.pool : (primary.pool ?? [])
  // Since keepsGrid is not set, the grid serves only the alignment and does not overwrite a
  // layoutGrid that the assistant wrote.
  const design = readWrittenLayout(template, {
    format,
    brand,
    logoAspect,
    grid: existing?.layoutGrid ?? primary.layoutGrid,
    headline: brand?.name || post.name,
    whenEmpty: EMPTY,
  })
  assertSlots(design, pool.length)
  const { brief, postType } = primary
  const layout = complete(design, { id, pool, brief, postType, modelId: writtenBy })
  // The new format goes to the end, so the first one, from which the others borrow, stays the
  // same.
  if (!post.formats.includes(format)) updateSocialCreation(id, { formats: [...post.formats, format] })
  writeSocialCreationLayout(id, format, layout)
  announcePost(id)
  // Read again, because the post from above has neither the new layout nor an added format.
  return describeResult(requirePost(id), format, template)
}

/**
 * Lays the studio's fields over the design, leaving out empty lists and falsy values. With pool []
 * and postType undefined, neither key is set; a 0 or false would be dropped as well.
 */
function complete(design: SocialTemplate, own: Partial<SocialTemplate>): SocialTemplate {
  const given = Object.entries(own).filter(([, value]) => (Array.isArray(value) ? value.length > 0 : value))
  return { ...design, ...Object.fromEntries(given) }
}

function describeResult(creation: SocialCreation, format: string, template: WrittenLayout): WriteResult {
  const layout = creation.layouts[format]
  if (!layout) throw failure('errors.post.layoutNotStored')
  // The notes come from comparing what was written with what is now stored.
  return { creation, layout, notes: describeSanitizerNotes(template, layout) }
}

function requireActiveFormat(format: string): void {
  if (!isActiveSocialFormatId(format)) throw failure('errors.format.unknown')
}

function readBrief(brief: string): string {
  // Trimmed before it is cut, so that leading blanks don't use up the limit.
  return textStart(brief.trim(), SOCIAL_BRIEF_MAX)
}

function assertSlots(layout: SocialTemplate, pictureCount: number): void {
  // Slots count from 0: with 3 pictures, slot 3 is already a stray and the message says 0-2.
  const strays = socialImageLayers(layout).filter(({ slot }) => slot >= pictureCount)
  if (strays.length === 0) return
  const names = strays.map(({ id }) => `"${id}"`).join(', ')
  const last = Math.max(0, pictureCount - 1)
  throw new Error(
    `Slot out of range on ${names}: this post has ${pictureCount} picture(s), so slots run 0-${last}.`,
  )
}

/** The pictures that an assistant may put into a brand's posts. */
export function listBrandSocialPictures(
  brand: Brand,
): { fileName: string; title: string; aspect: string | null }[] {
  // An image without a file name is dropped by the empty list, as a layout could not use it.
  return usableBrandImages(brand).flatMap(({ fileName, title, aspect }) =>
    fileName ? [{ fileName, title: title || '', aspect: aspect || null }] : [],
  )
}
