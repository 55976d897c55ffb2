import { inTransaction } from '#main/core/database/database.ts'
import { hasLogoPicture } from '#main/media/brand-logos.ts'
import { type BrandChange, fieldsToUndo } from '#shared/brands/brand-undo.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { isFiniteNumber, isRecord } from '#shared/records.ts'
import { keepEarlyEssence } from '../brand-essence.ts'
import { getBrand, updateBrand } from '../brand-store.ts'

/** Null when there is no such brand. It asks no model and orders nothing. */
export async function undoRefinement(id: string, sent: unknown): Promise<Brand | null> {
  const change = await withoutLostLogo(readChange(sent))
  return inTransaction(() => {
    const brand = getBrand(id)
    if (!brand) return null
    const fields = fieldsToUndo(change, brand)
    if (Object.keys(fields).length === 0) return brand
    const undone = updateBrand(id, {
      // They would follow the sliders and the fonts, also where the owner has chosen others since.
      ...(fields.sliders && { archetype: brand.archetype }),
      ...(fields.fonts && { preferredFonts: brand.preferredFonts }),
      ...fields,
    })
    keepEarlyEssence(id)
    return undone
  })
}

function readChange(sent: unknown): BrandChange {
  const { before, after, build } = isRecord(sent) ? sent : {}
  return {
    before: isRecord(before) ? before : {},
    after: isRecord(after) ? after : {},
    build: isFiniteNumber(build) ? build : null,
  }
}

/** The brand keeps its new logo when the files of the earlier one have been deleted. */
async function withoutLostLogo(change: BrandChange): Promise<BrandChange> {
  const { logoFileName = null, logoSvgFileName = null } = change.before
  if (!logoFileName || (await hasLogoPicture({ logoFileName, logoSvgFileName }))) return change
  const { logoFileName: _file, logoSvgFileName: _drawing, ...others } = change.after
  return { ...change, after: others }
}
