import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { type Block, text } from './blocks.ts'
import { findStudio } from './studio.ts'

const OUTDATED =
  'This connection to Lunet is older than the Lunet that runs. Finish what you are at, and tell the user: in Lunet, open Settings, install the extension for Claude Desktop again, then restart Claude Desktop.'

/** Read at the start: an update may remove the file. Null for the sources, which no studio ships. */
const ownHash = import.meta.filename.endsWith('.ts') ? null : hashOwnScript().catch(() => null)
let toldAbout: string | null = null

/** An installed copy of this script is never updated by itself. Said once for each version of the studio. */
export async function outdatedNotice(): Promise<Block[]> {
  const [studio, hash] = await Promise.all([findStudio().catch(() => null), ownHash])
  const shipped = studio?.bridgeHash ?? null
  if (hash === null || shipped === null || shipped === hash || shipped === toldAbout) return []
  toldAbout = shipped
  return [text(OUTDATED)]
}

async function hashOwnScript(): Promise<string> {
  const script = await readFile(import.meta.filename, 'utf8')
  return createHash('sha256').update(script.replaceAll('\r\n', '\n')).digest('hex')
}
