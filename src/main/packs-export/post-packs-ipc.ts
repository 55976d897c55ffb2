/*
 * Answers the page's requests to export posts and to import them in two steps. Inspecting lets the
 * user choose a file, checks it and keeps its path and hash in memory under a random token;
 * importing sends that token back with a brand and folder. The page thus names no path, and a file
 * that changed in between is noticed.
 */
import { randomUUID } from 'node:crypto'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { postPacksMembers } from '#bridge/post-packs.ts'
import { appVersion } from '#desktop/app.ts'
import { requireBrand } from '#main/brands/brand-store.ts'
import { CANCELED, passAnswer, tryAnswer } from '#main/core/channel-errors.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { prepareLibraryThumbnail } from '#main/media/thumbnail-cache.ts'
import { readIds, readTargetFolder, requireOwnFolder } from '#main/social/social-requests.ts'
import { failure } from '#shared/failures.ts'
import { isRecord, textOrEmpty } from '#shared/records.ts'
import { choosePack, readPack, savePack } from './pack-dialogs.ts'
import { sha256 } from './pack-media.ts'
import { buildPostPack, importPostPack, inspectPostPack } from './post-pack.ts'

export function registerPostPacksIpc(handle: Handle): void {
  registerHandlers(handle, postPacksMembers, {
    socialExportPack: (ids) =>
      passAnswer('Failed to export the posts.', async () => {
        const pack = await buildPostPack(readIds(ids), appVersion())
        // A failed build is answered before any save dialog opens.
        if (!pack.ok) return pack
        const exportedPath = await savePack('post', pack)
        // Leaving the dialog counts as canceled, so telemetry records just those exports that were
        // saved.
        if (!exportedPath) return CANCELED
        trackTelemetry('export', { kind: 'post_pack' })
        const { missingFiles, skippedPosts } = pack
        return { ok: true, exportedPath, missingFiles, skippedPosts }
      }),
    socialInspectPack: () =>
      passAnswer('Failed to read the post pack.', async () => {
        const path = await choosePack('post')
        if (!path) return CANCELED
        const archive = await readPack('post', path)
        const inspected = await inspectPostPack(archive)
        // The hash is taken from the very bytes that were inspected. A pack that failed gets no
        // token and can't be imported.
        return inspected.ok ? { ...inspected, token: keepPack(path, sha256(archive)) } : inspected
      }),
    socialImportPack: (sent) =>
      passAnswer('Failed to import the posts.', () => importKeptPack(isRecord(sent) ? sent : {})),
    socialCancelPack: (token) =>
      tryAnswer('Failed to forget the post pack.', () => {
        inspectedPacks.delete(textOrEmpty(token))
      }),
  })
}

/** A pack that the user has looked into and may still take in. */
interface InspectedPack {
  path: string
  /**
   * Of the file as it was inspected; the import reads the path again and compares.
   */
  sha256: string
  expiresAt: number
}

/**
 * 30 * 60,000 is 1,800,000 milliseconds, or half an hour, counted from the inspection.
 */
const POST_PACK_TOKEN_TTL_MS = 30 * 60_000

/** By the token that the page holds. */
const inspectedPacks = new Map<string, InspectedPack>()

function keepPack(path: string, digest: string): string {
  const now = Date.now()
  // No timer clears the map, so old entries are swept out whenever a new pack is kept. A Map
  // allows deleting entries while it is being walked.
  for (const [token, { expiresAt }] of inspectedPacks) {
    if (expiresAt <= now) inspectedPacks.delete(token)
  }
  const token = randomUUID()
  inspectedPacks.set(token, { path, sha256: digest, expiresAt: now + POST_PACK_TOKEN_TTL_MS })
  return token
}

async function importKeptPack({ token: sentToken, brandId, folderId }: Record<string, unknown>) {
  const token = textOrEmpty(sentToken)
  const pack = inspectedPacks.get(token)
  // Unknown and expired tokens get the same answer: the user has to pick the file again.
  if (!pack || pack.expiresAt <= Date.now()) {
    inspectedPacks.delete(token)
    throw failure('errors.pack.pickAgain')
  }
  // Brand and folder are checked while the token still exists, so a wrong choice throws without
  // using it up. An absent folder id becomes null, meaning directly under the brand.
  const brand = requireBrand(textOrEmpty(brandId))
  const folder = readTargetFolder(textOrEmpty(folderId) || null)
  requireOwnFolder(folder, brand.id)
  // Used up before the first wait, so that nobody takes the posts in twice.
  inspectedPacks.delete(token)
  const archive = await readPack('post', pack.path)
  // This failure leaves the token used up: what the user looked at is no longer what the path
  // holds.
  if (sha256(archive) !== pack.sha256) {
    throw failure('errors.pack.changed')
  }
  const imported = await importPostPack(archive, { brandId: brand.id, folderId: folder?.id ?? null })
  // Puts back the same entry with its old expiry, so repeated attempts don't extend the half hour.
  if (!imported.ok) {
    // Another place may be fine.
    inspectedPacks.set(token, pack)
    return imported
  }
  // Not waited for: the answer goes out while thumbnails are still being prepared.
  for (const fileName of imported.writtenFiles) void prepareLibraryThumbnail(fileName)
  return { ok: true as const, count: imported.creations.length }
}
