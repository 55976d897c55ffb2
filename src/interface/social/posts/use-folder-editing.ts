import { computed, reactive, ref, shallowRef } from 'vue'
import { useOneCall } from '#interface/base/use-one-call.ts'
import type { SocialFolder } from '#shared/social/social-posts.ts'
import { useSocialStore } from '../use-social-store.ts'
import type { PostLists } from './use-post-lists.ts'

/** Makes, renames and deletes folders, each in its dialog. */
export function useFolderEditing(lists: PostLists, removed: (id: string) => void) {
  const store = useSocialStore()
  const saving = useOneCall()
  const deleting = useOneCall()

  const dialog = reactive({ open: false, name: '', brandId: '', folderId: null as string | null })

  function create(brandId: string): void {
    Object.assign(dialog, { open: true, name: '', brandId, folderId: null })
  }

  function rename({ id, name }: SocialFolder): void {
    Object.assign(dialog, { open: true, name, brandId: '', folderId: id })
  }

  async function save(): Promise<void> {
    const { folderId, brandId } = dialog
    const name = dialog.name.trim()
    if (!name) return
    const answer = await saving.run(() =>
      store.saveFolder(folderId ? { id: folderId, name } : { name, brandId }),
    )
    if (!answer) return
    lists.upsertFolder(answer.folder)
    dialog.open = false
  }

  /** Stays while the dialog closes, so that its text doesn't change on the way. */
  const toDelete = shallowRef<SocialFolder | null>(null)
  const deleteOpen = ref(false)
  const deleteCount = computed(
    () => lists.posts.value.filter(({ folderId }) => folderId === toDelete.value?.id).length,
  )

  function askToDelete(folder: SocialFolder): void {
    toDelete.value = folder
    deleteOpen.value = true
  }

  async function remove(): Promise<void> {
    const { id } = toDelete.value ?? {}
    if (!id || !(await deleting.run(() => store.deleteFolder(id)))) return
    deleteOpen.value = false
    removed(id)
    lists.dropFolder(id)
  }

  return {
    dialog,
    create,
    rename,
    save,
    isSaving: saving.isRunning,
    toDelete,
    deleteOpen,
    deleteCount,
    askToDelete,
    remove,
    isDeleting: deleting.isRunning,
  }
}
