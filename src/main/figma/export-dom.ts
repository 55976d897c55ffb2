/*
 * Asks for the path before the costly work, so that canceling ends it with nothing resolved or
 * written. The page is then resolved once, and that result serves both the file and the number of
 * texts without glyphs in the answer.
 */
import type { FigmaFileSaved } from '#bridge/figma.ts'
import type { IpcResult } from '#bridge/ipc-result.ts'
import { fileStem } from '#main/brands/file-stem.ts'
import { CANCELED } from '#main/core/channel-errors.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import { writeFileAtomic } from '#main/media/atomic-write.ts'
import { askForExportPath } from '#main/media/export-path.ts'
import type { FigmaDomTree } from '#shared/figma/dom-tree.ts'
import { textStart } from '#shared/records.ts'
import { buildFigmaFile } from './figma-file.ts'
import { resolveDom } from './resolve-dom.ts'

const MAX_NAME = 120

/** Saves a page as a .fig file where the user wants it. `incomplete` are its parts that were too large for it. */
export async function exportDomToFigmaFile(
  tree: FigmaDomTree,
  name: string,
  incomplete: string[] = [],
): Promise<IpcResult<FigmaFileSaved>> {
  // Trimmed last, because the cut can leave a space at the end.
  const cleanName = textStart(fileStem(name, 'Design system'), MAX_NAME).trim()
  const exportedPath = await askForExportPath(`${cleanName}.fig`, [{ name: 'Figma', extensions: ['fig'] }])
  if (!exportedPath) return CANCELED
  const resolution = await resolveDom(tree)
  // The whole file is built before writing starts: if building fails, whatever stood at that path
  // is still there.
  await writeFileAtomic(exportedPath, await buildFigmaFile(tree, cleanName, resolution))
  trackTelemetry('export', { kind: 'brand_fig' })
  return { ok: true, exportedPath, textsWithoutGlyphs: resolution.textsWithoutGlyphs, incomplete }
}
