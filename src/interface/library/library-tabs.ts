/*
 * Describes the library's tabs as data: what each is called, what it says when empty and which
 * files it lists. The ids are derived from the keys of that table, so a new entry extends the type
 * by itself.
 */
import { translate } from '#interface/messages.ts'
import { PICTURE_KINDS } from '#shared/media/picture-kinds.ts'

interface LibraryTab {
  /**
   * A function, so that the text is looked up at each call and not once while the module loads.
   */
  label: () => string
  /** Said while the tab has no files. */
  emptyText: () => string
  /**
   * An empty object, as for `all`, sets no condition.
   */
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
    lists: { namePrefix: PICTURE_KINDS.brand.prefix },
  },
  poses: {
    label: () => translate('library.tabs.poses'),
    emptyText: () => translate('library.noPoses'),
    lists: { namePrefix: PICTURE_KINDS.pose.prefix },
  },
  cutout: {
    label: () => translate('library.tabs.cutout'),
    emptyText: () => translate('library.noCutout'),
    lists: { namePrefix: PICTURE_KINDS.cutout.prefix },
  },
  upscale: {
    label: () => translate('library.tabs.upscale'),
    emptyText: () => translate('library.noUpscale'),
    lists: { namePrefix: PICTURE_KINDS.upscale.prefix },
  },
} satisfies Record<string, LibraryTab>

/**
 * `satisfies` checks the entries but keeps their keys, so this is a union of the six ids and not
 * just string.
 */
export type LibraryTabId = keyof typeof LIBRARY_TABS
