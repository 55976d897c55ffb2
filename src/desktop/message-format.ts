import { Packr } from 'msgpackr/index-no-eval'

/** What travels between a page and the main process, in both directions. */
export type PageMessage =
  | { kind: 'request'; id: number; channel: string; args: unknown[] }
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'failure'; id: number; message: string }
  /** Told without an answer: the page's one-way messages, the main process's events. */
  | { kind: 'note'; channel: string; args: unknown[] }

const packr = new Packr({ useRecords: false, moreTypes: true, structuredClone: true })

/** Dates, errors, byte arrays and `undefined` arrive as they were; functions arrive as `undefined`. */
export function packMessage(message: PageMessage): Uint8Array {
  return packr.pack(message)
}

export function unpackMessage(bytes: Uint8Array): PageMessage {
  return packr.unpack(bytes) as PageMessage
}
