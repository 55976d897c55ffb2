/*
 * Answers the calls that a screen makes about brands: listing, reading, creating, changing,
 * deleting and building a style essence. Ids and bodies arrive unchecked, so they pass through
 * readId and isRecord before the store gets them. The work runs inside tryAnswer or answerBrand
 * with a fallback message for that action, so a handler refuses a call by throwing.
 */
import { type BrandPatch, brandRecordsMembers } from '#bridge/brands.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { readId } from '#main/core/read-id.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { isRecord } from '#shared/records.ts'
import { takeMarks } from './brand-board.ts'
import { keepEarlyEssence, resolveBrandEssence } from './brand-essence.ts'
import type { Unchecked } from './brand-input.ts'
import { answerBrand } from './brand-requests.ts'
import {
  BRAND_NOT_FOUND,
  createBrand,
  deleteBrand,
  getBrand,
  listBrands,
  requireBrand,
  updateBrand,
} from './brand-store.ts'

export function registerBrandsIpc(handle: Handle): void {
  registerHandlers(handle, brandRecordsMembers, {
    listBrands: () => tryAnswer('Failed to list brands.', () => ({ brands: listBrands() })),
    getBrand: (id) => answerBrand('Failed to load brand.', () => getBrand(readId(id))),
    createBrand: (brief) =>
      answerBrand('Failed to create brand.', () => {
        const brand = createBrand(isRecord(brief) ? brief : {})
        // Comes after createBrand, so a creation that throws isn't counted.
        trackTelemetry('create', { kind: 'brand' })
        return brand
      }),
    updateBrand: (sent) =>
      answerBrand('Failed to update brand.', () => {
        // Anything but a record leaves the id undefined for readId to judge, and a body that isn't
        // a record becomes an empty patch.
        const { id, body } = isRecord(sent) ? sent : {}
        return updateFromScreen(readId(id), isRecord(body) ? body : {})
      }),
    deleteBrand: (id) =>
      tryAnswer('Failed to delete brand.', () => {
        if (!deleteBrand(readId(id))) throw new Error(BRAND_NOT_FOUND)
      }),
    brandStyleEssence: (id) =>
      tryAnswer('Failed to build brand essence.', async () => {
        const answer = await resolveBrandEssence(requireBrand(readId(id)))
        // The essence reports failure as a value; throwing it here sends it down the same path as
        // any other error in a handler.
        if (!answer.ok) throw new Error(answer.error)
        return { essence: answer.essence, logoFileName: answer.logoFileName }
      }),
  })
}

/** Of the pictures that a screen shows, only the marks count: the list itself may be older than what was drawn since. */
function updateFromScreen(id: string, { moodImages: shown, ...fields }: Unchecked<BrandPatch>): Brand | null {
  // Undefined when the screen sent no list. Otherwise the stored board goes in as the list to
  // keep, and the screen's list only as the source of marks.
  const moodImages = Array.isArray(shown) ? takeMarks(getBrand(id)?.moodImages ?? [], shown) : undefined
  const brand = updateBrand(id, { ...fields, moodImages })
  // A colour may have got its old value again.
  keepEarlyEssence(id)
  return brand
}
