/*
 * Declares the request for the list of web fonts, with the weights and subsets that each family
 * comes in.
 */
import type { IpcResult } from './ipc-result.ts'
import { nothing, request } from './members.ts'

export interface WebFontFamily {
  family: string
  category: string
  /** Ascending. */
  weights: number[]
  subsets: string[]
}

export const fontsMembers = {
  /** By popularity. */
  listGoogleFonts: request<[], IpcResult<{ fonts: WebFontFamily[] }>>('fonts:list-google', nothing),
}
