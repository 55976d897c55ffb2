import { mkdir, readFile, stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { createSlots } from '#main/core/call-slots.ts'
import { failure } from '#shared/failures.ts'
import { isUploadedLogoFile } from '#shared/generation/generation-rules.ts'
import { applyLogoColorAttrs, recolorLogoSvg, stripLogoColorAttrs } from '#shared/media/logo-svg.ts'
import { isRecord } from '#shared/records.ts'
import { writeFileAtomic } from './atomic-write.ts'
import { requireMediaFile } from './media-files.ts'
import { resolveSvgMasterPath } from './media-folder.ts'
import { deleteMediaTags } from './media-tags.ts'

export interface RecoloredLogo {
  fileName: string
  foreground: string
  background: string
  mtimeMs: number
}

let tellOthers: ((fileName: string) => void) | null = null

/** What follows from a logo's new colours, such as a new upload; handed in by the start-up code. */
export function setRecolouredLogoHook(given: (fileName: string) => void): void {
  tellOthers = given
}

/** Side by side, one recolouring would take the colours of another for the neutral drawing. */
export const recolouringTurns = createSlots(1)

/**
 * Gives a logo other colours, always from its neutral master, so that colours never pile up. The master remembers
 * which ones it was given last.
 */
export function recolorLogoFile(payload: unknown): Promise<RecoloredLogo> {
  return recolouringTurns.run(() => recolor(payload))
}

async function recolor(payload: unknown): Promise<RecoloredLogo> {
  const { fileName, foreground, background } = isRecord(payload) ? payload : {}
  if (typeof fileName !== 'string' || typeof foreground !== 'string' || typeof background !== 'string') {
    throw new Error('Invalid payload.')
  }
  if (isUploadedLogoFile(fileName)) throw failure('errors.logo.own')
  const path = await requireMediaFile(fileName)
  const master = await resolveSvgMasterPath(fileName)
  if (!master.ok) throw failure('errors.logo.notSvg')

  const neutral = await readNeutralLogo(path, master.fullPath)
  await writeFileAtomic(path, recolorLogoSvg(neutral, { foreground, background }))
  deleteMediaTags(fileName)
  await writeFileAtomic(master.fullPath, applyLogoColorAttrs(neutral, foreground, background))
  tellOthers?.(fileName)
  return { fileName, foreground, background, mtimeMs: (await stat(path)).mtimeMs }
}

/** The first recolouring keeps the logo as it is for all later ones. */
async function readNeutralLogo(path: string, masterPath: string): Promise<string> {
  const master = await readFile(masterPath, 'utf8').catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return null
    throw error
  })
  if (master !== null) return stripLogoColorAttrs(master)
  const logo = stripLogoColorAttrs(await readFile(path, 'utf8'))
  await mkdir(dirname(masterPath), { recursive: true })
  await writeFileAtomic(masterPath, logo)
  return logo
}
