import { readFile, stat } from 'node:fs/promises'
import { chooseFiles } from '#desktop/dialogs.ts'
import { inUserLanguage } from '#desktop/user-language.ts'
import { findAppWindow } from '#desktop/windows.ts'
import { writeFileAtomic } from '#main/media/atomic-write.ts'
import { askForExportPath } from '#main/media/export-path.ts'
import { failure } from '#shared/failures.ts'
import { MAX_PACK_BYTES } from './pack-archive.ts'

export type PackKind = 'style' | 'character' | 'brand' | 'post'

const PACK_NAMES: Record<'en' | 'pl', Record<PackKind, string>> = {
  en: { style: 'Style pack', character: 'Character pack', brand: 'Brand pack', post: 'Post pack' },
  pl: { style: 'Paczka stylu', character: 'Paczka postaci', brand: 'Paczka marki', post: 'Paczka postów' },
}

/** Of the file. What holds few images is refused sooner. */
const MAX_BYTES: Record<PackKind, number> = {
  style: 300_000_000,
  character: 300_000_000,
  brand: MAX_PACK_BYTES,
  post: MAX_PACK_BYTES,
}

/** Writes a pack where the user wants it and answers the path; null when the dialog was closed. */
export async function savePack(
  kind: PackKind,
  { fileName, data }: { fileName: string; data: Uint8Array },
): Promise<string | null> {
  const path = await askForExportPath(fileName, packFilters(kind))
  if (path) await writeFileAtomic(path, data)
  return path
}

/** The content of the pack that the user chose; null when the dialog was closed. */
export async function openPack(kind: PackKind): Promise<Buffer | null> {
  const path = await choosePack(kind)
  return path === null ? null : readPack(kind, path)
}

export async function choosePack(kind: PackKind): Promise<string | null> {
  const title = inUserLanguage({ en: 'Import', pl: 'Importuj' })
  const [path] = await chooseFiles({ title, filters: packFilters(kind) }, findAppWindow())
  return path ?? null
}

export async function readPack(kind: PackKind, path: string): Promise<Buffer> {
  const { size } = await stat(path)
  if (size > MAX_BYTES[kind]) throw failure(`errors.pack.tooLargeFor.${kind}`)
  return readFile(path)
}

function packFilters(kind: PackKind): { name: string; extensions: string[] }[] {
  return [{ name: inUserLanguage(PACK_NAMES)[kind], extensions: ['zip'] }]
}
