import { homedir } from 'node:os'
import { join } from 'node:path'

/** Where the system keeps what programs remember for this user: ours, and those of other programs. */
export function applicationDataFolder(): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  if (process.platform === 'win32') return process.env['APPDATA'] ?? join(homedir(), 'AppData', 'Roaming')
  return process.env['XDG_CONFIG_HOME'] || join(homedir(), '.config')
}

/** The studio's own folder in there. A development build keeps its data apart. */
export function usualUserData(packaged: boolean): string {
  return join(applicationDataFolder(), packaged ? 'vellumtide' : 'vellumtide-dev')
}
