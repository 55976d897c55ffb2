import { figmaFileMembers } from '#bridge/figma.ts'
import type { Handle } from '#bridge/handlers.ts'
import type { IpcFailure } from '#bridge/ipc-result.ts'
import { expectedFailure } from '#main/core/channel-errors.ts'

interface Member {
  kind: string
  channel: string
}

/** The families whose features are still to come. */
const UNAVAILABLE_FAMILIES = [figmaFileMembers]

/** Answers for features that this version doesn't have yet, so that pages can say so. */
export function registerUnavailableChannels(handle: Handle): void {
  for (const { kind, channel } of UNAVAILABLE_FAMILIES.flatMap((members) => Object.values<Member>(members))) {
    if (kind === 'request') handle(channel, notAvailable)
  }
}

function notAvailable(): IpcFailure {
  return expectedFailure({ error: 'This feature is not available yet.' })
}
