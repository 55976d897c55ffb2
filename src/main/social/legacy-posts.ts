import { randomUUID } from 'node:crypto'
import { markBrandSocialFreeUsed } from '#main/brands/brand-writers.ts'
import { isRecord } from '#shared/records.ts'
import { DEFAULT_SOCIAL_FORMAT } from '#shared/social/social-formats.ts'
import { sanitizeSocialTemplate } from '#shared/social/social-sanitizer.ts'
import { insertSocialCreation, withoutPendingPictures } from './social-creations.ts'

/**
 * Takes in a post from when posts were single layouts of their brand: an approved portrait, in no folder. False when
 * it is no layout at all.
 */
export function insertLegacyPostCreation(
  brand: { id: string; name: string },
  template: unknown,
  { sourcePostId = null, time }: { sourcePostId?: string | null; time?: number } = {},
): boolean {
  if (!isRecord(template)) return false
  const id = randomUUID()
  const { format: _format, ...layout } = sanitizeSocialTemplate(template, brand.name, false)
  insertSocialCreation(
    {
      id,
      folderId: null,
      brandId: brand.id,
      name: layout.name,
      formats: [DEFAULT_SOCIAL_FORMAT],
      layouts: { [DEFAULT_SOCIAL_FORMAT]: withoutPendingPictures({ ...layout, id }) },
      approved: true,
      look: null,
      run: null,
      reply: null,
      sourcePostId,
    },
    time,
  )
  markBrandSocialFreeUsed(brand.id)
  return true
}
