/*
 * Derives the shown brand, folder and posts from the `brand` and `folder` values of the address,
 * and changes place only by changing that address. The chain runs from all groups to the current
 * group, its folders, the current folder and finally the visible posts, so each follows when the
 * lists or the address change. Nothing about the place is stored here.
 */
import { computed } from 'vue'
import { type LocationQuery, useRoute, useRouter } from 'vue-router'
import { brandName } from '#interface/brands/brand-name.ts'
import { translate } from '#interface/messages.ts'
import { brandGroupKey, brandGroups } from './brand-groups.ts'
import type { PostLists } from './use-post-lists.ts'

/** Where among brands and folders the user is: the address tells it, so that the way back works. */
export function usePostPlace({ brands, folders, posts }: PostLists) {
  const route = useRoute()
  const router = useRouter()

  const groups = computed(() =>
    brandGroups({
      brands: brands.value,
      folders: folders.value,
      posts: posts.value,
      titleOf: (brand) => (brand ? brandName(brand) : translate('social.noBrand')),
    }),
  )
  /** None on the overview. */
  const group = computed(() => groups.value.find(({ key }) => key === textOf(route.query, 'brand')))
  // Compared by group key, not by brand id, so that folders of brands that are gone all come under
  // `NO_BRAND`. On the overview there is no key and therefore no folder.
  const groupFolders = computed(() =>
    folders.value.filter(({ brandId }) => brandGroupKey(brandId, brands.value) === group.value?.key),
  )
  const folder = computed(() => groupFolders.value.find(({ id }) => id === textOf(route.query, 'folder')))
  // Directly under a brand are the posts without a folder and also those whose folder isn't among
  // the group's. Such a post would otherwise be visible nowhere.
  const visiblePosts = computed(() => {
    if (folder.value) return postsIn(folder.value.id)
    const folderIds = new Set(groupFolders.value.map(({ id }) => id))
    return group.value?.posts.filter(({ folderId }) => !folderIds.has(folderId ?? '')) ?? []
  })

  function postsIn(folderId: string) {
    return posts.value.filter((post) => post.folderId === folderId)
  }

  // The whole query is replaced: a call without arguments leads to the overview, and leaving out
  // the folder leads to the brand itself.
  async function goTo(brand?: string, folderId?: string | null): Promise<void> {
    await router.push({ query: { ...(brand && { brand }), ...(folderId && { folder: folderId }) } })
  }

  const goToBrand = (brandId: string | null, folderId?: string | null) =>
    goTo(brandGroupKey(brandId, brands.value), folderId)

  /** Other screens lead to a post by its id, which the address gives away once. */
  function takeWantedPost(): string | undefined {
    // The rest of the query stays, so brand and folder survive. Replacing instead of pushing keeps
    // the way back from opening the post again.
    const { post: _post, ...query } = route.query
    const wanted = textOf(route.query, 'post')
    if (wanted) void router.replace({ query })
    return wanted
  }

  return { groups, group, groupFolders, folder, visiblePosts, postsIn, goTo, goToBrand, takeWantedPost }
}

export type PostPlace = ReturnType<typeof usePostPlace>

/**
 * A key that is repeated in the address comes as an array and one without a value as null; both
 * count as absent.
 */
function textOf(query: LocationQuery, key: string): string | undefined {
  const value = query[key]
  return typeof value === 'string' ? value : undefined
}
