import { onScopeDispose, ref, shallowRef, watch } from 'vue'
import { useBrands } from '#interface/brands/use-brands.ts'
import type { SocialCreation, SocialFolder } from '#shared/social/social-posts.ts'
import { useSocialFormats } from '../use-social-formats.ts'
import { useSocialStore } from '../use-social-store.ts'

/** All posts and folders of all brands, kept current while the page is open. */
export function usePostLists(notifyError: (cause: unknown) => void) {
  const store = useSocialStore()
  const { brands, refresh: readBrands, failure: brandsFailure } = useBrands()
  watch(brandsFailure, (cause) => cause && notifyError(cause))
  const formats = useSocialFormats()

  const folders = shallowRef<SocialFolder[]>([])
  /** The latest first. */
  const posts = shallowRef<SocialCreation[]>([])
  /** Until the first answer. */
  const isLoading = ref(true)
  /** Why there are no posts to show. */
  const failure = shallowRef<unknown>(null)

  let loaded = Promise.resolve()
  const load = () => (loaded = readAll())
  onScopeDispose(store.onChanged((id) => void refresh(id)))

  async function readAll(): Promise<void> {
    try {
      // A post is drawn as its format says, so all formats have to be known by then.
      const [formatAnswer, , postAnswer] = await Promise.all([formats.load(), readBrands(), store.list()])
      if (!formatAnswer.ok) notifyError(formatAnswer)
      if (postAnswer.ok) {
        folders.value = postAnswer.folders
        posts.value = postAnswer.creations
      }
      failure.value = postAnswer.ok ? null : postAnswer
    } catch (error) {
      failure.value = error
    } finally {
      isLoading.value = false
    }
  }

  /**
   * The id may be that of a brand, which has got its first post or is gone with all of them. Without one, folders or
   * formats have changed.
   */
  async function refresh(id: string): Promise<void> {
    if (!id) return load()
    const isBrand = () => brands.value.some((brand) => brand.id === id)
    // It may be forgotten by the time its posts are asked for.
    const wasBrand = isBrand()
    // A list that was asked for earlier must not take away what is new.
    await loaded
    if (wasBrand || isBrand()) return load()
    const answer = await store.getCreation(id).catch(() => null)
    if (!answer) return
    if (!answer.ok) return drop(id)
    const { folderId } = answer.creation
    if (folderId && !folders.value.some((folder) => folder.id === folderId)) return load()
    upsert(answer.creation)
  }

  /** An older copy never takes the place of a newer one. */
  function upsert(post: SocialCreation): void {
    const held = posts.value.find(({ id }) => id === post.id)
    if (!held) posts.value = [post, ...posts.value]
    else if (post.updatedAt >= held.updatedAt) posts.value = posts.value.with(posts.value.indexOf(held), post)
  }

  function drop(id: string): void {
    posts.value = posts.value.filter((post) => post.id !== id)
  }

  function putIntoFolder(ids: readonly string[], folderId: string | null): void {
    posts.value = posts.value.map((post) => (ids.includes(post.id) ? { ...post, folderId } : post))
  }

  function upsertFolder(folder: SocialFolder): void {
    const place = folders.value.findIndex(({ id }) => id === folder.id)
    folders.value = place < 0 ? [folder, ...folders.value] : folders.value.with(place, folder)
  }

  /** Its posts stay, directly under the brand. */
  function dropFolder(id: string): void {
    folders.value = folders.value.filter((folder) => folder.id !== id)
    posts.value = posts.value.map((post) => (post.folderId === id ? { ...post, folderId: null } : post))
  }

  return {
    brands,
    folders,
    posts,
    isLoading,
    failure,
    load,
    upsert,
    drop,
    putIntoFolder,
    upsertFolder,
    dropFolder,
  }
}

export type PostLists = ReturnType<typeof usePostLists>
