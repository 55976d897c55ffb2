/*
 * Tests how a hardware fingerprint is read and how it becomes a lasting device id. Reading tries
 * the sources of a platform in turn and skips unusable values; resolving compares the result with
 * what the settings hold from earlier calls. The order of the calls within a test therefore
 * matters, and each test starts with a fresh studio.
 */
import assert from 'node:assert/strict'
import { after, beforeEach, test } from 'node:test'
import { readFingerprint, type FingerprintSystem } from '#main/core/maker/device-fingerprint.ts'
import { resolveIdentity } from '#main/core/maker/device-identity.ts'
import { getSetting, migrateAppSettings } from '#main/core/database/settings.ts'
import { openTestStudio } from '../../../support/studio.ts'

let studio = openTestStudio()
beforeEach(() => {
  studio.close()
  studio = openTestStudio()
  migrateAppSettings()
})
after(() => studio.close())

const BOARD = '4C4C4544-0042-3510-8052-B4C04F4E5931'

test('a placeholder of the manufacturer gives way to the next source of the system', async () => {
  const registry = '\r\n    MachineGuid    REG_SZ    0f5c7a1e-aaaa-bbbb-cccc-1234567890ab\r\n'
  const mac =
    '"IOPlatformSerialNumber" = "C02XG0FDJGH5"\n "IOPlatformUUID" = "00000000-0000-0000-0000-000000000000"'
  // Each case gives the platform, the output of each command or file by name, and the source
  // expected to win.
  const cases: [NodeJS.Platform, outputs: Record<string, string>, expected: object | null][] = [
    ['win32', { 'powershell.exe': `${BOARD}\r\n` }, { source: 'smbios-uuid', raw: BOARD }],
    [
      'win32',
      { 'powershell.exe': '03000200-0400-0500-0006-000700080009', 'reg.exe': registry },
      { source: 'machine-guid', raw: '0f5c7a1e-aaaa-bbbb-cccc-1234567890ab' },
    ],
    ['darwin', { '/usr/sbin/ioreg': mac }, { source: 'platform-serial', raw: 'C02XG0FDJGH5' }],
    [
      'linux',
      { '/etc/machine-id': 'short\n', '/var/lib/dbus/machine-id': 'a1b2c3d4e5f6\n' },
      { source: 'machine-id', raw: 'a1b2c3d4e5f6' },
    ],
    ['linux', {}, null],
  ]
  for (const [platform, outputs, expected] of cases) {
    // One function serves for commands and files alike, and a name without output reads as null,
    // like a source that is missing.
    const read = async (name: string) => outputs[name] ?? null
    const system: FingerprintSystem = { platform, run: read, readText: read }
    assert.deepEqual(await readFingerprint(system), expected)
  }
})

test('the identifier stays while the computer does, whatever can be read of it that day', () => {
  const first = resolveIdentity({ source: 'smbios-uuid', raw: BOARD })
  // Four groups of four characters, from digits and letters without I, L, O and U.
  assert.match(first.deviceId, /^([0-9A-HJKMNP-TV-Z]{4}-){3}[0-9A-HJKMNP-TV-Z]{4}$/)
  // Letter case makes no difference to the id. A weaker source or none at all also keeps the
  // stored identity, so a failed reading does not turn the computer into a new one.
  assert.deepEqual(resolveIdentity({ source: 'smbios-uuid', raw: BOARD.toLowerCase() }), first)
  assert.deepEqual(resolveIdentity({ source: 'machine-guid', raw: 'weaker-than-before' }), first)
  assert.deepEqual(resolveIdentity(null), first)
})

test('without any hardware identifier a random one lasts, until a real one replaces it', () => {
  const random = resolveIdentity(null)
  assert.equal(random.source, 'fallback')
  // The random id is stored, since a second call without hardware data returns the same one.
  assert.deepEqual(resolveIdentity(null), random)
  const real = resolveIdentity({ source: 'machine-id', raw: 'a1b2c3d4e5f6' })
  // Replacing the random id keeps it as the previous one, both in the result and in the settings,
  // so the two can be linked.
  assert.equal(real.previousId, random.deviceId)
  assert.equal(getSetting('device.previousId'), random.deviceId)
  assert.notEqual(real.deviceId, random.deviceId)
})
