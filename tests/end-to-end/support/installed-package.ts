import { cpSync } from 'node:fs'
import { join } from 'node:path'
import { layOutPackage } from '../../../scripts/package-folder.ts'
import { privateFolder } from './studio-window.ts'

/** Installs the packaged studio far from the sources. `program` is the tests' entry, put beside the real one. */
export function installPackage(): { home: string; program: string } {
  const home = privateFolder()
  const app = join(layOutPackage(home), 'app')
  cpSync('build/testing', app, { recursive: true })
  return { home, program: join(app, 'studio.js') }
}
