import { createHash } from 'node:crypto'
import { readFile } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import { isPackaged } from '#desktop/app.ts'
import { type ControlChannel, serverNameOf } from '#shared/control/handshake.ts'

/** The script between an assistant and this studio: the assistant starts it, the studio only ships it. */
export const MCP_SCRIPT_NAME = 'corvane-mcp'

export function controlChannel(): ControlChannel {
  return isPackaged() ? 'release' : 'dev'
}

export function serverName(): string {
  return serverNameOf(controlChannel())
}

/** Where the bundled code lies in `app`, its other files lie beside that. The sources' own home is the project. */
function homeFolder(): string {
  const here = import.meta.dirname
  return import.meta.url.endsWith('.ts') ? resolve(here, '../../..') : dirname(here)
}

export function resolveMcpScriptPath(): string {
  return join(homeFolder(), 'mcp', MCP_SCRIPT_NAME)
}

/** The extension that the assistant installs when the system opens it. */
export function resolveMcpBundlePath(): string {
  return isPackaged()
    ? join(homeFolder(), 'mcp', 'corvane.mcpb')
    : join(homeFolder(), 'build', 'mcpb', 'corvane-dev.mcpb')
}

/** An installed copy of the script compares itself with it. */
export async function shippedBridgeHash(): Promise<string | null> {
  const script = await readFile(resolveMcpScriptPath(), 'utf8').catch(() => null)
  return script === null ? null : bridgeHash(script)
}

export function bridgeHash(script: string): string {
  return createHash('sha256').update(script.replaceAll('\r\n', '\n')).digest('hex')
}
