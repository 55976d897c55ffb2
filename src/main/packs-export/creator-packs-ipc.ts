/*
 * Lets styles and characters be exported and imported over the bridge. Both kinds share two paths:
 * exportPack saves a pack that is already built, and takePack opens an archive, runs the import it
 * was given and shapes the answer. A failed pack or import is answered as it is, and a closed
 * dialog as CANCELED.
 */
import { charactersMembers } from '#bridge/characters.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import { stylesMembers } from '#bridge/styles.ts'
import { appVersion } from '#desktop/app.ts'
import { broadcast } from '#main/characters/character-store.ts'
import { CANCELED, passAnswer } from '#main/core/channel-errors.ts'
import { readId } from '#main/core/read-id.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { prepareLibraryThumbnail } from '#main/media/thumbnail-cache.ts'
import { buildCharacterPack, importCharacterPack } from './character-transfer.ts'
import { openPack, type PackKind, savePack } from './pack-dialogs.ts'
import type { PackBuildResult, PackImportResult } from './pack-manifest.ts'
import { buildStylePack, importStylePack } from './style-transfer.ts'

/** Styles and characters that travel between installations. */
export function registerCreatorPacksIpc(handle: Handle): void {
  // Only these two members are registered here, not all of stylesMembers; the same goes for the
  // characters below.
  const { exportStyle, importStyle } = stylesMembers
  registerHandlers(
    handle,
    { exportStyle, importStyle },
    {
      exportStyle: (id) =>
        passAnswer('Failed to export style.', async () =>
          exportPack('style', await buildStylePack(readId(id), appVersion())),
        ),
      importStyle: () =>
        passAnswer('Failed to import style.', () =>
          takePack('style', importStylePack, ({ style }) => ({ style })),
        ),
    },
  )
  const { exportCharacter, importCharacter } = charactersMembers
  registerHandlers(
    handle,
    { exportCharacter, importCharacter },
    {
      exportCharacter: (id) =>
        passAnswer('Failed to export character.', async () =>
          exportPack('character', await buildCharacterPack(readId(id), appVersion())),
        ),
      importCharacter: () =>
        passAnswer('Failed to import character.', () =>
          takePack('character', importCharacterPack, ({ character }) => {
            // takePack calls this only after an import that succeeded, so the character is already
            // in the store when its id is broadcast.
            broadcast(character.id)
            return { character }
          }),
        ),
    },
  )
}

/**
 * The pack is checked before the dialog opens, so nobody chooses a path for a pack that couldn't
 * be built. Telemetry comes last and counts saved packs only.
 */
async function exportPack(kind: PackKind, pack: PackBuildResult) {
  if (!pack.ok) return pack
  const exportedPath = await savePack(kind, pack)
  if (!exportedPath) return CANCELED
  trackTelemetry('export', { kind })
  return { ok: true as const, exportedPath, missingFiles: pack.missingFiles }
}

/**
 * `answer` picks what goes back over the bridge. Without it, writtenFiles, which is needed only
 * for the thumbnails, would be sent along.
 */
async function takePack<Imported extends object, Answer extends object>(
  kind: PackKind,
  take: (archive: Buffer) => Promise<PackImportResult<Imported>>,
  answer: (imported: Imported) => Answer,
) {
  const archive = await openPack(kind)
  if (!archive) return CANCELED
  const imported = await take(archive)
  if (!imported.ok) return imported
  for (const fileName of imported.writtenFiles) void prepareLibraryThumbnail(fileName)
  return { ok: true as const, ...answer(imported) }
}
