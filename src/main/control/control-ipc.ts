/*
 * Connects the window's control calls to the server status and to the Claude Desktop setup. Each
 * handler runs its work through one helper with its own fallback message, so the window receives a
 * result object for success and failure alike.
 */
import { controlMembers } from '#bridge/control.ts'
import { type Handle, registerHandlers } from '#bridge/handlers.ts'
import type { IpcResult } from '#bridge/ipc-result.ts'
import { expectedFailure, tryAnswer } from '#main/core/channel-errors.ts'
import { trackTelemetry } from '#main/core/telemetry/telemetry.ts'
import {
  getClaudeDesktopMcpSetup,
  getClaudeExtensionState,
  installMcpBundle,
  openClaudeDesktop,
} from './assistant-setup.ts'
import { getControlServerStatus } from './control-server.ts'

export function registerControlIpc(handle: Handle): void {
  registerHandlers(handle, controlMembers, {
    getControlServerStatus: () =>
      answer('Failed to read control server status.', () => ({ status: getControlServerStatus() })),
    getClaudeDesktopMcpSetup: () =>
      answer('Failed to build Claude Desktop MCP setup.', () => ({ setup: getClaudeDesktopMcpSetup() })),
    getClaudeExtensionState: () =>
      answer('Failed to read Claude Desktop.', async () => ({ state: await getClaudeExtensionState() })),
    openClaudeDesktop: () => answer('Claude Desktop could not be opened.', openClaudeDesktop),
    installMcpBundle: () =>
      answer('Failed to open the MCP bundle.', async () => {
        // The event is recorded only after the install step has resolved; if it rejects, nothing
        // is counted and the fallback message applies.
        const installed = await installMcpBundle()
        trackTelemetry('integration', { kind: 'mcp_install' })
        return installed
      }),
  })
}

/** Nothing that goes wrong here has to do with models or the balance. */
async function answer<Payload extends object = object>(
  fallback: string,
  work: () => Payload | void | Promise<Payload | void>,
): Promise<IpcResult<Payload>> {
  // A success passes through unchanged, while a failed result is first marked as an expected one.
  const result = await tryAnswer<Payload>(fallback, work)
  return result.ok ? result : expectedFailure(result)
}
