/*
 * Serves the channels that create, refine, approve, extend and save posts. Handlers check the
 * shape of a request and pass it on to the modules under writing, most of which are imported
 * inside the handler that needs them. Rules that depend on the state of the post, such as whether
 * it is running, are left to those modules. Several answers carry the post as it stands when work
 * has begun, not when it is done.
 */
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import type { SocialFormatReference } from '#bridge/social-render.ts'
import { socialWritingMembers } from '#bridge/social.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { readId } from '#main/core/read-id.ts'
import { isRecord, textOrEmpty } from '#shared/records.ts'
import { isSocialFormatId } from '#shared/social/social-formats.ts'
import { brandSocialPreview } from './brand-preview.ts'
import { dismissSocialCreationRun } from './creation-runs.ts'
import { listenToSheets } from './open-sheet.ts'
import { findPostOrder, readPostOrder } from './post-orders.ts'
import { saveSocialCreationLayout } from './save-layout.ts'
import { INVALID_REQUEST, isId, onlyFormats, onlyIds } from './social-requests.ts'

/** What writes posts is large, and few starts of the studio need it: it is loaded with the first request. */
export function registerSocialWritingIpc(handle: Handle): void {
  // Runs with the registration itself, not with the first request.
  listenToSheets()
  registerHandlers(handle, socialWritingMembers, {
    socialBrandPreview: (id) => tryAnswer('Failed to load the post.', () => brandSocialPreview(readId(id))),
    socialCreate: (sent) =>
      tryAnswer('Failed to start the post.', async () => {
        // The order is read before the two modules are loaded, so one that readPostOrder throws on
        // loads nothing.
        const order = readPostOrder(sent)
        const [{ createSocialCreation }, { resolveSocialPictureLook }] = await Promise.all([
          import('./writing/create-post.ts'),
          import('./writing/picture-look.ts'),
        ])
        // A look is resolved only for an order that wants a picture; otherwise
        // createSocialCreation gets null.
        const look = order.generateImage ? resolveSocialPictureLook(order) : null
        return { creation: createSocialCreation(order, look) }
      }),
    socialGetOrder: (id) =>
      tryAnswer('Failed to load the post.', async () => ({ order: await findPostOrder(readId(id)) })),
    socialRefine: (sent) =>
      tryAnswer('Failed to refine the post.', async () => {
        // The id and the format are checked by now; the other three fields are still unknown and
        // are narrowed one by one below.
        const { id, format, instruction, fileNames, allFormats } = readFormatRequest(sent)
        const { refineSocialCreation } = await import('./writing/refine-post.ts')
        const wish = textOrEmpty(instruction)
        // File names that are empty or no text are dropped without an error, and only a literal
        // true refines all formats.
        return {
          creation: refineSocialCreation(id, format, wish, onlyIds(fileNames), allFormats === true),
        }
      }),
    socialRedrawPictures: (id) =>
      tryAnswer('Failed to order the pictures.', async () => {
        const { redrawMissingPictures } = await import('./writing/redraw-pictures.ts')
        return { creation: redrawMissingPictures(readId(id)) }
      }),
    socialApprove: (sent) =>
      tryAnswer('Failed to create the other formats.', async () => {
        // Two forms are taken: a bare id, or a record with an id and a reference. The bare 'p1'
        // becomes { id: 'p1' }, whose reference then reads as null.
        const request = isRecord(sent) ? sent : { id: sent }
        const id = readId(request['id'])
        const { approveSocialCreation } = await import('./writing/adapt-post.ts')
        // The wait covers preparing the reference and starting the run. The layouts are written
        // after this answer, and their failures belong to the run, not to this request.
        return { creation: await approveSocialCreation(id, readReference(request['reference'])) }
      }),
    socialAddFormats: (sent) =>
      tryAnswer('Failed to add the formats.', async () => {
        const { id, formats, reference } = isRecord(sent) ? sent : {}
        // Unknown formats are dropped, and the request fails only when none is left. Whether they
        // are active and new to the post is checked in addSocialCreationFormats.
        const wanted = onlyFormats(formats)
        if (!isId(id) || wanted.length === 0) throw new Error(INVALID_REQUEST)
        const { addSocialCreationFormats } = await import('./writing/adapt-post.ts')
        return { creation: await addSocialCreationFormats(id, wanted, readReference(reference)) }
      }),
    socialSaveLayout: (sent) =>
      tryAnswer('Failed to save the post.', () => {
        // The layout goes on as it was sent, since readFormatRequest checks only the id and the
        // format.
        const { id, format, layout } = readFormatRequest(sent)
        return { creation: saveSocialCreationLayout(id, format, layout) }
      }),
    socialDismissRun: (id) =>
      tryAnswer('Failed to dismiss the message.', () => dismissSocialCreationRun(readId(id))),
    brandSocialModels: () =>
      tryAnswer('Failed to list the models.', async () => {
        const { listSocialModelIds } = await import('./writing/layout-model.ts')
        return { modelIds: listSocialModelIds() }
      }),
    brandSocialDebug: (id) =>
      tryAnswer('Failed to read the record.', async () => {
        const { readSocialTemplateDebug } = await import('./writing/debug-records.ts')
        return { debug: await readSocialTemplateDebug(readId(id)) }
      }),
  })
}

/**
 * Spreading the request first and the two checked fields last gives these their types, while
 * everything else stays unknown for the caller to narrow.
 */
function readFormatRequest(sent: unknown): Record<string, unknown> & { id: string; format: string } {
  const request = isRecord(sent) ? sent : {}
  const { id, format } = request
  if (!isId(id) || !isSocialFormatId(format)) throw new Error(INVALID_REQUEST)
  return { ...request, id, format }
}

/** What is wrong with it is said where it is compared with the post. */
function readReference(sent: unknown): SocialFormatReference | null {
  // The cast checks nothing: a record passes with whatever fields it has, and anything else counts
  // as no reference.
  return isRecord(sent) ? (sent as unknown as SocialFormatReference) : null
}
