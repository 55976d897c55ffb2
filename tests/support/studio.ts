import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { setAppEnvironment } from '#desktop/app.ts'
import { closeDatabase } from '#main/core/database/database.ts'

/**
 * A studio of its own for one test file: data folder and database are new and private. The caller runs the
 * migrations that it needs.
 */
export function openTestStudio(version = '1.0.0'): { userData: string; close: () => void } {
  const userData = mkdtempSync(join(tmpdir(), 'lunet-test-'))
  setAppEnvironment({ userData, version, packaged: true })
  return {
    userData,
    close: () => {
      closeDatabase()
      rmSync(userData, { recursive: true, force: true })
    },
  }
}
