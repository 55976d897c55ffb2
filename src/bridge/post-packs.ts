import type { ExportedPack } from './brand-packs.ts'
import type { IpcResult } from './ipc-result.ts'
import { asIs, nothing, request } from './members.ts'

/** Posts that travel between installations as files. The user chooses the file in a dialog. */
export const postPacksMembers = {
  socialExportPack: request<[ids: string[]], ExportedPack>('social:export-pack', asIs),
  /** What a pack holds, before it is decided where that goes. The token stands for the file. */
  socialInspectPack: request<[], IpcResult<{ token: string; count: number; names: string[] }>>(
    'social:inspect-pack',
    nothing,
  ),
  socialImportPack: request<
    [request: { token: string; brandId: string; folderId?: string | null }],
    IpcResult<{ count: number }>
  >('social:import-pack', asIs),
  socialCancelPack: request<[token: string], IpcResult>('social:cancel-pack', asIs),
}
