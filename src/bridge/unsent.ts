import type { IpcResult } from './ipc-result.ts'
import { asIs, nothing, request } from './members.ts'

/** What somebody has begun and not sent yet. */
export interface UnsentRow {
  /** The field or form. */
  place: string
  /** What it is for: the id of a record, or something that holds one. Empty for the one of its place. */
  subject: string
  /** As JSON. */
  value: string
}

/** Null for what was sent or dropped. */
export type UnsentChange = Omit<UnsentRow, 'value'> & { value: string | null }

export const unsentMembers = {
  listUnsent: request<[], IpcResult<{ rows: UnsentRow[] }>>('unsent:list', nothing),
  keepUnsent: request<[changes: UnsentChange[]], IpcResult>('unsent:keep', asIs),
}
