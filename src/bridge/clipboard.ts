import { asIs, request } from './members.ts'

export const clipboardMembers = {
  writeClipboardText: request<[text: string], unknown>('clipboard:write-text', asIs),
}
