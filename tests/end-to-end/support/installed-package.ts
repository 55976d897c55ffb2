import { cpSync, mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { layOutPackage } from '../../../scripts/package-folder.ts'

/** Installs the packaged studio far from the sources. `program` is the tests' entry, put beside the real one. */
export function installPackage(): { home: string; program: string } {
  const home = mkdtempSync(join(tmpdir(), 'lunet-package-'))
  const app = join(layOutPackage(home), 'app')
  cpSync('build/testing', app, { recursive: true })
  return { home, program: join(app, 'studio.js') }
}
