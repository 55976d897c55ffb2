/*
 * Answers the pages' requests about the media folder by passing them on to the functions that
 * read, open and change it. Reading the info is wrapped in tryAnswer here, because that function
 * returns plain data and may throw, while opening and changing already answer with a finished
 * result.
 */
import { registerHandlers, type Handle } from '#bridge/handlers.ts'
import { mediaFolderMembers } from '#bridge/media.ts'
import { findAppWindow } from '#desktop/windows.ts'
import { tryAnswer } from '#main/core/channel-errors.ts'
import { mediaFolderInfo, openLibraryFolder, pickAndChangeMediaFolder } from './media-folder-change.ts'

export function registerMediaFolderIpc(handle: Handle): void {
  registerHandlers(handle, mediaFolderMembers, {
    getMediaFolderInfo: () => tryAnswer('Failed to read folder info.', () => ({ info: mediaFolderInfo() })),
    openMediaFolder: () => openLibraryFolder(),
    openPreviousMediaFolder: () => openLibraryFolder(true),
    pickAndChangeMediaFolder: () => {
      // The window becomes the parent of the folder dialog. Without one the page gets a failure
      // and no dialog opens.
      const window = findAppWindow()
      return window
        ? pickAndChangeMediaFolder(window)
        : { ok: false, error: 'Application window is unavailable.' }
    },
  })
}
