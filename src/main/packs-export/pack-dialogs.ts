import { readFile, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { chooseFiles, chooseSavePath } from '#desktop/dialogs.ts'
import { downloadsFolder } from '#desktop/shell.ts'
import { writeFileAtomic } from '#main/media/atomic-write.ts'
import { findAppWindow } from '#main/shell/app-window.ts'

/** Writes a pack where the user wants it and answers the path; null when the dialog was closed. */
export async function savePack(
  kind: string,
  { fileName, data }: { fileName: string; data: Uint8Array },
): Promise<string | null> {
  const suggestedPath = join(await downloadsFolder(), fileName)
  const dialog = { title: 'Export', suggestedPath, filters: packFilters(kind) }
  const path = await chooseSavePath(dialog, findAppWindow())
  if (path) await writeFileAtomic(path, data)
  return path
}

/** The content of the pack that the user chose; null when the dialog was closed. */
export async function openPack(kind: string, maxBytes: number): Promise<Buffer | null> {
  const [path] = await chooseFiles({ title: 'Import', filters: packFilters(kind) }, findAppWindow())
  if (!path) return null
  const { size } = await stat(path)
  if (size > maxBytes) throw new Error(`That file is too large to be a ${kind} pack.`)
  return readFile(path)
}

function packFilters(kind: string): { name: string; extensions: string[] }[] {
  return [{ name: `${kind.charAt(0).toUpperCase()}${kind.slice(1)} pack`, extensions: ['zip'] }]
}
