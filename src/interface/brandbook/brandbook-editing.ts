import { inject, type InjectionKey } from 'vue'
import type { PromptSubmit } from '#interface/prompt/prompt-submit.ts'
import { waitingWords } from '#interface/base/waiting-words.ts'
import type { Brand } from '#shared/brands/brands.ts'

/** What can be done to the pictures of a book that the user may change. */
export interface BrandbookEditing {
  brand: () => Brand
  pending: (slotKey: string) => boolean
  submit: (slotKey: string, order: PromptSubmit) => void
  pick: (slotKey: string, fileName: string) => void
}

export const BRANDBOOK_EDIT_KEY: InjectionKey<BrandbookEditing> = Symbol('brandbook editing')

/** Null in a book that is only shown. */
export function injectBrandbookEditing(): BrandbookEditing | null {
  return inject(BRANDBOOK_EDIT_KEY, null)
}

/** What a page shall look like, by `pageWishId`, until the page has been refined. */
export const pageWishes = waitingWords('brandbookPage')
export const pageWishId = (brandId: string, pageId: string) => `${brandId}:${pageId}`
