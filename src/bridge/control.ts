import { nothing, request } from './members.ts'

export const controlMembers = {
  getControlServerStatus: request<[], unknown>('control:get-status', nothing),
  getClaudeDesktopMcpSetup: request<[], unknown>('control:get-claude-desktop-mcp-setup', nothing),
  installMcpBundle: request<[], unknown>('control:install-mcp-bundle', nothing),
  getClaudeExtensionState: request<[], unknown>('control:claude-extension-state', nothing),
  openClaudeDesktop: request<[], unknown>('control:open-claude-desktop', nothing),
}
