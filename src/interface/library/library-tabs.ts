import { translate } from '#interface/messages.ts'
import { CUTOUT_FILE_PREFIX } from '#shared/media/cutout-recipe.ts'
import { UPSCALE_FILE_PREFIX } from '#shared/media/upscale-recipe.ts'

interface LibraryTab {
  label: () => string
  /** Said while the tab has no files. */
  emptyText: () => string
  lists: { favoritesOnly?: boolean; namePrefix?: string }
}

/** What the library's tabs list, in their order. */
export const LIBRARY_TABS = {
  all: { label: () => translate('library.tabs.all'), emptyText: () => translate('library.empty'), lists: {} },
  favorites: {
    label: () => translate('library.tabs.favorites'),
    emptyText: () => translate('library.noFavorites'),
    lists: { favoritesOnly: true },
  },
  brand: {
    label: () => translate('common.brand'),
    emptyText: () => translate('library.noBrand'),
    lists: { namePrefix: 'brand-' },
  },
  poses: {
    label: () => translate('library.tabs.poses'),
    emptyText: () => translate('library.noPoses'),
    lists: { namePrefix: 'pose-' },
  },
  cutout: {
    label: () => translate('library.tabs.cutout'),
    emptyText: () => translate('library.noCutout'),
    lists: { namePrefix: CUTOUT_FILE_PREFIX },
  },
  upscale: {
    label: () => translate('library.tabs.upscale'),
    emptyText: () => translate('library.noUpscale'),
    lists: { namePrefix: UPSCALE_FILE_PREFIX },
  },
} satisfies Record<string, LibraryTab>

export type LibraryTabId = keyof typeof LIBRARY_TABS
