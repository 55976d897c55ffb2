/*
 * Prepares what a user needs to connect Claude Desktop with the studio, and tells whether the
 * extension installed there is up to date. The config path and the extension check go through the
 * same list of folders, the usual one first. Whether the extension is current follows from
 * comparing the script found in those folders with the shipped one. Nothing is kept between calls:
 * files, paths and the state of the control server are read anew.
 */
import { createHash } from 'node:crypto'
import { existsSync } from 'node:fs'
import { readdir, readFile } from 'node:fs/promises'
import { homedir } from 'node:os'
import { join } from 'node:path'
import type { ClaudeDesktopMcpSetup, ClaudeExtensionState } from '#bridge/control.ts'
import { isPackaged, userDataPath } from '#desktop/app.ts'
import { applicationDataFolder, usualUserData } from '#desktop/application-data.ts'
import { openOwnAddress, openPath } from '#desktop/shell.ts'
import { lastingPath } from '#main/core/installed-package.ts'
import { failure } from '#shared/failures.ts'
import { getControlServerStatus } from './control-server.ts'
import {
  controlChannel,
  MCP_SCRIPT_NAME,
  resolveMcpBundlePath,
  resolveMcpScriptPath,
  serverName,
} from './shipped-files.ts'

const CONFIG_NAME = 'claude_desktop_config.json'

/** For people who add the studio to an assistant by hand, and for assistants that take no extension. */
export function getClaudeDesktopMcpSetup(): ClaudeDesktopMcpSetup {
  const { url, token } = getControlServerStatus()
  const command = lastingPath(process.execPath)
  const mcpScriptPath = lastingPath(resolveMcpScriptPath())
  const bundlePath = resolveMcpBundlePath()
  const entry = { command, args: [mcpScriptPath], env: scriptVariables() }
  return {
    command,
    mcpScriptPath,
    bundlePath,
    bundleAvailable: existsSync(bundlePath),
    token: token ?? '',
    controlUrl: url ?? '',
    configPath: resolveClaudeDesktopConfigPath(),
    configJson: JSON.stringify({ mcpServers: { [serverName()]: entry } }, null, 2),
  }
}

/** An assistant hands on few of the user's own variables: what they change has to stand here. */
function scriptVariables(): Record<string, string> {
  const { APPDATA } = process.env
  const found = usualUserData(isPackaged(), { APPDATA })
  // The data folder is passed on only when it differs from the one that would be found with
  // APPDATA alone. When both are equal, the spread of false adds nothing.
  return {
    CORVANE_CHANNEL: controlChannel(),
    ...(userDataPath() !== found && { CORVANE_DATA_FOLDER: userDataPath() }),
  }
}

export function resolveClaudeDesktopConfigPath(): string {
  // The first folder that exists wins. When none does, the usual one still gives a path, so a
  // caller gets an answer before the assistant has written its config.
  const [usual = '', ...others] = assistantFolders()
  return join([usual, ...others].find((folder) => existsSync(folder)) ?? usual, CONFIG_NAME)
}

/** The assistant keeps its files elsewhere when it comes from Microsoft's store. */
function assistantFolders(): string[] {
  const usual = join(applicationDataFolder(), 'Claude')
  if (process.platform !== 'win32') return [usual]
  const local = process.env['LOCALAPPDATA'] ?? join(homedir(), 'AppData', 'Local')
  const store = ['Packages', 'Claude_pzs8sxrjxfjjc', 'LocalCache', 'Roaming', 'Claude']
  return [usual, join(local, ...store)]
}

export async function installMcpBundle(): Promise<{ bundlePath: string }> {
  const bundlePath = resolveMcpBundlePath()
  if (!existsSync(bundlePath)) throw new Error(`MCP bundle is missing at ${bundlePath}`)
  // The cause goes to the log, while the caller gets a failure that carries the path of the
  // bundle, so the user can still find the file by hand.
  await openPath(bundlePath).catch((cause: unknown) => {
    console.warn('[control] the extension could not be opened:', cause)
    throw failure('errors.system.claudeNeeded', { path: lastingPath(bundlePath) })
  })
  return { bundlePath }
}

export async function openClaudeDesktop(): Promise<void> {
  await openOwnAddress('claude://').catch((cause: unknown) => {
    console.warn('[control] Claude Desktop could not be opened:', cause)
    throw failure('errors.system.claudeNotOpened')
  })
}

/** An installed extension never changes by itself: it is current as long as its script is the one of this studio. */
export async function getClaudeExtensionState(): Promise<ClaudeExtensionState> {
  const installed = await readInstalledScript()
  if (!installed) return 'missing'
  // A shipped script that can't be read gives null, which ends as 'outdated' and not as an error.
  const shipped = await readFile(resolveMcpScriptPath()).catch(() => null)
  return shipped && sha256(installed) === sha256(shipped) ? 'current' : 'outdated'
}

async function readInstalledScript(): Promise<Buffer | null> {
  for (const folder of assistantFolders()) {
    const extensions = join(folder, 'Claude Extensions')
    // A folder that is missing or can't be read counts as empty, so the search moves on to the
    // next one.
    const names = await readdir(extensions).catch(() => [])
    // The dot before the server name makes it match as a whole last segment: a longer name that
    // merely ends in the same letters is not taken for this studio's extension.
    const ours = names.find((name) => name.startsWith('local.mcpb.') && name.endsWith(`.${serverName()}`))
    const script =
      ours && (await readFile(join(extensions, ours, 'server', MCP_SCRIPT_NAME)).catch(() => null))
    if (script) return script
  }
  return null
}

function sha256(bytes: Buffer): string {
  return createHash('sha256').update(bytes).digest('hex')
}
