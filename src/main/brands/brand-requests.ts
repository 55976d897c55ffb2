import type { Brand } from '#shared/brands.ts'
import { isRecord, textOrEmpty, trimmedText } from '#shared/records.ts'

/** What the requests of the brand channels have in common. */
export function readBrandId(id: unknown): string {
  if (typeof id !== 'string' || id === '') throw new Error('Invalid id.')
  return id
}

export function foundBrand(brand: Brand | null): Brand {
  if (!brand) throw new Error('Brand not found.')
  return brand
}

/** A brand, by its id alone or in an object, and what the user wishes for. */
export function readBrandImageRequest(sent: unknown): { id: string; request: string | null } {
  if (!isRecord(sent)) return { id: readBrandId(sent), request: null }
  return { id: readBrandId(textOrEmpty(sent['id'])), request: trimmedText(sent['request']) }
}
