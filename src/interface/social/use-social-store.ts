import type { SocialFormatReference } from '#bridge/social-render.ts'
import type { SocialCreateRequest, SocialFolderRequest, SocialRefineRequest } from '#bridge/social.ts'
import type { SocialTemplate } from '#shared/social/social-template.ts'
import { bridge } from '../bridge.ts'

/** What screens ask about posts. Every answer comes as the main process gives it. */
export function useSocialStore() {
  return {
    brandPreview: (brandId: string) => bridge.socialBrandPreview(brandId),
    list: () => bridge.socialList(),
    getCreation: (id: string) => bridge.socialGetCreation(id),
    saveFolder: (folder: SocialFolderRequest) => bridge.socialSaveFolder(plain(folder)),
    deleteFolder: (id: string) => bridge.socialDeleteFolder(id),
    move: (ids: readonly string[], folderId: string | null) => bridge.socialMove({ ids: [...ids], folderId }),
    create: (request: SocialCreateRequest) => bridge.socialCreate(plain(request)),
    /** What a post that failed was to be. */
    getOrder: (id: string) => bridge.socialGetOrder(id),
    refine: (request: SocialRefineRequest) => bridge.socialRefine(plain(request)),
    redrawPictures: (id: string) => bridge.socialRedrawPictures(id),
    approve: (id: string, reference: SocialFormatReference) => bridge.socialApprove(id, reference),
    /** Only a post that is approved needs the reference: its new formats are laid out at once. */
    addFormats: (id: string, formats: readonly string[], reference?: SocialFormatReference) =>
      bridge.socialAddFormats({ id, formats: [...formats], reference }),
    saveLayout: (id: string, format: string, layout: SocialTemplate) =>
      bridge.socialSaveLayout({ id, format, layout: plain(layout) }),
    tellOpenSheet: (id: string | null) => bridge.socialTellOpenSheet(id),
    deleteCreation: (id: string) => bridge.socialDeleteCreation(id),
    duplicate: (id: string, name: string) => bridge.socialDuplicate({ id, name }),
    dismissRun: (id: string) => bridge.socialDismissRun(id),
    /** Tells the id of each post that changes anywhere; sometimes it is that of a brand, or empty. */
    onChanged: (listener: (id: string) => void) => bridge.onSocialChanged(listener),
  }
}

/** Reactive objects can't leave the page. */
function plain<Value>(value: Value): Value {
  return JSON.parse(JSON.stringify(value))
}
