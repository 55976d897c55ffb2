import { homedir } from 'node:os'
import { join } from 'node:path'

/** Where the system keeps what programs remember for this user: ours, and those of other programs. */
export function applicationDataFolder(variables: NodeJS.ProcessEnv = process.env): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  if (process.platform === 'win32') return variables['APPDATA'] ?? join(homedir(), 'AppData', 'Roaming')
  return variables['XDG_CONFIG_HOME'] || join(homedir(), '.config')
}

/** The studio's own folder in there. A development build keeps its data apart. */
export function usualUserData(packaged: boolean, variables?: NodeJS.ProcessEnv): string {
  return join(applicationDataFolder(variables), packaged ? 'vellumtide' : 'vellumtide-dev')
}
