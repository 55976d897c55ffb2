/*
 * Starts a process that writes pictures without end, kills it at a random moment, repeats this and
 * then inspects the media folder. The child prints the name of each numbered file once it is
 * written; writeUntilKilled collects these names, and the test holds them against the files on
 * disk. The files are judged after the last kill, so the traces of all rounds are seen together.
 */
import assert from 'node:assert/strict'
import { spawn } from 'node:child_process'
import { once } from 'node:events'
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { setTimeout as wait } from 'node:timers/promises'
import { migrateAppSettings } from '#main/core/database/settings.ts'
import { getMediaDirectory } from '#main/media/media-folder.ts'
import { migrateMediaTags } from '#main/media/media-tags.ts'
import { openTestStudio } from '../../support/studio.ts'

const studio = openTestStudio()
after(() => studio.close())
/**
 * More rounds make a rare bad moment likelier to be hit. The time limit grows along: 4 rounds
 * allow 60 + 4 × 5 = 80 seconds.
 */
const KILLS = Number(process.env['KILLS'] ?? 4)

test(
  'a process killed while it writes leaves every file whole',
  { timeout: 60_000 + KILLS * 5000 },
  async () => {
    migrateAppSettings()
    migrateMediaTags()
    const written: string[] = []
    for (let kill = 0; kill < KILLS; kill += 1) written.push(...(await writeUntilKilled()))

    // Names with a leading dot are skipped, so what an interrupted write leaves under such a name
    // is no failure.
    const files = new Map(
      readdirSync(getMediaDirectory())
        .filter((name) => !name.startsWith('.'))
        .map((name) => [name, readFileSync(join(getMediaDirectory(), name))]),
    )
    assert.ok(written.length >= KILLS)
    for (const name of written) assert.ok(files.get(name)?.length, `${name} was reported as written`)
    for (const [name, bytes] of files) {
      const isReplaced = name.startsWith('pose-')
      // An unreported gen file may be empty, as the loop above already demands content for
      // reported ones. An empty pose file would mean that a replacement lost the earlier picture.
      if (bytes.length === 0 && !isReplaced) continue
      // A whole file ends with the name that the writer appended. If it was cut before that, the
      // search gives -1, subarray takes just the last byte, and the match fails.
      const signature = bytes.subarray(bytes.lastIndexOf('gen-')).toString()
      assert.match(signature, /^gen-[\d-]+\.png$/, `${name} is half written`)
      if (!isReplaced) assert.equal(signature, name)
    }
  },
)

async function writeUntilKilled(): Promise<string[]> {
  const writer = spawn(process.execPath, [join(import.meta.dirname, 'killed-writer.ts'), studio.userData], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  let output = ''
  writer.stdout.on('data', (text) => (output += text))
  // Waiting for the first output puts the kill among the writes, not in the start of the process,
  // and gives each round at least one name.
  await once(writer.stdout, 'data')
  await wait(Math.random() * 60)
  writer.kill('SIGKILL')
  // Unlike exit, close comes after the output pipe has ended, so no printed name is missed.
  await once(writer, 'close')
  // What follows the last line break is empty or a name cut short, so it is dropped.
  return output.split('\n').slice(0, -1)
}
