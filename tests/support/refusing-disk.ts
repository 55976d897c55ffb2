import { setTimeout } from 'node:timers/promises'
import { getDatabase } from '#main/core/database/database.ts'

/** The database takes nothing for a moment, as on a full disk, and that is when `arrive` happens. */
export async function whileDiskRefuses(arrive: () => void = () => {}): Promise<void> {
  getDatabase().exec('PRAGMA query_only = 1')
  arrive()
  await setTimeout(50)
  getDatabase().exec('PRAGMA query_only = 0')
}
