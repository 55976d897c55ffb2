import { isRecord, parseJsonOrNull } from '#shared/records.ts'
import { optionalBridge } from '../bridge.ts'

// What the first run leaves behind, and how the window was left, is kept twice, in the page's storage and in the
// studio's settings: whoever loses one of them finds the other. Neither copy may stop the interface from working.

export function readStored(key: string): Record<string, unknown> {
  const stored = parseJsonOrNull(readStoredText(key))
  return isRecord(stored) ? stored : {}
}

export function store(key: string, value: object): void {
  storeText(key, JSON.stringify(value))
}

export function readStoredText(key: string): string | null {
  try {
    return localStorage.getItem(key)
  } catch {
    return null
  }
}

export function storeText(key: string, text: string): void {
  try {
    localStorage.setItem(key, text)
  } catch {
    // Full or forbidden storage.
  }
}

export async function readSetting(key: string): Promise<string | null> {
  try {
    const answer = await optionalBridge.getAppSetting?.(key)
    return answer?.ok ? answer.value : null
  } catch {
    return null
  }
}

export async function writeSetting(key: string, value: string): Promise<void> {
  try {
    await optionalBridge.setAppSetting?.(key, value)
  } catch {
    // The page's own copy serves as well.
  }
}
