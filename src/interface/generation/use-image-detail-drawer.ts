import { ref, shallowRef } from 'vue'
import type { FeedBlock } from './feed-blocks.ts'

type DeleteHandler = (block: FeedBlock) => unknown
type NavigationHandler = (direction: 'prev' | 'next') => unknown
type FavoriteChangeHandler = (fileName: string, isFavorite: boolean) => unknown

const drawerOpen = ref(false)
const activeBlock = shallowRef<FeedBlock | null>(null)
const drawerWidthPct = ref(50)
/** Whether the screen that shows the image has said what deleting it means. */
const canDelete = ref(false)

const deleteSlot = createHandlerSlot<DeleteHandler>()
const navigationSlot = createHandlerSlot<NavigationHandler>()
const favoriteChangeSlot = createHandlerSlot<FavoriteChangeHandler>()

/**
 * The one drawer that shows an image in detail, over any screen. The screen behind it registers what deleting,
 * leafing and marking as favourite mean there, and takes its handlers back with null when it goes.
 */
export function useImageDetailDrawer() {
  const owner = Symbol('owner')

  function open(block: FeedBlock): void {
    activeBlock.value = block
    canDelete.value = deleteSlot.handler() !== undefined
    drawerOpen.value = true
  }

  /** What a tile shows by now: a picture that was given up can come after all. */
  function follow(block: FeedBlock): void {
    if (activeBlock.value?.id === block.id) activeBlock.value = block
  }

  /** The block stays until the drawer has slid out of sight: see `clearAfterTransition`. */
  function close(): void {
    drawerOpen.value = false
  }

  function clearAfterTransition(): void {
    activeBlock.value = null
  }

  async function notifyFavoriteChanged(fileName: string, isFavorite: boolean): Promise<void> {
    const block = activeBlock.value
    if (block?.fileInfo?.fileName === fileName) {
      activeBlock.value = { ...block, fileInfo: { ...block.fileInfo, isFavorite } }
    }
    await favoriteChangeSlot.handler()?.(fileName, isFavorite)
  }

  async function navigate(direction: 'prev' | 'next'): Promise<void> {
    if (drawerOpen.value && activeBlock.value) await navigationSlot.handler()?.(direction)
  }

  /** The image that was asked about: the drawer may show another one by now. */
  async function deleteForever(block: FeedBlock): Promise<void> {
    const handler = deleteSlot.handler()
    if (!handler) return
    await handler(block)
    if (activeBlock.value?.id === block.id) close()
  }

  return {
    drawerOpen,
    activeBlock,
    drawerWidthPct,
    canDelete,
    open,
    follow,
    close,
    clearAfterTransition,
    notifyFavoriteChanged,
    navigate,
    deleteForever,
    registerDeleteHandler: (handler: DeleteHandler | null) => deleteSlot.register(owner, handler),
    registerNavigationHandler: (handler: NavigationHandler | null) => navigationSlot.register(owner, handler),
    registerFavoriteChangeHandler: (handler: FavoriteChangeHandler | null) =>
      favoriteChangeSlot.register(owner, handler),
  }
}

/** The next screen registers before the last one leaves, so only its owner can empty a slot. */
function createHandlerSlot<Handler>() {
  let registered: { owner: symbol; handler: Handler } | null = null
  return {
    handler: () => registered?.handler,
    register(owner: symbol, handler: Handler | null): void {
      if (handler) registered = { owner, handler }
      else if (registered?.owner === owner) registered = null
    },
  }
}
