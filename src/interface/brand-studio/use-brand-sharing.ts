import { ref, shallowRef } from 'vue'
import { useRouter } from 'vue-router'
import { useNotify } from '#interface/base/use-notify.ts'
import { useOneCall } from '#interface/base/use-one-call.ts'
import { useBrandsApi } from '#interface/brands/use-brands-api.ts'
import { bridge } from '../bridge.ts'
import { translate } from '../messages.ts'
import type { Brand } from '#shared/brands/brands.ts'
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
    if (!brand.value || isSharing.value) return
    isSharing.value = true
    const answer = await bridge.socialList().catch(() => null)
    postCount.value = answer?.ok
      ? answer.creations.filter((creation) => creation.brandId === brandId).length
      : 0
    isSharing.value = false
    includePosts.value = false
    shareOpen.value = true
  }

  async function share(): Promise<void> {
    if (!brand.value || isSharing.value) return
    isSharing.value = true
    try {
      const answer = await api.exportPack(brandId, { includePosts: includePosts.value })
      if (!answer.ok) {
        if (!answer.canceled) notifyError(answer)
        return
      }
      shareOpen.value = false
      const { exportedPath, missingFiles, skippedPosts } = answer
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

  const toDelete = shallowRef<Brand | null>(null)
  const { isRunning: isDeleting, run: runDeletion } = useOneCall()

  async function remove({ id }: Brand): Promise<void> {
    if (!(await runDeletion(() => api.remove(id)))) return
    isDeleted.value = true
    toDelete.value = null
    await router.push('/brands')
  }

  return { shareOpen, isSharing, postCount, includePosts, openShare, share, toDelete, isDeleting, remove }
}
