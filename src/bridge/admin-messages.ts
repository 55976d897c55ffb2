import type { IpcResult } from './ipc-result.ts'
import { nothing, request } from './members.ts'

/** What the maker has to say, shown as a banner. */
export interface AdminMessage {
  id: string | number
  /** HTML, to be cleaned before it is shown. */
  content: string
  /** As the service sends it: a date or a number. */
  createdAt: string | number | null
  /** The version of the application that the message is about. */
  version: string | null
}

export const adminMessagesMembers = {
  fetchLatestAdminMessage: request<[], IpcResult<{ message: AdminMessage | null }>>(
    'admin-messages:latest',
    nothing,
  ),
}
