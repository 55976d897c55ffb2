/*
 * Serves requests about a single post in its formats: looking at one, approving it, laying out
 * further formats, storing a layout the assistant wrote, refining, reviewing and exporting.
 * Handlers that change a post first fetch it through the paused lookup, then check the body, and
 * only then start work by id. Approve, lay out, refine and review also pass a rate check and
 * answer through `answerWork`, which counts the request against the allowance if the post came
 * back busy. A helper that returns early has already written to the response, so its caller just
 * stops.
 */
import { transformImageOrThrow } from '#main/media/image-transforms.ts'
import { approveSocialCreation, formatsToLayOut } from '#main/social/writing/adapt-post.ts'
import {
  buildSocialAdaptationBrief,
  type CompositionReference,
} from '#main/social/writing/adaptation-brief.ts'
import { layoutVersion } from '#main/social/writing/layout-identity.ts'
import { exportSocialCreation } from '#main/social/writing/post-exports.ts'
import { refineSocialCreation } from '#main/social/writing/refine-post.ts'
import {
  layOutSocialCreationFormats,
  resolveSocialCreation,
  reviewSocialCreationFormat,
} from '#main/social/writing/requested-work.ts'
import { writeSocialCreationFormat } from '#main/social/writing/written-posts.ts'
import { errorMessage } from '#main/core/channel-errors.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { getActiveOpenRouterKey } from '#main/spending/account/openrouter-keys.ts'
import { recordMcpRequest } from '#main/spending/account/spend-guard.ts'
import { POST_INSTRUCTIONS_MAX_CHARS } from '#shared/control/request-limits.ts'
import { isRecord } from '#shared/records.ts'
import { isSocialFormatId, socialFormat } from '#shared/social/social-formats.ts'
import { isSocialPostBusy, type SocialCreation } from '#shared/social/social-posts.ts'
import {
  accept,
  answering,
  answeringBody,
  checkPaidWork,
  type Fields,
  orRefuse,
  refuseByGuard,
  Refusal,
  refuseOverMcpRate,
  refuseOverTextLimit,
  type RouteContext,
  str3,
} from './answers.ts'
import { requireBrand } from './brand-routes.ts'
import {
  creationFromBody,
  formatFromBody,
  formatsFromBody,
  pausedCreationFromBody,
  postPictureFileNames,
  requireIdle,
  socialErrorCode,
  writerLabel,
} from './post-requests.ts'
import { describeWritten, designRules } from './post-routes.ts'
import {
  creationPreview,
  describeCreation,
  describeFormat,
  formatCatalogue,
  layoutChecks,
} from './post-view.ts'

/**
 * Handed to the image transform as the largest dimension of a composition reference that goes out
 * in a brief.
 */
const REFERENCE_SIDE = 1024

/** One post, and how it stands in one of its formats. `brief` asks for what another format is laid out from. */
export const routeBrandSocialFormatGet = answering(async ({ param, url }) => {
  // An absent query parameter and a blank one read the same, so the checks below need only one
  // test for both.
  const asked = (key: string) => (url.searchParams.get(key) ?? '').trim()
  const [brandId, format] = [asked('brand'), asked('format')]
  if (!brandId) throw new Refusal(400, 'brand is required.')
  const post = resolveSocialCreation(requireBrand(brandId).id, param)
  if (!post) throw new Refusal(404, 'Post not found on this brand.')
  // The wider check, as in the export route: a format that is no longer active can still be looked
  // at, while `formatFromBody` takes active ones only.
  if (format && !isSocialFormatId(format)) throw new Refusal(400, 'Unknown format.')
  const [primary = ''] = post.formats
  // Null both when no format was asked for and when the format has no layout yet; version, checks
  // and preview follow from it.
  const layout = post.layouts[format] ?? null
  // A format without a layout borrows the first format's, so that its design rules are built on
  // the same grid.
  const design = layout ?? post.layouts[primary]
  // Needs a first format that is laid out and a different one to adapt it to. For a post in
  // portrait and square, `format=square&brief=1` gets a brief once portrait has a layout, while
  // `format=portrait&brief=1` gets null.
  const wantsBrief = asked('brief') === '1' && format && format !== primary && post.layouts[primary]
  return {
    creation: describeCreation(post),
    format: format ? describeFormat(socialFormat(format)) : null,
    layout,
    layoutVersion: layout && layoutVersion(layout),
    checks: layoutChecks(post, layout),
    preview: layout && (await creationPreview(post, format)),
    ...(format && designRules(format, design?.layoutGrid)),
    adaptation: wantsBrief ? await describeAdaptation(post, format) : null,
    formats: formatCatalogue(),
  }
})

