/*
 * Declares the calls that report on the local control server and set up the Claude desktop app to
 * reach it. They take no arguments, and each answers an `IpcResult` whose `ok` must be checked
 * before its payload is read.
 */
import type { IpcResult } from './ipc-result.ts'
import { nothing, request } from './members.ts'

/** The local server through which an assistant on this computer drives the studio. */
export interface ControlServerStatus {
  /**
   * The type doesn't tie this flag to the nullable fields below, so each of them needs its own
   * null check even when it is true.
   */
  running: boolean
  url: string | null
  port: number | null
  token: string | null
  /** The last request that carried the right token. */
  lastContactAt: number | null
}

export interface ClaudeDesktopMcpSetup {
  command: string
  mcpScriptPath: string
  bundlePath: string
  /**
   * `bundlePath` is a string either way; this flag tells whether there is a bundle to use.
   */
  bundleAvailable: boolean
  token: string
  controlUrl: string
  configPath: string
  configJson: string
}

export type ClaudeExtensionState = 'missing' | 'outdated' | 'current'

export const controlMembers = {
  getControlServerStatus: request<[], IpcResult<{ status: ControlServerStatus }>>(
    'control:get-status',
    nothing,
  ),
  getClaudeDesktopMcpSetup: request<[], IpcResult<{ setup: ClaudeDesktopMcpSetup }>>(
    'control:get-claude-desktop-mcp-setup',
    nothing,
  ),
  installMcpBundle: request<[], IpcResult<{ bundlePath: string }>>('control:install-mcp-bundle', nothing),
  getClaudeExtensionState: request<[], IpcResult<{ state: ClaudeExtensionState }>>(
    'control:claude-extension-state',
    nothing,
  ),
  openClaudeDesktop: request<[], IpcResult>('control:open-claude-desktop', nothing),
}
