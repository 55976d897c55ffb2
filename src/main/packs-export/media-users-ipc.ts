/*
 * Answers over the bridge which records use the given files; anything but an array counts as an
 * empty list, for which no record is found.
 */
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { mediaUsersMembers } from '#bridge/media.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { listMediaUsers } from './media-users.ts'

export function registerMediaUsersIpc(handle: Handle): void {
  registerHandlers(handle, mediaUsersMembers, {
    listMediaUsers: (fileNames) =>
      tryAnswer('Failed to look for what uses the files.', () => ({
        users: listMediaUsers(Array.isArray(fileNames) ? fileNames : []),
      })),
  })
}
