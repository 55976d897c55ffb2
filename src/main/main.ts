import { homedir } from 'node:os'
import { join } from 'node:path'
import { devProfile } from './core/dev-profile.ts'
import { startStudio } from './shell/start.ts'

const packaged = !import.meta.url.endsWith('.ts')
await startStudio({ userData: userDataFolder(), packaged })

/** Development copies keep their data apart from the installed studio, and from each other under a profile. */
function userDataFolder(): string {
  const folder = join(applicationDataFolder(), 'vellumtide')
  if (packaged) return folder
  const profile = devProfile()
  return profile ? `${folder}-dev-${profile.toLowerCase()}` : `${folder}-dev`
}

function applicationDataFolder(): string {
  if (process.platform === 'darwin') return join(homedir(), 'Library', 'Application Support')
  if (process.platform === 'win32') return process.env['APPDATA'] ?? join(homedir(), 'AppData', 'Roaming')
  return process.env['XDG_CONFIG_HOME'] || join(homedir(), '.config')
}
