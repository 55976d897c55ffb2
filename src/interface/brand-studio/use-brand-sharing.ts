/*
 * Exports a brand as a pack or deletes it, each behind its own state. For a pack, `openShare`
 * counts the posts before the dialog opens, and `share` exports with or without them. `toDelete`
 * holds the deletion to be confirmed, and `remove` carries it out and leaves for the list of
 * brands.
 */
import { ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { useNotify } from '#interface/base/use-notify.ts'
import { useOneCall } from '#interface/base/use-one-call.ts'
import { useBrandsApi } from '#interface/brands/use-brands-api.ts'
import { translate } from '../messages.ts'
import { type BrandDeletion, countPosts } from './brand-posts.ts'
import type { BrandWorkspace } from './use-brand-workspace.ts'

/** A brand leaves the studio: as a pack for somebody else, or for good. */
export function useBrandSharing({ brandId, brand, isDeleted }: BrandWorkspace) {
  const api = useBrandsApi()
  const router = useRouter()
  const { notifyError, notifySuccess } = useNotify()

  const shareOpen = ref(false)
  const isSharing = ref(false)
  const postCount = ref(0)
  const includePosts = ref(false)

  async function openShare(): Promise<void> {
    // `isSharing` covers both the counting and the export, so neither starts while the other runs.
    if (!brand.value || isSharing.value) return
    isSharing.value = true
    postCount.value = await countPosts(brandId)
    isSharing.value = false
    // Each opening starts without posts, whatever was chosen last time.
    includePosts.value = false
    shareOpen.value = true
  }

  async function share(): Promise<void> {
    if (!brand.value || isSharing.value) return
    isSharing.value = true
    try {
      const answer = await api.exportPack(brandId, { includePosts: includePosts.value })
      if (!answer.ok) {
        // Calling off the export is no failure: nothing is told and the dialog stays open.
        if (!answer.canceled) notifyError(answer)
        return
      }
      shareOpen.value = false
      const { exportedPath, missingFiles, skippedPosts } = answer
      // With 2 missing files and no skipped posts only the first note remains. The path is shown
      // only when there are no notes.
      const notes = [
        missingFiles.length > 0 && translate('brands.exportedMissing', { count: missingFiles.length }),
        skippedPosts.length > 0 && translate('social.packSkipped', { count: skippedPosts.length }),
      ].filter(Boolean)
      notifySuccess(translate('brands.exported'), notes.join(' ') || exportedPath)
    } catch (error) {
      notifyError(error)
    } finally {
      isSharing.value = false
    }
  }

  const toDelete = shallowRef<BrandDeletion | null>(null)
  const { isRunning: isDeleting, run: runDeletion } = useOneCall()

  async function remove({ brand: { id } }: BrandDeletion): Promise<void> {
    if (isDeleting.value) return
    // Before the page hears of it: it would say that the brand is gone.
    isDeleted.value = true
    const answer = await runDeletion(() => api.remove(id))
    // Without an answer the mark is taken back, as the workspace reports a missing brand only
    // while `isDeleted` is false.
    isDeleted.value = answer !== null
    if (!answer) return
    toDelete.value = null
    await router.push('/brands')
  }

  return { shareOpen, isSharing, postCount, includePosts, openShare, share, toDelete, isDeleting, remove }
}