async function describeAdaptation(post: SocialCreation, format: string) {
  try {
    const { system, user, pool, references } = await buildSocialAdaptationBrief(post, format)
    // Pictures go out as file names only, whereas references carry their image data, because they
    // are shown for their composition.
    return {
      system,
      user,
      pictures: pool.map(({ fileName }) => fileName),
      references: await Promise.all(references.map(describeReference)),
    }
  } catch (error) {
    // Returned in the place of the brief instead of thrown, so the layout, checks and preview in
    // the same answer still arrive.
    return { error: errorMessage(error, 'Could not build the brief.', 'control') }
  }
}

/** As models get it, it would be too large for an assistant. */
async function describeReference({ line, attachment }: CompositionReference) {
  // An attachment that isn't an image buffer is described by its line of text alone.
  if (attachment.kind !== 'image-buffer') return { line }
  // Shrunk and turned into a JPEG first because base64 adds a third on top: 300 kB of image
  // becomes 400 kB of text.
  const { buffer, mimeType } = await transformImageOrThrow(
    { kind: 'buffer', buffer: Buffer.from(attachment.data) },
    { format: 'jpg', quality: 75, thumb: true, thumbMaxDimension: REFERENCE_SIDE },
  )
  return { line, mimeType, base64: buffer.toString('base64') }
}

/** Approves the first format, and has the others laid out after it. */
export const routeBrandSocialFormatApprove = answeringBody(async (body, { response }) => {
  const post = await pausedCreationFromBody(body)
  // True means the refusal is already on the response, so nothing may be answered after it.
  if (await refuseLayingOut(response, post)) return
  answerWork(
    response,
    await orRefuse('Could not approve the post.', () => approveSocialCreation(post.id), socialErrorCode),
  )
})

export const routeBrandSocialFormatLayOut = answeringBody(async (body, { response }) => {
  const post = await pausedCreationFromBody(body)
  // Checked before the rate, so an unknown id is refused without touching the allowance. An empty
  // list passes and adds no format.
  const formats = formatsFromBody(body, 'Use ids from get_brand_posts, or add a custom size first.')
  if (await refuseLayingOut(response, post, formats)) return
  answerWork(
    response,
    await orRefuse(
      'Could not lay the formats out.',
      () => layOutSocialCreationFormats(post.id, formats),
      socialErrorCode,
    ),
  )
})

/** A post whose formats are all laid out is approved for nothing: that needs a key, as in the window, but no credit. */
async function refuseLayingOut(
  response: RouteContext['response'],
  post: SocialCreation,
  added: readonly string[] = [],
): Promise<boolean> {
  // Both halves are needed. With nothing to lay out and a key, the rate check is skipped; without
  // a key, even an empty list goes on to that check, and so does a single format still to be laid
  // out.
  const isFree = formatsToLayOut(post, added).length === 0 && getActiveOpenRouterKey()
  return !isFree && (await refuseOverMcpRate(response))
}

/** Counts the request only when there was something to do. */
function answerWork(response: RouteContext['response'], post: SocialCreation): void {
  // Judged by the post that came back: work that was over at once leaves it idle and is not
  // counted, such as approving a post whose formats all have layouts.
  if (isSocialPostBusy(post)) recordMcpRequest()
  accept(response, { creation: describeCreation(post) })
}

