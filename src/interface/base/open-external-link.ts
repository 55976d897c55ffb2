import { optionalBridge } from '../bridge.ts'

/** Opens an https address in the user's own browser. */
export async function openExternalLink(url: string): Promise<void> {
  if (optionalBridge.openExternalUrl) await optionalBridge.openExternalUrl(url)
  else window.open(url, '_blank', 'noopener,noreferrer')
}
