/*
 * Keeps the state of one dialog that serves both new and existing folders, and of the folder whose
 * deletion is being asked about. A dialog with a `folderId` renames, one with null creates under
 * `brandId`. What is typed is kept outside the dialog until it is saved or given up, and a saved
 * folder goes straight into the shared lists.
 */
import { reactive, shallowRef, watch } from 'vue'
import { useOneCall } from '#interface/base/use-one-call.ts'
import { waitingWords } from '#interface/base/waiting-words.ts'
import type { SocialFolder } from '#shared/social/social-posts.ts'
import { useSocialStore } from '../use-social-store.ts'
import type { PostLists } from './use-post-lists.ts'

/** Of a new folder by its brand, of an old one by its id. */
const names = waitingWords('folder')

/** Makes, renames and deletes folders, each in its dialog. */
export function useFolderEditing(lists: PostLists, removed: (id: string) => void) {
  const store = useSocialStore()
  const saving = useOneCall()

  const dialog = reactive({ open: false, name: '', brandId: '', folderId: null as string | null })

  // Runs after an `Object.assign` below is complete, so a name is always filed under the folder or
  // brand that the dialog has just switched to.
  const keepName = (name: string) => names.keep(dialog.folderId ?? dialog.brandId, name)
  watch(() => dialog.name, keepName)

  function create(brandId: string): void {
    Object.assign(dialog, { open: true, name: names.for(brandId), brandId, folderId: null })
  }

  function rename({ id, name }: SocialFolder): void {
    Object.assign(dialog, { open: true, name: names.for(id) || name, brandId: '', folderId: id })
  }

  /** Gives up what was typed. */
  function cancel(): void {
    dialog.open = false
    keepName('')
  }

  async function save(): Promise<void> {
    const { folderId, brandId } = dialog
    const name = dialog.name.trim()
    if (!name) return
    // Without an answer the dialog stays open with its text. With one, `cancel` also clears the
    // kept name, which would otherwise return as unsaved input next time.
    const answer = await saving.run(() =>
      store.saveFolder(folderId ? { id: folderId, name } : { name, brandId }),
    )
    if (!answer) return
    lists.upsertFolder(answer.folder)
    cancel()
  }

  /** Asked about in a dialog. */
  const toDelete = shallowRef<SocialFolder | null>(null)

  // The callback comes first, while the lists still hold the folder and its posts still carry its
  // id. `remove` only asks the store, so the lists stay as they are until this is called.
  function forget({ id }: SocialFolder): void {
    removed(id)
    lists.dropFolder(id)
  }

  return {
    dialog,
    create,
    rename,
    cancel,
    save,
    isSaving: saving.isRunning,
    toDelete,
    countPosts: (folder: SocialFolder) =>
      lists.posts.value.filter(({ folderId }) => folderId === folder.id).length,
    remove: ({ id }: SocialFolder) => store.deleteFolder(id),
    forget,
  }
}
