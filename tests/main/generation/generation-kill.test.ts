/*
 * Kills a generating program at random moments and then repairs its database the way a restart
 * would. Each round runs a child process on the same user data folder, and this process afterwards
 * closes the open records and inspects them all. A record may end only as completed with a
 * readable file, or as failed with a known cost.
 */
import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import sharp from 'sharp'
import { getDatabase } from '#main/core/database/database.ts'
import { addOpenRouterKey } from '#main/core/account/openrouter-keys.ts'
import { reconcileUnsettledGenerations } from '#main/core/account/reconciliation.ts'
import { failOrphanedGenerations, getGeneratedImage } from '#main/generation/generation-records.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { GENERATION_LOST_ERROR } from '#shared/generation/generation-rules.ts'
import { STAND_IN_KEY } from '#stand-ins/openrouter.ts'
import { openSpendingStudio } from '../../support/spending.ts'

const { userData, close } = await openSpendingStudio()
after(close)
/**
 * Two rounds by default. The environment can ask for more, and the time limit of the test grows by
 * ten seconds for each.
 */
const KILLS = Number(process.env['KILLS'] ?? 2)

test(
  'after a kill every record is either finished with its whole file, or failed with what it cost',
  { timeout: 60_000 + KILLS * 10_000 },
  async () => {
    await addOpenRouterKey(STAND_IN_KEY)
    // One after the other, because all rounds write to the same folder.
    for (let kill = 0; kill < KILLS; kill += 1) await generateUntilKilled()
    // The order matters: orphaned paid calls first become unsettled, and only then can the
    // reconciliation find them and fill in their cost.
    failOrphanedGenerations()
    await reconcileUnsettledGenerations(0)
    const ids = getDatabase().prepare('SELECT id FROM generated_images').all()
    const records = ids.map(({ id }) => getGeneratedImage(String(id))!)
    const finished = records.filter(({ status }) => status === 'completed')
    const lost = records.filter(({ status }) => status === 'failed')
    assert.equal(finished.length + lost.length, records.length)
    // Both outcomes have to occur, or one of the loops below would check nothing and still pass.
    assert.ok(finished.length > 0 && lost.length > 0)
    for (const { fileName, settledAt, costSource } of finished) {
      const { width } = await sharp(join(getMediaDirectory(), fileName ?? '')).metadata()
      assert.deepEqual([width, costSource, settledAt !== null], [1024, 'reported', true])
    }
    for (const { error, costUsd, fileName } of lost) {
      assert.deepEqual([error, fileName, (costUsd ?? 0) > 0], [GENERATION_LOST_ERROR, null, true])
    }
  },
)

async function generateUntilKilled(): Promise<void> {
  const program = join(import.meta.dirname, 'killed-generation.ts')
  const studio = spawn(process.execPath, [program, userData], { stdio: ['ignore', 'pipe', 'inherit'] })
  // The first output shows that the child is up, so the random delay of up to 100 ms is not spent
  // on its start.
  await once(studio.stdout, 'data')
  await wait(Math.random() * 100)
  // SIGKILL cannot be caught, so the child gets no chance to tidy up or close its database.
  studio.kill('SIGKILL')
  await once(studio, 'close')
}
