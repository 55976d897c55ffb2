import type { BrandbookCopy } from '#shared/brandbook/brandbook-copy.ts'
import type { BrandbookState } from '#shared/brandbook/brandbook-state.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, request, subscription } from './members.ts'

/** All that the main process keeps of a brand's book. */
export interface StoredBrandbook {
  /** Null until texts were written for the brand as it is now. */
  copy: BrandbookCopy | null
  boostCostCents: number
  /** The texts are being written. */
  boosting: boolean
  state: BrandbookState
  /** The HTML of pages that were rewritten, by page id. */
  pages: Record<string, string>
  pageEditCostCents: number
}

export interface BrandbookPageEdit {
  brandId: string
  pageId: string
  /** The page as it stands. */
  html: string
  instruction: string
}

export interface BrandbookExport {
  brandId: string
  format: 'pdf' | 'zip'
  imageFileNames: string[]
}

export const brandbookMembers = {
  getBrandbookCopy: request<[id: string], IpcResult<StoredBrandbook>>('brandbook:get-copy', asIs),
  saveBrandbookState: request<[id: string, state: BrandbookState], IpcResult<{ state: BrandbookState }>>(
    'brandbook:save-state',
    (id, state) => [id, state],
  ),
  /** The newest images of the brand's board. */
  listBrandbookImages: request<[id: string], IpcResult<{ fileNames: string[] }>>('brandbook:images', asIs),
  editBrandbookPage: request<[edit: BrandbookPageEdit], IpcResult<{ html: string }>>(
    'brandbook:edit-page',
    asIs,
  ),
  boostBrandbook: request<[id: string], IpcResult<{ copy: BrandbookCopy }>>('brandbook:boost', asIs),
  /** Prints the window as it stands: the book must be laid out for paper. */
  exportBrandbook: request<[order: BrandbookExport], IpcResult<{ exportedPath: string }>>(
    'brandbook:export',
    asIs,
  ),
  onBrandbookBoosted: subscription('brandbook:boosted'),
}
