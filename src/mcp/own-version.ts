import { readFile } from 'node:fs/promises'
import { type Block, text } from './blocks.ts'
import { findStudio } from './studio.ts'

const OUTDATED =
  'This connection to Lunet is older than the Lunet that runs. Finish what you are at, and tell the user: in Lunet, open Settings, install the extension for Claude Desktop again, then restart Claude Desktop.'

/** Read at the start: an update may remove the file. Null for the sources, which no studio ships. */
const ownScript = import.meta.filename.endsWith('.ts')
  ? null
  : readFile(import.meta.filename, 'utf8').catch(() => null)
let toldAbout: string | null = null

/** An installed copy of this script is never updated by itself. Said once for each version of the studio. */
export async function outdatedNotice(): Promise<Block[]> {
  const [studio, hash] = await Promise.all([findStudio().catch(() => null), hashOwnScript()])
  const shipped = studio?.bridgeHash ?? null
  if (hash === null || shipped === null || shipped === hash || shipped === toldAbout) return []
  toldAbout = shipped
  return [text(OUTDATED)]
}

/** Only with the first call: an assistant waits for the first word of this program. */
async function hashOwnScript(): Promise<string | null> {
  const script = await ownScript
  if (script === null) return null
  const { createHash } = await import('node:crypto')
  return createHash('sha256').update(script.replaceAll('\r\n', '\n')).digest('hex')
}
