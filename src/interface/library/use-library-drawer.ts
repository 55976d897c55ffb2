import { onScopeDispose, type Ref } from 'vue'
import type { MediaFileEntry } from '#bridge/media.ts'
import { useImageDetailDrawer } from '#interface/generation/use-image-detail-drawer.ts'

interface LibraryDrawerOptions {
  /** The images on the page, in their order. */
  images: Readonly<Ref<readonly MediaFileEntry[]>>
  /** Shows the page before or after, where there is one. */
  turnPage: (step: 1 | -1) => Promise<unknown>
  deleteFile: (fileName: string) => Promise<unknown>
  favoriteChanged: (fileName: string, isFavorite: boolean) => unknown
}

/** The image detail drawer over a library page, and leafing through the library in it. */
export function useLibraryDrawer({ images, turnPage, deleteFile, favoriteChanged }: LibraryDrawerOptions) {
  const drawer = useImageDetailDrawer()
  let turning = false

  drawer.registerDeleteHandler(({ id }) => deleteFile(id))
  drawer.registerNavigationHandler(leaf)
  drawer.registerFavoriteChangeHandler(favoriteChanged)
  onScopeDispose(() => {
    drawer.registerDeleteHandler(null)
    drawer.registerNavigationHandler(null)
    drawer.registerFavoriteChangeHandler(null)
  })

  function shownFileName(): string | null {
    const block = drawer.drawerOpen.value ? drawer.activeBlock.value : null
    return block && (block.fileInfo?.fileName ?? block.generation?.fileName ?? block.id)
  }

  function openFile({ name, size, modifiedAt, isFavorite, brandIds }: MediaFileEntry): void {
    drawer.open({
      id: name,
      label: name,
      fileInfo: { fileName: name, size, modifiedAt, isFavorite, brandIds: [...brandIds] },
    })
  }

  async function leaf(direction: 'prev' | 'next'): Promise<void> {
    const step = direction === 'next' ? 1 : -1
    const shown = shownFileName()
    const position = images.value.findIndex(({ name }) => name === shown)
    if (position === -1 || turning) return
    const neighbour = images.value[position + step]
    if (neighbour) {
      openFile(neighbour)
      return
    }
    turning = true
    await turnPage(step)
    turning = false
    // Without another page it goes round within this one. Meanwhile the drawer may have been closed.
    const next = step === 1 ? images.value[0] : images.value.at(-1)
    if (next && shownFileName() === shown) openFile(next)
  }

  return {
    openFile,
    closeIfShown(fileNames: readonly string[]): void {
      if (fileNames.includes(shownFileName() ?? '')) drawer.close()
    },
  }
}
