/*
 * Changes formats that are already laid out by a sentence of the user. refineSocialCreation makes
 * its checks before the run starts, so the caller gets those errors directly; the work itself goes
 * on in the background with one runRefine per format. Each of these shows the model the current
 * layout, takes in the reply and stores the result. Finished formats are noted on the run along
 * the way.
 */
import { getBrand } from '#main/brands/brand-store.ts'
import { patientTransaction } from '#main/core/database/database.ts'
import { requireApiKey } from '#main/spending/account/openrouter-keys.ts'
import { clipText } from '#shared/brands/brand-text.ts'
import { failure, failureSentence } from '#shared/failures.ts'
import { textOrEmpty } from '#shared/records.ts'
import {
  changedBefore,
  finishedFormats,
  isWaitingForPictures,
  type SocialCreation,
} from '#shared/social/social-posts.ts'
import { socialCutoutInstructions } from '../prompts/cutout-instructions.ts'
import { buildSocialRefineUserPrompt } from '../prompts/refine-prompt.ts'
import { socialRefineSystemPrompt } from '../prompts/system-prompts.ts'
import { carryOutRun, noteOnRun, settleParts, startRun } from '../creation-runs.ts'
import { requirePost } from '../social-requests.ts'
import { readBrandLogoAspect } from './brand-mark.ts'
import { presentNames } from './create-post.ts'
import { carrySocialTemplateIdentity } from './layout-identity.ts'
import { askLayoutModel } from './layout-model.ts'
import { poolAttachments } from './pool-entries.ts'
import { renderForModel } from './post-render.ts'
import { SOCIAL_REPLY_MAX } from './review-layout.ts'
import { ownPictures, readLayoutPictures, settledLayout } from './settled-layout.ts'
import { readLayoutReply, storeLayout, takeInLayout } from './written-layouts.ts'

const REFINE_FAILED = failureSentence('errors.post.refineFailed')

/** Changes one laid-out format by a sentence of the user, or all of them. Answers the post when the work has begun. */
export function refineSocialCreation(
  id: string,
  format: string,
  instruction: string,
  fileNames: readonly string[] = [],
  allFormats = false,
): SocialCreation {
  requireApiKey()
  const post = requirePost(id)
  const layout = requireFinishedLayout(post, format)
  const wish = instruction.trim()
  if (!wish) throw failure('errors.post.instruction')
  const added = presentNames(fileNames, Infinity)
  if (allFormats && added.length > 0) throw failure('errors.post.oneFormat')
  // Nobody pays for a change that can't be made.
  ownPictures(layout, post.brandId ? getBrand(post.brandId) : null, added)
  // Holds what can be skipped and grows as formats finish. For a single format it starts empty, so
  // the same wish is carried out again there.
  const changed = new Set(allFormats ? changedBefore(post, wish) : [])
  const formats = allFormats ? finishedFormats(post, format) : [format]
  startRun(id, 'refine', format)
  // The note holds the skipped formats from the start, and this state of the post is what the
  // caller gets.
  const started = noteOnRun(id, { wish: { instruction: wish, allFormats }, changed: [...changed] })
  // Deliberately not awaited: the caller has its answer while the model still works, and later
  // errors are left to carryOutRun.
  void carryOutRun(id, { label: 'refine', fallback: REFINE_FAILED }, async () => {
    const missing = formats.filter((target) => !changed.has(target))
    // All formats start at once, and each works from the post as it was read at the beginning.
    const parts = missing.map(async (target) => {
      await runRefine(post, target, wish, added)
      // Added only once the format is stored. The whole set is noted each time, so it doesn't
      // matter which format finishes first.
      changed.add(target)
      await patientTransaction(() => noteOnRun(id, { changed: [...changed] }))
    })
    // Two formats that fail with the same sentence report it once; different sentences are joined.
    const failures = await settleParts(parts, REFINE_FAILED)
    if (failures.length > 0) throw new Error([...new Set(failures)].join('; '))
  })
  return started
}

export function requireFinishedLayout({ layouts }: SocialCreation, format: string) {
  const layout = layouts[format]
  if (!layout) throw failure('errors.post.notLaidOut')
  if (isWaitingForPictures(layout)) throw failure('errors.post.waitForPictures')
  return layout
}

/** Changes one format. The post is the one that the user saw. */
export async function runRefine(
  post: SocialCreation,
  format: string,
  instruction: string,
  fileNames: readonly string[],
): Promise<void> {
  const brand = post.brandId ? getBrand(post.brandId) : null
  // Checked here as well, because this method is exported and can be called without the checks
  // above.
  const stored = requireFinishedLayout(post, format)
  const pictures = await readLayoutPictures(stored, brand, fileNames)
  // Stops before the model is asked, so an unreadable picture doesn't cost a call.
  if (!pictures) {
    throw failure('errors.post.pictureUnreadable')
  }
  const { pool } = pictures
  // The pool is replaced by the pictures just read, added ones included. The layout, the prompt
  // and the rendering thus agree on which picture sits in which slot.
  const previous = {
    ...settledLayout(stored, brand),
    ...(pool.length > 0 && { pool: pool.map(({ fileName }) => fileName) }),
  }
  const logoAspect = await readBrandLogoAspect(brand)
  // Null when the drawing fails. The request then goes out without this picture, and isRendered
  // lets the prompt know.
  const rendered = await renderForModel(previous, post, brand, 'social refine')
  const system = socialRefineSystemPrompt(format, previous.layoutGrid)
  const prompt = buildSocialRefineUserPrompt({
    brand,
    look: post.look,
    logoAspect,
    format,
    template: previous,
    pool,
    instruction,
    suppliedFileNames: fileNames,
    isRendered: rendered !== null,
  })
  const user = `${prompt}\n\n${socialCutoutInstructions(true)}`
  // The rendering, if there is one, is attached ahead of the pool's pictures. Pending ones aren't
  // attached.
  const { content, modelId } = await askLayoutModel(post, brand, {
    system,
    user,
    attachments: [...(rendered ? [rendered] : []), ...poolAttachments(pool)],
    subject: 'Social refine',
    taskLabel: 'Social post refine',
  })
  // One reply carries both the new layout and the answer to the user, which is read from it
  // further down.
  const written = readLayoutReply(content)
  const layout = await takeInLayout({
    written,
    postId: post.id,
    format,
    brand,
    logoAspect,
    grid: previous.layoutGrid,
    whenEmpty: failureSentence('errors.post.emptied'),
    pictures,
    cutsOut: true,
    complete: (refined) => carrySocialTemplateIdentity(previous, refined, instruction),
  })
  // An empty answer is stored as null.
  const reply = clipText(textOrEmpty(written['reply']), SOCIAL_REPLY_MAX)
  // Nothing in this method stores a layout earlier, so an error before this point leaves the old
  // one in place. The exchange takes along the previous layout and the raw response.
  await storeLayout(post, format, layout, {
    changes: { reply: reply || null },
    exchange: {
      kind: 'refine',
      instruction,
      previousTemplate: previous,
      modelId,
      system,
      user,
      response: content,
    },
  })
}
