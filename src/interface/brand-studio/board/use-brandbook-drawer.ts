import { computed, ref, watch } from 'vue'
import { useRoute, useRouter } from 'vue-router'
import type { BrandBuild } from '../guided-build/use-brand-build.ts'
import type { BrandWorkspace } from '../use-brand-workspace.ts'
import type { BoardActions } from './use-board-actions.ts'
import type { BrandSocialPreview } from './use-brand-social-preview.ts'

/** The way from a finished board to the brand's book. */
export function useBrandbookDrawer(
  { flags, tiles }: BrandWorkspace,
  build: BrandBuild,
  board: BoardActions,
  post: BrandSocialPreview,
) {
  const isOpen = ref(false)
  /** The book needs the brand's colours and at least one picture that stays. */
  const isReady = computed(
    () =>
      !flags.value.boardRebuilding &&
      !build.isStarting.value &&
      !board.isRefining.value &&
      post.state.value !== 'working' &&
      tiles.value.some(({ status, disliked }) => status === 'completed' && !disliked),
  )

  const route = useRoute()
  const router = useRouter()
  // The list of brands leads straight to the book.
  watch(
    () => isReady.value && route.query['brandbook'] === '1',
    (isWanted) => {
      if (!isWanted) return
      isOpen.value = true
      const { brandbook: _, ...query } = route.query
      void router.replace({ query })
    },
    { immediate: true },
  )

  return { isOpen, isReady }
}
