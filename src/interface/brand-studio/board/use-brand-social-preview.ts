/*
 * Follows the social post of the brand that is shown and sums it up as one state. It is read anew
 * when the store reports a change, when the brand changes, and when its free use or its pictures
 * do.
 */
import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue'
import { useSocialFormats } from '#interface/social/use-social-formats.ts'
import { useSocialStore } from '#interface/social/use-social-store.ts'
import type { Brand } from '#shared/brands/brands.ts'
import type { SocialCreation } from '#shared/social/social-posts.ts'

export type SocialPreviewState = 'loading' | 'ready' | 'failed' | 'working' | 'empty'

/** The post that stands for the brand on its board. */
export function useBrandSocialPreview(brand: () => Brand | null) {
  const store = useSocialStore()
  /** The post may have a format of the user's own. */
  const formatsKnown = useSocialFormats()
    .load()
    .catch(() => {})

  const creation = shallowRef<SocialCreation | null>(null)
  /** The brand's first post is being made by itself. */
  const demoPending = ref(false)
  const isLoaded = ref(false)
  let askedFor: string | undefined

  const state = computed((): SocialPreviewState => {
    if (!isLoaded.value) return 'loading'
    if (!creation.value) return demoPending.value ? 'working' : 'empty'
    const { layouts, run } = creation.value
    // Any layout outranks the run, so a post that already has one stays ready even if a later run
    // fails.
    if (Object.keys(layouts).length > 0) return 'ready'
    if (run?.error) return 'failed'
    return run ? 'working' : 'empty'
  })

  async function reload(): Promise<void> {
    const id = brand()?.id
    if (!id) return
    askedFor = id
    await formatsKnown
    const answer = await store.brandPreview(id).catch(() => null)
    // An answer for brand A that arrives when B is shown is dropped, or A's post would stand on
    // B's board.
    if (askedFor !== brand()?.id || askedFor !== id) return
    // Also set after a failed read, which ends 'loading'; with nothing shown before, the state
    // becomes 'empty'.
    isLoaded.value = true
    // What was shown stays.
    if (!answer?.ok) return
    creation.value = answer.creation
    demoPending.value = answer.demoPending
  }

  onScopeDispose(store.onChanged(() => void reload()))
  watch(
    () => {
      const { id, socialFreeUsed, moodImages = [] } = brand() ?? {}
      return [id, socialFreeUsed, moodImages?.filter(({ status }) => status === 'processing').length] as const
    },
    ([id], before) => {
      // Only another brand clears the post. For the same one it stays visible while it is read
      // again, without falling back to 'loading'.
      if (id !== before?.[0]) {
        creation.value = null
        demoPending.value = false
        isLoaded.value = false
      }
      void reload()
    },
    { immediate: true },
  )

  return { creation, state, reload }
}

export type BrandSocialPreview = ReturnType<typeof useBrandSocialPreview>
