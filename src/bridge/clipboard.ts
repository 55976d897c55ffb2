/*
 * Declares the request that writes text to the clipboard; its answer is void, so a failure can
 * only show as a rejected promise.
 */
import { asIs, request } from './members.ts'

export const clipboardMembers = {
  writeClipboardText: request<[text: string], void>('clipboard:write-text', asIs),
}
