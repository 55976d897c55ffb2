import { nothing, request } from './members.ts'

export const adminMessagesMembers = {
  fetchLatestAdminMessage: request<[], unknown>('admin-messages:latest', nothing),
}
