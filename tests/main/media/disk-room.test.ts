/*
 * Checks that makeRoomToStart keeps the reserve file while 500,000,000 bytes are reported free and
 * deletes it at 4096.
 */
import assert from 'node:assert/strict'
import fs from 'node:fs'
import { syncBuiltinESMExports } from 'node:module'
import { join } from 'node:path'
import { after, test } from 'node:test'
import { makeRoomToStart } from '#main/media/disk-room.ts'
import { openTestStudio } from '../../support/studio.ts'

const { userData, close } = openTestStudio()
after(close)

test('the studio gives up its reserve when others have filled the disk before it starts', (t) => {
  const reserve = join(userData, 'reserved-room')
  fs.writeFileSync(reserve, 'x')
  const free = { bytes: 500_000_000 }
  t.mock.method(fs, 'statfsSync', () => ({ blocks: 1e6, bsize: 1, bavail: free.bytes }))
  // Named imports from node:fs see a replaced function only after this call, so it is needed after
  // mocking and again at the end.
  syncBuiltinESMExports()
  t.after(syncBuiltinESMExports)
  makeRoomToStart()
  assert.ok(fs.existsSync(reserve))
  free.bytes = 4096
  makeRoomToStart()
  assert.ok(!fs.existsSync(reserve))
})
