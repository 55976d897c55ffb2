/** How the bridge script finds the running studio, and what it may say to it. Written anew at each start. */
export interface ControlHandshake {
  url: string
  token: string
  port: number
  pid: number
  channel: ControlChannel
  appVersion: string
  /** Tells an installed copy of the script whether this studio brings another one. Null when it brings none. */
  bridgeHash: string | null
  updatedAt: string
}

/** A development build has a server, a handshake and an extension of its own. */
export type ControlChannel = 'release' | 'dev'

export const HANDSHAKE_FILES: Record<ControlChannel, string> = {
  release: 'mcp-control.json',
  dev: 'mcp-control-dev.json',
}

/** Under this name the assistant knows the studio. */
export function serverNameOf(channel: ControlChannel): string {
  return channel === 'release' ? 'corvane' : 'corvane-dev'
}