/** Stores a layout that the assistant wrote, and has it reviewed if wanted. */
export const routeBrandSocialFormatWrite = answeringBody(async (body) => {
  // Only the id is kept, because the writer is given the id and not this copy of the post.
  const { id } = await pausedCreationFromBody(body)
  const format = formatFromBody(body)
  const { template } = body
  // Tests only that it is an object; what is in it is left to the writer.
  if (!isRecord(template)) {
    throw new Refusal(
      400,
      'template is required: the complete layout for this format, { name, vibe, background, layers }.',
    )
  }
  const writtenBy = writerLabel(str3(body, 'writtenBy'))
  const { layoutVersion: version } = body
  // The `layoutVersion` that the assistant got with an earlier answer, sent back to show which
  // layout it had seen. Anything but a string counts as none and goes on as null.
  const knownVersion = typeof version === 'string' ? version : null
  const written = await orRefuse(
    'Could not store the format.',
    () => writeSocialCreationFormat({ id, format, template, writtenBy, knownVersion }),
    socialErrorCode,
  )
  // Before the review may change it.
  const answer = await describeWritten(written, format)
  const review = body['review'] === true ? await startReview(id, format) : {}
  // Later spreads win. A review that started replaces `creation` and sets `reviewing`, while
  // `layout` and `preview` still show what was stored. One that didn't start only fills
  // `reviewError`.
  return { reviewing: false, reviewError: null, ...answer, ...review }
})

/** The layout is stored, whatever becomes of its review. */
async function startReview(id: string, format: string) {
  // The refusal is turned into text and not thrown, since an error status would suggest that the
  // layout had not been stored.
  const check = await checkPaidWork()
  if (!check.ok) return { reviewError: refuseByGuard(check).message }
  try {
    const creation = describeCreation(reviewSocialCreationFormat(id, format))
    // Comes after the call that starts the review, so a review that throws is not counted.
    recordMcpRequest()
    return { creation, reviewing: true }
  } catch (error) {
    return { reviewError: errorMessage(error, 'The review could not start.', 'control') }
  }
}

/**
 * Has the studio change a layout by written instructions, with pictures if some are sent. The rate
 * check stands last before the work, so a request with a faulty body is refused for its own
 * reason.
 */
export const routeBrandSocialFormatRefine = answeringBody(async (body, { response }) => {
  const request = await readSocialFormatRequest(body, response)
  if (!request) return
  const instructions = str3(body, 'instructions')
  if (!instructions) throw new Refusal(400, 'instructions is required.')
  const pictures = await postPictureFileNames(body)
  if (await refuseOverMcpRate(response)) return
  const { id, format, allFormats } = request
  const creation = await orRefuse(
    'Could not refine the post.',
    () => refineSocialCreation(id, format, instructions, pictures, allFormats),
    socialErrorCode,
  )
  answerWork(response, creation)
})

export const routeBrandSocialFormatReview = answeringBody(async (body, { response }) => {
  const request = await readSocialFormatRequest(body, response)
  // The rate is checked only if the request could be read; otherwise the response would be
  // answered twice.
  if (!request || (await refuseOverMcpRate(response))) return
  const { id, format, allFormats } = request
  const creation = await orRefuse(
    'Could not review the post.',
    () => reviewSocialCreationFormat(id, format, allFormats),
    socialErrorCode,
  )
  answerWork(response, creation)
})

/** Undefined when the instructions are too long, which has then been answered. */
async function readSocialFormatRequest(body: Fields, response: RouteContext['response']) {
  // Comes first because it needs only the body, before waiting to learn whether the user has
  // paused.
  if (refuseOverTextLimit(response, body, ['instructions'], POST_INSTRUCTIONS_MAX_CHARS)) return undefined
  const { id } = await pausedCreationFromBody(body)
  // Only a literal `true` widens the work to all formats; the text "true" does not.
  return { id, format: formatFromBody(body), allFormats: body['allFormats'] === true }
}

/** Image files of all formats, or of the wanted ones. */
export const routeBrandSocialFormatExport = answeringBody(async (body) => {
  const post = creationFromBody(body)
  const formats = formatsFromBody(body, 'Use ids from get_brand_posts.', isSocialFormatId)
  // An export waits for running work but not for the user's typing, which is why the post comes
  // from `creationFromBody` and not from the paused lookup.
  requireIdle(post)
  const files = await orRefuse(
    'Could not export the post.',
    () => exportSocialCreation(post.id, formats),
    socialErrorCode,
  )
  // Reached only once the files exist, so a failed export is not reported.
  trackTelemetry('export', { kind: 'social' })
  return { files }
})
