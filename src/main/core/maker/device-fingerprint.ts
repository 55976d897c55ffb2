/*
 * Reads one identifying value from the system and names where it came from. The platform chooses
 * the reader, and each reader tries its sources in a fixed order until one passes the shared check
 * in fingerprint. Programs and files are reached through FingerprintSystem, and a failed read
 * comes back as null, so a missing program or file leads to the next source, and finally to null.
 */
import { readFile } from 'node:fs/promises'
import { runProgram } from '#desktop/run-program.ts'

const COMMAND_TIMEOUT_MS = 10_000

export interface DeviceFingerprint {
  /** As the system gives it. */
  raw: string
  source: string
}

/** What the fingerprint is read from; tests describe another computer here. */
export interface FingerprintSystem {
  platform: NodeJS.Platform
  /** The program's output, or null when it couldn't be run. */
  run: (program: string, options: string[]) => Promise<string | null>
  readText: (path: string) => Promise<string | null>
}

const thisComputer: FingerprintSystem = {
  platform: process.platform,
  run: async (program, options) => {
    const result = await runProgram(program, options, {}, COMMAND_TIMEOUT_MS).catch(() => null)
    // Output counts only after exit code 0, so the text of a failed command isn't searched for an
    // identifier.
    return result?.code === 0 ? result.output : null
  },
  readText: (path) => readFile(path, 'utf8').catch(() => null),
}

/** An identifier of the hardware or of the system's installation, the stablest one that can be read. */
export async function readFingerprint(system = thisComputer): Promise<DeviceFingerprint | null> {
  if (system.platform === 'darwin') return readMacFingerprint(system)
  if (system.platform === 'win32') return readWindowsFingerprint(system)
  // Every platform other than macOS and Windows ends here; where the files don't exist the result
  // is null.
  return readLinuxFingerprint(system)
}

async function readMacFingerprint({ run }: FingerprintSystem): Promise<DeviceFingerprint | null> {
  // An empty text stands in for a failed run: neither pattern matches it, and both attempts give
  // null.
  const output = (await run('/usr/sbin/ioreg', ['-rd1', '-c', 'IOPlatformExpertDevice'])) ?? ''
  return (
    fingerprint('platform-uuid', /"IOPlatformUUID"\s*=\s*"([^"]*)"/.exec(output)?.[1]) ??
    fingerprint('platform-serial', /"IOPlatformSerialNumber"\s*=\s*"([^"]*)"/.exec(output)?.[1])
  )
}

async function readWindowsFingerprint({ run }: FingerprintSystem): Promise<DeviceFingerprint | null> {
  const query = '(Get-CimInstance -ClassName Win32_ComputerSystemProduct).UUID'
  const board = await run('powershell.exe', ['-NoProfile', '-NonInteractive', '-Command', query])
  const smbios = fingerprint('smbios-uuid', board)
  // The registry is asked only when the board gives no usable value, which saves starting a second
  // program.
  if (smbios) return smbios
  const key = 'HKLM\\SOFTWARE\\Microsoft\\Cryptography'
  // The /reg:64 option names the 64-bit view of the registry, so the answer doesn't depend on
  // whether the asking process is a 32-bit one.
  const registry = (await run('reg.exe', ['query', key, '/v', 'MachineGuid', '/reg:64'])) ?? ''
  return fingerprint('machine-guid', /MachineGuid\s+REG_SZ\s+(\S+)/i.exec(registry)?.[1])
}

async function readLinuxFingerprint({ readText }: FingerprintSystem): Promise<DeviceFingerprint | null> {
  return (
    fingerprint('machine-id', await readText('/etc/machine-id')) ??
    fingerprint('machine-id', await readText('/var/lib/dbus/machine-id'))
  )
}

/** Values that some manufacturers left in every computer they made. */
const USELESS_IDS = new Set([
  '00000000-0000-0000-0000-000000000000',
  'ffffffff-ffff-ffff-ffff-ffffffffffff',
  '03000200-0400-0500-0006-000700080009',
  '00020003-0004-0005-0006-000700080009',
  '4c4c4544-0000-2010-8020-80c04f202020',
])

/**
 * Returning null for a missing, short or widely shared value is what lets the callers go on to
 * their next source. Seven characters are refused, eight pass. The comparison ignores case, but
 * raw keeps the case it was read in.
 */
function fingerprint(source: string, value: string | null | undefined): DeviceFingerprint | null {
  const raw = value?.trim() ?? ''
  return raw.length < 8 || USELESS_IDS.has(raw.toLowerCase()) ? null : { raw, source }
}
