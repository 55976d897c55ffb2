import type { SocialFormatReference } from '#bridge/social-render.ts'
import { getBrand } from '#main/brands/brand-store.ts'
import { requireApiKey } from '#main/spending/account/openrouter-keys.ts'
import type { ChatAttachment } from '#main/spending/openrouter/chat-completion.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { isActiveSocialFormatId, socialFormat } from '#shared/social/social-formats.ts'
import { socialImageLayers } from '#shared/social/social-pictures.ts'
import { isWaitingForPictures, type SocialCreation } from '#shared/social/social-posts.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import {
  carryOutRun,
  isSocialCreationRunning,
  POST_IS_BUSY,
  announcePost,
  settleParts,
  startRun,
} from '../creation-runs.ts'
import { getSocialCreation, updateSocialCreation } from '../social-creations.ts'
import { assertSocialFormatReference, prepareSocialFormatReference } from '../social-format-reference.ts'
import { requirePost } from '../social-requests.ts'
import { buildSocialAdaptationBrief, NOT_WRITTEN_YET } from './adaptation-brief.ts'
import { askLayoutModel } from './layout-model.ts'
import { poolAttachments } from './pool-entries.ts'
import { reviewCreationLayout } from './review-layout.ts'
import { readLayoutReply, storeLayout, takeInLayout } from './written-layouts.ts'

const ADAPTATION_FAILED = failureSentence('errors.post.layoutFailed')

/** Lays an approved post out for its other formats. Answers the post when the work has begun. */
export async function approveSocialCreation(
  id: string,
  reference?: SocialFormatReference | null,
): Promise<SocialCreation> {
  requireApiKey()
  const prepared = await prepareSocialFormatReference(reference, requireIdlePost(id))
  return startFormatAdaptations(id, reference, prepared)
}

/** `prepared` is the same picture of the approved post, as it goes to a model. */
export function startFormatAdaptations(
  id: string,
  reference?: SocialFormatReference | null,
  prepared?: ChatAttachment | null,
): SocialCreation {
  requireApiKey()
  const post = requireIdlePost(id)
  if (reference) assertSocialFormatReference(reference, post)
  requireDesign(post)
  const missing = formatsToLayOut(post)
  if (missing.length === 0) return approve(post)
  const started = startRun(id, 'formats', null)
  void carryOutRun(id, { label: 'formats', fallback: ADAPTATION_FAILED }, async () => {
    const failures = await settleParts(
      missing.map((format) => adaptFormat(post, format, prepared)),
      ADAPTATION_FAILED,
    )
    if (failures.length < missing.length) updateSocialCreation(id, { approved: true })
    if (failures.length > 0) throw new Error([...new Set(failures)].join('; '))
  })
  return started
}

/** Those that an approval pays for. `added` come into the post before it. */
export function formatsToLayOut(
  { formats, layouts }: SocialCreation,
  added: readonly string[] = [],
): string[] {
  return [...new Set([...formats, ...added])].slice(1).filter((format) => !layouts[format])
}

/** New formats of an approved post are laid out at once; those of another one wait for its approval. */
export async function addSocialCreationFormats(
  id: string,
  wanted: readonly string[],
  reference?: SocialFormatReference | null,
): Promise<SocialCreation> {
  requireApiKey()
  const post = requireIdlePost(id)
  const isNew = (format: string) => isActiveSocialFormatId(format) && !post.formats.includes(format)
  const added = [...new Set(wanted)].filter(isNew)
  if (added.length === 0) throw failure('errors.post.noNewFormats')
  const prepared = post.approved ? await prepareSocialFormatReference(reference, post) : null
  const current = getSocialCreation(id)
  if (!current || isSocialCreationRunning(id)) throw new Error(POST_IS_BUSY)
  if (current.approved) {
    // A refused request leaves the post as it was.
    if (reference) assertSocialFormatReference(reference, current)
    requireDesign(current)
  }
  const formats = [...new Set([...current.formats, ...added])]
  const extended = updateSocialCreation(id, { formats }) ?? current
  if (current.approved) return startFormatAdaptations(id, reference, prepared)
  announcePost(id)
  return extended
}

function requireIdlePost(id: string): SocialCreation {
  const post = requirePost(id)
  if (isSocialCreationRunning(id)) throw new Error(POST_IS_BUSY)
  return post
}

/** The design that all formats follow. */
function requireDesign({ formats: [primary = ''], layouts }: SocialCreation): void {
  const design = layouts[primary]
  if (!design) throw new Error(NOT_WRITTEN_YET)
  if (isWaitingForPictures(design)) throw failure('errors.post.waitForPictures')
}

function approve(post: SocialCreation): SocialCreation {
  // An exit between the last format and the approval left a failure that is none any more.
  const isMadeUp = post.run?.kind === 'formats'
  const approved = updateSocialCreation(post.id, { approved: true, ...(isMadeUp && { run: null }) }) ?? post
  announcePost(post.id)
  return approved
}

/** Lays the post out for one more canvas and has the result reviewed. */
export async function adaptFormat(
  post: SocialCreation,
  format: string,
  reference?: ChatAttachment | null,
): Promise<void> {
  const brand = post.brandId ? getBrand(post.brandId) : null
  const brief = await buildSocialAdaptationBrief(post, format, reference)
  const { system, user, references, pool, pictures, approved, logoAspect } = brief
  const { content, modelId } = await askLayoutModel(post, brand, {
    system,
    user,
    attachments: [...references.map(({ attachment }) => attachment), ...poolAttachments(pool)],
    subject: `Social format ${socialFormat(format).ratioLabel}`,
    taskLabel: 'Social post format',
  })
  const adapted = await takeInLayout({
    written: readLayoutReply(content),
    postId: post.id,
    format,
    brand,
    logoAspect,
    grid: post.layouts[format]?.layoutGrid ?? approved.layoutGrid,
    keepsGrid: true,
    whenEmpty: failureSentence('errors.post.noLayout'),
    pictures,
    complete: (layout) => ({
      ...withOpenPictures(layout, approved),
      ...(approved.brief && { brief: approved.brief }),
      ...(approved.postType && { postType: approved.postType }),
      modelId,
    }),
  })
  await storeLayout(post, format, adapted, {
    exchange: { kind: 'generate', modelId, system, user, response: content },
  })
  await reviewCreationLayout(post.id, format)
}

/** Pictures that reach beyond their frame do so in every format, whatever the model made of them. */
function withOpenPictures(layout: SocialTemplate, approved: SocialTemplate): SocialTemplate {
  const open = new Set(socialImageLayers(approved).flatMap(({ id, clip }) => (clip === false ? id : [])))
  const layers = layout.layers.map((layer) =>
    layer.type === 'image' && open.has(layer.id) ? { ...layer, clip: false as const } : layer,
  )
  return { ...layout, layers }
}
