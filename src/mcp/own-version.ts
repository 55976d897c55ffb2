import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { type Block, text } from './blocks.ts'
import { findStudio } from './studio.ts'

const OUTDATED =
  'This connection to Lunet is older than the Lunet that runs. Finish what you are at, and tell the user: in Lunet, open Settings, install the extension for Claude Desktop again, then restart Claude Desktop.'

let ownHash: Promise<string> | undefined
let toldAbout: string | null = null

/** An installed copy of this script is never updated by itself. Said once for each version of the studio. */
export async function outdatedNotice(): Promise<Block[]> {
  const { bridgeHash = null } = (await findStudio().catch(() => null)) ?? {}
  // The sources are what a development build compares its own script with.
  if (bridgeHash === null || bridgeHash === toldAbout || import.meta.filename.endsWith('.ts')) return []
  ownHash ??= hashOwnScript()
  if ((await ownHash) === bridgeHash) return []
  toldAbout = bridgeHash
  return [text(OUTDATED)]
}

async function hashOwnScript(): Promise<string> {
  const script = await readFile(import.meta.filename, 'utf8')
  return createHash('sha256').update(script.replaceAll('\r\n', '\n')).digest('hex')
}
