/*
 * Gives this computer a lasting identifier derived by hashing its fingerprint. The first call
 * reads the fingerprint, resolveIdentity weighs it against what the settings hold, and persist
 * writes the outcome; later calls in the run share the same promise. When nothing usable can be
 * read and no stronger identifier is stored, a random seed kept in the settings takes the
 * fingerprint's place.
 */
import { createHash, randomUUID } from 'node:crypto'
import { isPackaged } from '#desktop/app.ts'
import { devProfile } from '../dev-profile.ts'
import { readFingerprint, type DeviceFingerprint } from './device-fingerprint.ts'
import { getSetting, setSetting } from '#main/core/database/settings.ts'

export interface DeviceIdentity {
  /** Sixteen characters in four groups. It tells computers apart, but nothing about them. */
  deviceId: string
  /** What the identifier was derived from. */
  source: string
  /** The stored identifier that this one replaced. */
  previousId: string | null
}

let identity: Promise<DeviceIdentity> | null = null

/** Settled once in each run. */
export function getDeviceIdentity(): Promise<DeviceIdentity> {
  // The promise is kept, not its result, so callers that arrive during the first read wait for it
  // and don't start another.
  identity ??= readFingerprint().then(resolveIdentity)
  return identity
}

export async function getDeviceId(): Promise<string> {
  return (await getDeviceIdentity()).deviceId
}

/** A stronger source replaces a weaker one, never the other way round. */
const SOURCE_RANK: Record<string, number> = {
  'platform-uuid': 2,
  'smbios-uuid': 2,
  'platform-serial': 1,
  'machine-guid': 1,
  'machine-id': 1,
  fallback: 0,
}

export function resolveIdentity(fingerprint: DeviceFingerprint | null): DeviceIdentity {
  const storedId = getSetting('device.id')
  const storedSource = getSetting('device.idSource')
  // With nothing stored the rank is -1, below every source, so a first fingerprint is accepted.
  // With platform-uuid (2) stored, a reading of platform-serial (1) is passed over and the stored
  // identifier stays.
  const storedRank = storedSource ? rankOf(storedSource) : -1
  if (fingerprint && rankOf(fingerprint.source) >= storedRank) {
    const deviceId = formatId(fingerprint)
    const previousId = storedId && storedId !== deviceId ? storedId : null
    return persist({ deviceId, source: fingerprint.source, previousId })
  }
  // Reached when the fingerprint is missing or weaker. A stored fallback isn't returned from here
  // but derived again from its seed, with the same result while seed and profile are unchanged.
  if (storedId && storedSource && storedSource !== 'fallback') {
    return { deviceId: storedId, source: storedSource, previousId: null }
  }
  const fallback = fallbackFingerprint()
  return persist({ deviceId: formatId(fallback), source: fallback.source, previousId: null })
}

function rankOf(source: string): number {
  return SOURCE_RANK[source] ?? 0
}

function fallbackFingerprint(): DeviceFingerprint {
  let seed = getSetting('device.fallbackSeed')?.trim()
  if (!seed) {
    seed = randomUUID()
    setSetting('device.fallbackSeed', seed)
  }
  return { raw: seed, source: 'fallback' }
}

/** Never change it: every computer would get a new identifier. */
const SALT = 'vellumtide.fingerprint.v1'

/** Crockford's base32: no letters that are mistaken for digits. */
const ALPHABET = '0123456789ABCDEFGHJKMNPQRSTVWXYZ'

function formatId({ raw, source }: DeviceFingerprint): string {
  const profile = isPackaged() ? null : devProfile()
  // The source is part of the hash, so equal values from two sources give different identifiers.
  // Lower case makes the spelling of hexadecimal digits irrelevant.
  const parts = [SALT, source, raw.toLowerCase(), ...(profile ? [`profile:${profile}`] : [])]
  const digest = createHash('sha256').update(parts.join('\n')).digest()
  // Ten bytes are 80 bits, exactly sixteen characters of five bits each. BigInt is needed because
  // a number holds only 53 bits exactly.
  let bits = digest.subarray(0, 10).reduce((value, byte) => (value << 8n) | BigInt(byte), 0n)
  let text = ''
  for (let index = 0; index < 16; index += 1) {
    // The lowest five bits are taken first and put in front, so the text reads from the highest
    // bits down. A remainder of 33 gives 1, then 1 again.
    text = ALPHABET.charAt(Number(bits & 31n)) + text
    bits >>= 5n
  }
  const groups = text.match(/.{4}/g) ?? []
  return [...groups, ...(isPackaged() ? [] : ['DEV1'])].join('-')
}

function persist(resolved: DeviceIdentity): DeviceIdentity {
  // Written only when an identifier was replaced, so an earlier previousId survives runs without a
  // change.
  if (resolved.previousId) setSetting('device.previousId', resolved.previousId)
  if (!getSetting('device.firstSeenAt')) setSetting('device.firstSeenAt', String(Date.now()))
  if (getSetting('device.id') !== resolved.deviceId) setSetting('device.id', resolved.deviceId)
  if (getSetting('device.idSource') !== resolved.source) setSetting('device.idSource', resolved.source)
  return resolved
}
