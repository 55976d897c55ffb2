import type { BrandAnswer } from '#bridge/brands.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { readId } from '#main/core/read-id.ts'
import type { Brand } from '#shared/brands/brands.ts'
import { isRecord, textOrEmpty, trimmedText } from '#shared/records.ts'
import { BRAND_NOT_FOUND } from './brand-store.ts'

/** Answers the brand that the work leaves, or how it failed. Null means that there is no such brand. */
export function answerBrand(
  fallbackError: string,
  work: () => Brand | null | Promise<Brand | null>,
): Promise<BrandAnswer> {
  return tryAnswer(fallbackError, async () => {
    const brand = await work()
    if (!brand) throw new Error(BRAND_NOT_FOUND)
    return { brand }
  })
}

/** A text of a request, without blanks around it; empty when the request has none of that name. */
export function brandActionString(sent: unknown, key: string): string {
  return (isRecord(sent) && trimmedText(sent[key])) || ''
}

/** A brand, by its id alone or in an object, and what the user wishes for. */
export function readBrandImageRequest(sent: unknown): { id: string; request: string | null } {
  if (!isRecord(sent)) return { id: readId(sent), request: null }
  return { id: readId(textOrEmpty(sent['id'])), request: trimmedText(sent['request']) }
}
