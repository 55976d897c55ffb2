/*
 * Writes selected posts to a pack file and brings the posts of such a file into a brand. An import
 * has two steps: `choosePack` has the main process inspect a file and opens the dialog with a
 * token and a count, then `importPosts` sends that token back with the chosen brand and folder.
 * The token stands for the inspected pack throughout, and an empty one means that nothing is
 * waiting to be imported or cancelled.
 */
import { computed, reactive, ref, watch } from 'vue'
import { useNotify } from '#interface/base/use-notify.ts'
import { useOneCall } from '#interface/base/use-one-call.ts'
import { bridge } from '#interface/bridge.ts'
import { translate } from '#interface/messages.ts'
import { isBrandReady } from '#shared/brands/brands.ts'
import type { PostLists } from './use-post-lists.ts'
import type { PostPlace } from './use-post-place.ts'

/** A list can't offer "nothing" as a value. */
export const NO_FOLDER = 'none'

/** Posts as a file for another studio. Answers whether it was written. */
export function usePostPackExport() {
  const { notifySuccess } = useNotify()
  const { isRunning: isExporting, run } = useOneCall()

  async function exportPosts(ids: readonly string[]): Promise<boolean> {
    const answer = await run(() => bridge.socialExportPack([...ids]))
    if (!answer) return false
    const { missingFiles, skippedPosts, exportedPath } = answer
    // The path is shown only when there is nothing to remark: two missing files and one skipped
    // post give two remarks joined by a space, and no path.
    const remarks = [
      missingFiles.length > 0 && translate('brands.exportedMissing', { count: missingFiles.length }),
      skippedPosts.length > 0 && translate('social.packSkipped', skippedPosts.length),
    ].filter((remark) => remark !== false)
    notifySuccess(translate('social.packExported'), remarks.join(' ') || exportedPath)
    return true
  }

  return { isExporting, exportPosts }
}

/** Takes posts from such a file into a brand. What the file holds is shown before it is decided. */
export function usePostPackImport(lists: PostLists, place: PostPlace) {
  const { notifySuccess } = useNotify()
  const inspecting = useOneCall()
  const importing = useOneCall()

  const isOpen = ref(false)
  const pack = reactive({ token: '', count: 0, brandId: '', folder: NO_FOLDER })
  const brands = computed(() => lists.brands.value.filter(isBrandReady))
  const folders = computed(() => lists.folders.value.filter(({ brandId }) => brandId === pack.brandId))
  // Another brand has other folders, so a folder chosen before would not belong to it. The choice
  // falls back to none unless the new list still has it.
  watch(folders, (known) => {
    if (!known.some(({ id }) => id === pack.folder)) pack.folder = NO_FOLDER
  })

  async function choosePack(): Promise<void> {
    // A new pack would replace the token and the target while the earlier ones are still being
    // imported.
    if (importing.isRunning.value) return
    const answer = await inspecting.run(() => bridge.socialInspectPack())
    if (!answer) return
    const { token, count } = answer
    const current = place.group.value?.brandId
    // The brand on screen is preferred if it is ready for posts, then the first ready one. With
    // none the id is empty, and `importPosts` does nothing.
    const brandId = brands.value.find(({ id }) => id === current)?.id ?? brands.value[0]?.id ?? ''
    const folder = place.folder.value
    Object.assign(pack, {
      token,
      count,
      brandId,
      folder: folder && folder.brandId === brandId ? folder.id : NO_FOLDER,
    })
    isOpen.value = true
  }

  // The order at the end matters. The token is emptied before the dialog closes, so that the
  // watcher below doesn't cancel a pack that is already imported. The lists are read again before
  // the move to the brand, so that its new posts are there on arrival.
  async function importPosts(): Promise<void> {
    const { token, brandId } = pack
    const folderId = pack.folder === NO_FOLDER ? null : pack.folder
    if (!token || !brandId) return
    const answer = await importing.run(() => bridge.socialImportPack({ token, brandId, folderId }))
    if (!answer) return
    pack.token = ''
    isOpen.value = false
    notifySuccess(translate('social.packImported', answer.count))
    await lists.load()
    await place.goToBrand(brandId, folderId)
  }

  // Closing the dialog gives the pack up, except during an import, which still needs its token.
  watch(isOpen, (open) => {
    if (open || importing.isRunning.value || !pack.token) return
    // The main process forgets it by itself, only later.
    bridge.socialCancelPack(pack.token).catch(() => {})
    pack.token = ''
  })

  return {
    isOpen,
    pack,
    brands,
    folders,
    choosePack,
    importPosts,
    isInspecting: inspecting.isRunning,
    isImporting: importing.isRunning,
  }
}
