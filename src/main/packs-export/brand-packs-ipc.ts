/*
 * Connects the brand members of the bridge to building, saving, opening and importing brand packs.
 * An export builds the whole pack before it asks for a path, while an import asks for the archive
 * first and then hands over its bytes. Either one can end early, with the failure of a step or
 * with CANCELED.
 */
import { brandPacksMembers } from '#bridge/brand-packs.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { appVersion } from '#desktop/app.ts'
import { CANCELED, passAnswer } from '#main/core/channel-errors.ts'
import { readId } from '#main/core/read-id.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { prepareLibraryThumbnail } from '#main/media/thumbnail-cache.ts'
import { isRecord } from '#shared/records.ts'
import { buildBrandPack, importBrandPack } from './brand-pack.ts'
import { openPack, savePack } from './pack-dialogs.ts'

export function registerBrandPacksIpc(handle: Handle): void {
  registerHandlers(handle, brandPacksMembers, {
    exportBrand: (sent) =>
      passAnswer('Failed to export brand.', async () => {
        // A bare id works as well as a record: 'b1' becomes { id: 'b1' }, and includePosts is then
        // passed on as false, because only a literal true counts.
        const { id, includePosts } = isRecord(sent) ? sent : { id: sent }
        const pack = await buildBrandPack(readId(id), appVersion(), {
          includePosts: includePosts === true,
          mayBeLarge: true,
        })
        if (!pack.ok) return pack
        const exportedPath = await savePack('brand', pack)
        if (!exportedPath) return CANCELED
        trackTelemetry('export', { kind: 'brand' })
        const { missingFiles, skippedPosts } = pack
        return { ok: true, exportedPath, missingFiles, skippedPosts }
      }),
    importBrand: () =>
      passAnswer('Failed to import brand.', async () => {
        const archive = await openPack('brand')
        if (!archive) return CANCELED
        const imported = await importBrandPack(archive)
        if (!imported.ok) return imported
        // Not awaited, so the answer doesn't wait for the thumbnails.
        for (const fileName of imported.writtenFiles) void prepareLibraryThumbnail(fileName)
        return { ok: true, brand: imported.brand }
      }),
  })
}
