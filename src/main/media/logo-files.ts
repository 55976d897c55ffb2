import { readFile } from 'node:fs/promises'
import { resolveMediaFilePath, resolveSvgMasterPath } from './media-folder.ts'

/** A logo as it was drawn, before anybody gave it other colours. Null when neither form of it can be read. */
export async function readLogoSvg(fileName: string): Promise<string | null> {
  for (const resolve of [resolveSvgMasterPath, resolveMediaFilePath]) {
    const path = await resolve(fileName)
    const text = path.ok ? await readFile(path.fullPath, 'utf8').catch(() => '') : ''
    if (text.trim()) return text
  }
  return null
}
