import { McpServer } from '@modelcontextprotocol/server'
import manifest from '../../package.json' with { type: 'json' }
import { answerCall } from './answer-call.ts'
import { INSTRUCTIONS } from './instructions.ts'
import type { StudioTool } from './tool.ts'
import { TOOLS } from './tools/index.ts'

/** Knows all tools at once: whether the studio runs is found out with each call. */
export function createAssistantServer(): McpServer {
  const server = new McpServer(
    { name: 'corvane', title: 'Lunet', version: manifest.version },
    { instructions: INSTRUCTIONS },
  )
  for (const tool of TOOLS) {
    const { name, title, description, input: inputSchema } = tool
    server.registerTool(
      name,
      { title, description, inputSchema, annotations: annotationsOf(tool) },
      (given, { mcpReq }) => answerCall(tool, given, mcpReq.signal),
    )
  }
  return server
}

/** By these an assistant decides what to ask its user about first. */
function annotationsOf({ effect }: StudioTool) {
  return {
    readOnlyHint: effect === 'reads',
    // What has been paid for can't be undone either.
    destructiveHint: effect === 'deletes' || effect === 'spends',
    openWorldHint: effect === 'spends',
  }
}
