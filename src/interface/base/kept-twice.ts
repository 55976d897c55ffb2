import { isRecord, parseJsonOrNull } from '#shared/records.ts'
import { optionalBridge } from '../bridge.ts'

// What the first run leaves behind is kept twice, in the page's storage and in the studio's settings: whoever
// loses one of them is not led through it all again. Neither copy may stop the interface from working.

export function readStored(key: string): Record<string, unknown> {
  try {
    const stored = parseJsonOrNull(localStorage.getItem(key))
    return isRecord(stored) ? stored : {}
  } catch {
    return {}
  }
}

export function store(key: string, value: object): void {
  try {
    localStorage.setItem(key, JSON.stringify(value))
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
