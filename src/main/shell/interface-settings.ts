/*
 * Guards the stored settings against the interface: a key must be in the table, and a new value
 * must pass the test that the table holds for it. Refusals come back as results, not as
 * exceptions.
 */
import type { IpcResult } from '#bridge/ipc-result.ts'
import { getSetting, setSetting } from '#main/core/database/settings.ts'
import {
  DRIVE_BOOLEAN_SETTINGS,
  DRIVE_SETTING_FOLDER_LAYOUT,
  DRIVE_FOLDER_LAYOUTS,
} from '#shared/drive/drive-sync.ts'

const MAX_VALUE_LENGTH = 200

/**
 * This works above the definition because function declarations are hoisted; a `const` function
 * would fail here.
 */
const isSwitch = oneOf('0', '1')

/** The only settings that the interface may read and write, each with the values it takes. */
const RENDERER_SETTINGS = new Map<unknown, (value: string) => boolean>([
  ['sidebar.collapsed', isSwitch],
  ['onboarding.complete', isSwitch],
  ['tutorial.generating.complete', isSwitch],
  ['tutorial.orchestration.complete', isSwitch],
  ...DRIVE_BOOLEAN_SETTINGS.map((key) => [key, isSwitch] as const),
  ['terms.acceptedAt', isTimeStamp],
  ['messages.dismissedId', isAnyText],
  ['terms.acceptedVersion', isAnyText],
  [DRIVE_SETTING_FOLDER_LAYOUT, oneOf(...DRIVE_FOLDER_LAYOUTS)],
])

export function isRendererSetting(key: unknown): key is string {
  return RENDERER_SETTINGS.has(key)
}

export function readRendererSetting(key: unknown): IpcResult<{ value: string | null }> {
  return isRendererSetting(key) ? { ok: true, value: getSetting(key) } : NOT_AVAILABLE
}

export function writeRendererSetting(key: unknown, value: unknown): IpcResult {
  if (!isRendererSetting(key)) return NOT_AVAILABLE
  // The type is tested first, so the length and the key's own test only see strings. For settings
  // that take any text, the length is the sole limit: 200 characters pass, 201 don't.
  const accepted =
    typeof value === 'string' && value.length <= MAX_VALUE_LENGTH && RENDERER_SETTINGS.get(key)?.(value)
  if (!accepted) return { ok: false, error: 'Invalid setting value.' }
  setSetting(key, value)
  return { ok: true }
}

const NOT_AVAILABLE = { ok: false, error: 'Setting is not available to the interface.' } as const

function oneOf(...values: string[]): (value: string) => boolean {
  return (value) => values.includes(value)
}

function isAnyText(): boolean {
  return true
}

/** Milliseconds since 1970. */
function isTimeStamp(value: string): boolean {
  // Sixteen digits can exceed what a number holds exactly: 9007199254740991 passes,
  // 9007199254740992 doesn't.
  return /^[0-9]{1,16}$/.test(value) && Number.isSafeInteger(Number(value))
}
