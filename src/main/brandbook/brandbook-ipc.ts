/*
 * Connects the brandbook calls of the interface to the code that does the work. Each handler
 * treats what was sent as unknown, checks or reads it, looks up the brand with `requireBrand` and
 * hands over to the copy, page or export functions. Errors thrown on the way go to the wrapper
 * around the handler, together with a message for that call.
 */
import { brandbookMembers } from '#bridge/brandbook.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { readBrandbookPages } from '#main/brands/brand-caches.ts'
import { requireBrand } from '#main/brands/brand-store.ts'
import { passAnswer, tryAnswer } from '#main/core/channel-errors.ts'
import { readId } from '#main/core/read-id.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { isRecord } from '#shared/records.ts'
import {
  boostBrandbookCopy,
  brandbookBoostCostCents,
  cachedBrandbookCopy,
  isBrandbookBoosting,
} from './brandbook-copy.ts'
import { exportBrandbook } from './brandbook-export.ts'
import {
  brandbookPageEditCostCents,
  editBrandbookPage,
  listBrandbookImages,
  loadBrandbookState,
  saveBrandbookState,
} from './brandbook-pages.ts'

export function registerBrandbookIpc(handle: Handle): void {
  registerHandlers(handle, brandbookMembers, {
    // One answer holds all that the book needs on opening. `copy` is null when nothing was written
    // or the brand has changed since, and `boosting` lets a reopened window pick up a boost that
    // still runs.
    getBrandbookCopy: (sent) =>
      tryAnswer('Failed to load brandbook copy.', () => {
        const brand = requireBrand(readId(sent))
        return {
          copy: cachedBrandbookCopy(brand),
          boostCostCents: brandbookBoostCostCents(),
          boosting: isBrandbookBoosting(brand.id),
          state: loadBrandbookState(brand.id),
          pages: readBrandbookPages(brand.id),
          pageEditCostCents: brandbookPageEditCostCents(),
        }
      }),
    boostBrandbook: (sent) =>
      tryAnswer('Failed to write brandbook copy.', async () => ({
        copy: await boostBrandbookCopy(requireBrand(readId(sent))),
      })),
    // Answers with the sanitized state, which can differ from the one sent.
    saveBrandbookState: (sent, state) =>
      tryAnswer('Failed to save the brandbook.', () => ({
        state: saveBrandbookState(requireBrand(readId(sent)).id, state),
      })),
    listBrandbookImages: (sent) =>
      tryAnswer('Failed to list brand images.', () => ({
        fileNames: listBrandbookImages(requireBrand(readId(sent))),
      })),
    editBrandbookPage: (sent) =>
      tryAnswer('Failed to edit the page.', async () => {
        // Anything but a record becomes an empty one, so its fields are undefined and fail the
        // check below.
        const { brandId, pageId, html, instruction } = isRecord(sent) ? sent : {}
        if (
          typeof brandId !== 'string' ||
          typeof pageId !== 'string' ||
          typeof html !== 'string' ||
          typeof instruction !== 'string'
        ) {
          throw new Error('Invalid page edit.')
        }
        return { html: await editBrandbookPage(requireBrand(brandId), { pageId, html, instruction }) }
      }),
    // `exportBrandbook` returns a finished result, a cancelled dialog included, so it is passed on
    // as it is and not wrapped in a field.
    exportBrandbook: (sent) =>
      passAnswer('Failed to export the brandbook.', async () => {
        const { brandId, format, imageFileNames } = isRecord(sent) ? sent : {}
        const isTexts = (value: unknown): value is string[] =>
          Array.isArray(value) && value.every((name) => typeof name === 'string')
        // An empty list passes: a book can be exported without picking pictures.
        if (
          typeof brandId !== 'string' ||
          (format !== 'pdf' && format !== 'zip') ||
          !isTexts(imageFileNames)
        ) {
          throw new Error('Invalid export request.')
        }
        const answer = await exportBrandbook(requireBrand(brandId), { format, imageFileNames })
        // Counts exports that ended well, not cancelled ones.
        if (answer.ok) trackTelemetry('export', { kind: 'brandbook' })
        return answer
      }),
  })
}
