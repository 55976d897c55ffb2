/*
 * Copies text through the bridge; the browser's clipboard steps in only without that method.
 */
import { optionalBridge } from '../bridge.ts'

export async function copyText(text: string): Promise<void> {
  if (optionalBridge.writeClipboardText) await optionalBridge.writeClipboardText(text)
  else await navigator.clipboard.writeText(text)
}
