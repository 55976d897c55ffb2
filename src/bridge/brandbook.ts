import type { IpcResult } from './ipc-result.ts'
import { asIs, request, subscription } from './members.ts'

export const brandbookMembers = {
  getBrandbookCopy: request<[id: string], unknown>('brandbook:get-copy', asIs),
  saveBrandbookState: request<[id: string, state: unknown], unknown>('brandbook:save-state', (id, state) => [
    id,
    state,
  ]),
  /** The newest images of the brand's board. */
  listBrandbookImages: request<[id: string], IpcResult<{ fileNames: string[] }>>('brandbook:images', asIs),
  editBrandbookPage: request<[request: unknown], unknown>('brandbook:edit-page', asIs),
  boostBrandbook: request<[id: string], unknown>('brandbook:boost', asIs),
  exportBrandbook: request<[request: unknown], unknown>('brandbook:export', asIs),
  onBrandbookBoosted: subscription('brandbook:boosted'),
}
