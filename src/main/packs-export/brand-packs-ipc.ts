import { brandPacksMembers } from '#bridge/brand-packs.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import type { IpcFailure, IpcResult } from '#bridge/ipc-result.ts'
import { appVersion } from '#desktop/app.ts'
import { readBrandId } from '#main/brands/brand-requests.ts'
import { trackTelemetry } from '#main/core/telemetry.ts'
import { prepareLibraryThumbnail } from '#main/media/thumbnail-cache.ts'
import { errorMessage } from '#main/shell/channel-errors.ts'
import { isRecord } from '#shared/records.ts'
import { buildBrandPack, importBrandPack } from './brand-pack.ts'
import { MAX_PACK_BYTES } from './pack-archive.ts'
import { openPack, savePack } from './pack-dialogs.ts'

export function registerBrandPacksIpc(handle: Handle): void {
  registerHandlers(handle, brandPacksMembers, {
    exportBrand: (sent) =>
      answering('Failed to export brand.', async () => {
        const id = readBrandId(isRecord(sent) ? sent['id'] : sent)
        const pack = await buildBrandPack(id, appVersion())
        if (!pack.ok) return pack
        const exportedPath = await savePack('brand', pack)
        if (!exportedPath) return CANCELED
        trackTelemetry('export', { kind: 'brand' })
        // Social posts, asked for or not, have no place in this version yet.
        return { ok: true, exportedPath, missingFiles: pack.missingFiles, skippedPosts: [] }
      }),
    importBrand: () =>
      answering('Failed to import brand.', async () => {
        const archive = await openPack('brand', MAX_PACK_BYTES)
        if (!archive) return CANCELED
        const imported = await importBrandPack(archive)
        if (!imported.ok) return imported
        for (const fileName of imported.writtenFiles) void prepareLibraryThumbnail(fileName)
        return { ok: true, brand: imported.brand }
      }),
  })
}

const CANCELED: IpcFailure = { ok: false, error: 'Canceled.', canceled: true }

async function answering<Answer extends IpcResult>(
  fallback: string,
  work: () => Promise<Answer | IpcFailure>,
): Promise<Answer | IpcFailure> {
  try {
    return await work()
  } catch (error) {
    return { ok: false, error: errorMessage(error, fallback) }
  }
}
